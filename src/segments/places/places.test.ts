/*
 * Checks the texts, the choice of places for the map and the two charts with small made-up inputs.
 * The functions under test are called directly, so nothing has to be mounted or loaded. Helpers
 * fill in the fields that a case doesn't care about, and partial objects are cast to the full
 * type.
 */
import { expect, test } from 'vitest'
import type { RaceCourse, RouteRun, TrainingSpot } from '@/lib/api/routes'
import type { SegmentFitnessRow } from '@/lib/api/segments'
import { beatsPerKmChart } from './beats'
import { elevationProfileChart } from './course'
import { paceChangeVerdict, routeFactsTexts } from './route-texts'
import { spotsOnMap } from './spots'

const spot = (more: Partial<TrainingSpot>): TrainingSpot => ({
  id: 'one',
  name: '北山',
  kind: 'SEGMENT',
  timesRun: 3,
  ...more,
})

// The cases sit on the edges: 0.15 stops per kilometre count as hardly any, but 0.2 is already
// written out, and a climb of 0 metres is left out rather than shown as 0.
test.each<[Partial<TrainingSpot>, string[]]>([
  [{}, ['最近跑过 3 次']],
  [
    { kind: 'CLIMB', lengthM: 420, avgGradePct: 6, gainM: 25.4, slowerThanFlatSecPerKm: 18.2 },
    ['420 米', '坡度 6%', '爬升 25 米', '比平路每公里慢 18 秒', '最近跑过 3 次'],
  ],
  [
    { kind: 'ROUTE', lengthM: 12_240, gainM: 0, stopsPerKm: 0.15 },
    ['12.2 公里', '几乎不用停', '最近跑过 3 次'],
  ],
  [{ kind: 'ROUTE', stopsPerKm: 0.2 }, ['每公里停 0.2 次', '最近跑过 3 次']],
  // On flat stretches, neither the grade nor the climb is shown.
  [{ kind: 'FLAT', avgGradePct: 1, gainM: 4 }, ['最近跑过 3 次']],
])('a place with %j is described only by what is known and fits its kind: %j', (more, facts) => {
  expect(routeFactsTexts(spot(more))).toEqual(facts)
})

// A difference of 2 seconds still counts as the same pace, and 3 is the first that doesn't.
// Missing data wins over any figure, as the case with 9 shows.
test.each([
  [true, 2, '差不多'],
  [true, 3, '快 3 秒'],
  [true, -5, '慢 5 秒'],
  [false, 9, '数据不够'],
  [true, null, '数据不够'],
])(
  'if `enough` is %s and `fasterSecondsPerKm` is %s, the verdict on a segment is “%s”',
  (enough, fasterSecondsPerKm, text) => {
    const row = { enough, fasterSecondsPerKm, segmentId: 1, segmentName: '', passes: 4 } as SegmentFitnessRow
    expect(paceChangeVerdict(row).text).toBe(text)
  },
)

test('the selected place is on the map even if there are too many to show, and whole routes are drawn below the others', () => {
  const spots = Array.from({ length: 25 }, (_, at) =>
    spot({ id: String(at), polyline: '_p~iF~ps|U_ulLnnqC', kind: at === 3 ? 'ROUTE' : 'FLAT' }),
  )
  const { total, mapped } = spotsOnMap(spots, '24')
  expect([total, mapped.length]).toEqual([25, 20])
  // Place 24 lies beyond the first 20, so it goes to the front and the last of them drops out.
  // Place 3 then precedes it because it is a whole route.
  expect(mapped.slice(0, 3).map((one) => one.spot.id)).toEqual(['3', '24', '0'])
})

test('the chart of beats per kilometre leaves out runs without a heart rate, and has an axis even if all values are equal', () => {
  const run = (day: number, beatsPerKm: number | null, easy = false): RouteRun => ({
    trainResultId: day,
    startedAt: `2026-03-0${day}T07:00:00+08:00`,
    beatsPerKm,
    easy,
  })
  // Without the run that has no heart rate, a single run remains, which is too few for a chart.
  expect(beatsPerKmChart([run(1, 600), run(2, null)])).toBeNull()
  const chart = beatsPerKmChart([run(1, 600, true), run(2, null), run(3, 600), run(4, 588, true)])!
  expect(chart.runs.map((one) => one.run.trainResultId)).toEqual([1, 3, 4])
  // From 600 to 588, counting easy runs only.
  expect(chart.easyChange).toBe(-12)
  expect(beatsPerKmChart([run(1, 600), run(1, 600)])).toMatchObject({
    scale: { low: 590, high: 610 },
    easyChange: null,
  })
})

test('the profile of a course has ticks that fit its length, and a colour for each section that is long enough to draw', () => {
  const course = {
    distanceKm: 42.2,
    profile: Array.from({ length: 43 }, (_, km) => [km === 42 ? 42.2 : km, 12 + (km % 5)]),
    sections: [
      { index: 0, kind: 'UP', fromKm: 0, toKm: 4 },
      { index: 1, kind: 'FLAT', fromKm: 4.2, toKm: 4.8 },
    ],
  } as RaceCourse
  const profile = elevationProfileChart(course)!
  expect(profile.ticks.map(({ text }) => text)).toEqual(['0', '10', '20', '30', '40'])
  // The first section holds the samples at 0, 1, 2, 3 and 4 km. No sample lies between 4.2 and 4.8
  // km, so the second gets no area.
  expect(profile.areas.map(({ index, points }) => [index, points.length])).toEqual([[0, 5]])
  expect(elevationProfileChart({ ...course, profile: [] })).toBeNull()
})
