/*
 * Runs the route colourings through `useRouteColouring` with made-up activities, and checks the
 * sections, captions and marks that come out. `activityOf` turns samples into a track, and
 * `colour` ties an activity to a chart focus, so that a test can act on the map's side and look at
 * the chart's, or the reverse. Changes made through `chosen`, `select` and `hover` are checked at
 * once, whereas those made on the focus are followed by `nextTick`.
 */
import { expect, test } from 'vitest'
import { effectScope, nextTick } from 'vue'
import type { LoadSegment, TrainSample } from '@/lib/api/records'
import type { ActivitySegment, ActivitySegmentation, LapRecord } from '@/training/zones/segmentation'
import type { ChartedActivity } from '../chart/figures'
import { createChartFocus } from '../chart/focus'
import { readTrack } from '@/training/track'
import { pickEvenly, lapMarks, endMarks } from './marks'
import { captionOf, missingTexts, sectionFactsOf, sectionReadingText } from './texts'
import { useRouteColouring } from './useRouteColouring'

/** One sample a second, running east */
const activityOf = (samples: TrainSample[], parts: Partial<ChartedActivity> = {}): ChartedActivity => ({
  track: readTrack({
    id: 1,
    userId: 1,
    date: '2026-03-08T06:00:00+08:00',
    data: samples.map((sample, second) => ({
      timestamp: 1_772_920_800 + second,
      positionLongitude: 121 + (sample.distance ?? second) / 1e5,
      positionLatitude: 31,
      ...sample,
    })),
  })!,
  laps: [],
  trainingLoadSegments: [],
  segmentation: null,
  isRide: false,
  ...parts,
})

/**
 * The index serves as the time too, because `activityOf` stamps the samples one second apart.
 */
const samplesOf = (count: number, sampleAt: (second: number) => TrainSample) =>
  Array.from({ length: count }, (_, second) => sampleAt(second))

/**
 * The composable runs in an effect scope because there is no component here to own its effects.
 * The activity needs at least one sample, as the focus is created with the time of the last one.
 */
function colour(activity: ChartedActivity) {
  const focus = createChartFocus(activity.track.seconds.at(-1)!)
  const colouring = effectScope().run(() => useRouteColouring(() => activity, focus))!
  return { focus, ...colouring }
}

// ---- A session of reps, with a standing recovery of a minute after the first ----

type Part = [role: string, from: number, to: number, metres: number, toMetres: number]
/**
 * The ids s0, s1 and so on follow the order of the parts, and the work bouts below refer to them.
 * Only the fields listed here are filled in, hence the cast.
 */
const segmentsOf = (parts: Part[]) =>
  parts.map(([role, elapsedStartS, elapsedEndS, distanceStartM, distanceEndM], index) => ({
    segmentId: `s${index}`,
    role,
    elapsedStartS,
    elapsedEndS,
    distanceStartM,
    distanceEndM,
  })) as ActivitySegment[]

/**
 * The second rep consists of two segments, s3 and s4, the recovery stays at 800 m, and the last
 * role is one that the colouring doesn't know.
 */
const session: ActivitySegmentation = {
  segments: segmentsOf([
    ['WARMUP', 0, 100, 0, 300],
    ['WORK', 100, 200, 300, 800],
    ['RECOVERY', 200, 260, 800, 800],
    ['WORK', 260, 300, 800, 1000],
    ['WORK', 300, 360, 1000, 1300],
    ['SOMETHING', 360, 400, 1300, 1400],
  ]),
  structure: { workBouts: [['s1'], ['s3', 's4']] },
}
/**
 * Interpolates within the segment that holds the second: 150 is halfway through s1, so the result
 * is 300 + 0.5 × 500 = 550 m. A second on a boundary is looked up in the earlier segment, which
 * ends where the next one starts. Beyond second 400 there is no segment to find.
 */
const metresAt = (second: number) => {
  const { distanceStartM, distanceEndM, elapsedStartS, elapsedEndS } = session.segments!.find(
    ({ elapsedEndS }) => second <= elapsedEndS!,
  )!
  const share = (second - elapsedStartS!) / (elapsedEndS! - elapsedStartS!)
  return distanceStartM! + share * (distanceEndM! - distanceStartM!)
}
/**
 * Only s1 has a name for its zone, so that the tests cover a reading by name as well as one by
 * zone.
 */
const loads = session.segments!.map(({ segmentId }, index): LoadSegment => {
  const isHard = index === 1
  return { segmentIds: [segmentId], zone: isHard ? 'Z5' : 'Z1', zoneName: isHard ? '间歇' : null }
})
/**
 * Both ends count, so seconds 0 to 400 take 401 samples. They have neither speed nor elevation,
 * which leaves pace and grade unavailable.
 */
const reps = activityOf(
  samplesOf(401, (second) => ({ distance: metresAt(second), heartRate: 150 })),
  { segmentation: session, trainingLoadSegments: loads },
)

test('reps are numbered, the segments of a rep share its number, and standing recoveries are left out', () => {
  const { colouring, sections } = colour(reps)
  // Nothing covers 200 to 260, because the recovery starts and ends at the same distance.
  expect(sections.value.map(({ span, title, label }) => [span.from, span.to, title, label])).toEqual([
    [0, 100, '热身', undefined],
    [100, 200, '第 1 组', '1'],
    [260, 300, '第 2 组', '2'],
    [300, 360, '第 2 组', '2'],
    [360, 400, '没认出', undefined],
  ])
  // Each role is named once, however many sections it has, and 组间 is absent because the only
  // recovery was left out.
  expect(colouring.value.legend().names!.map(({ name }) => name)).toEqual(['热身', '主课', '没认出'])
  expect(captionOf(colouring.value, sections.value, { hasLabels: true, lapCount: 40 })).toBe(
    '按课的结构着色，共 2 组；点路段可联动曲线；线旁为组号；圆点为圈号',
  )
  const [, first] = sections.value
  expect(sectionReadingText(first!, reps.track)).toBe('第 1 组 · 0.50 公里')
  // The samples hold no speed, so the pace has to come from distance and time: 500 m in 100 s is
  // 200 s per km, or 3'20.
  expect(sectionFactsOf(first!, reps.track, '课的结构').map(({ name, value }) => `${name} ${value}`)).toEqual(
    ['距离 0.30–0.80 公里', '用时 1:40', "平均配速 3'20/公里", '平均心率 150 bpm', '课的结构 主课'],
  )
})

test('if the route shows the intensity, each segment is coloured by its zone', () => {
  const { chosen, sections } = colour(reps)
  chosen.value = 'intensity'
  expect(sections.value.slice(0, 2).map(({ span, color, reading }) => [span.to, color, reading])).toEqual([
    [100, '--intensity-recovery', 'Z1'],
    [200, '--intensity-interval', '间歇'],
  ])
})

// The first half acts on the map and checks the focus; the second half acts on the focus and
// checks the map.
test('map and chart select the same section, which is deselected when the route is coloured by something else', async () => {
  const { focus, chosen, sections, selected, select, hover } = colour(reps)
  select(sections.value[1])
  expect(focus.visible).toEqual({ min: 100, max: 200 })
  // Hovering over a section points the chart at its middle, (100 + 200) / 2.
  hover(sections.value[1])
  expect(focus.hovered).toBe(150)
  // Sample 350 lies in 300–360, the fourth section. Picking it changes the selection but not the
  // visible range, which still belongs to the section selected before.
  focus.picked = { sample: 350 }
  await nextTick()
  expect(selected.value).toBe(sections.value[3])
  expect(focus.visible).toEqual({ min: 100, max: 200 })
  chosen.value = 'intensity'
  expect(selected.value).toBeNull()
})

// ---- What can't be shown ----

const climb = (second: number) => 50 + second * 0.2
/**
 * Out of 100 samples the first `share` have an elevation, so the number is also the percentage.
 * The limit is 70, so 70 and 69 test both sides of it.
 */
const heightsFor = (share: number) =>
  activityOf(
    samplesOf(100, (second) => ({
      distance: second * 3,
      elevationMeters: second < share ? climb(second) : null,
    })),
  )
// Each row holds a name, an activity, the key of the colouring expected at first and the texts
// about what is missing. In the last row nothing has data, yet a colouring is still in use, and
// the route falls back on intensity.
test.each([
  ['a session with reps', reps, 'structure', ['配速不可用：无逐点配速；坡度不可用：海拔覆盖 0%（<70%）']],
  [
    'a run that is one segment',
    activityOf(
      samplesOf(100, (second) => ({
        distance: second * 3,
        enhancedSpeed: 3,
        elevationMeters: climb(second),
      })),
      { segmentation: { segments: segmentsOf([['WORK', 0, 99, 0, 297]]) } },
    ),
    'pace',
    ['课的结构不可用：非分组课或未识别分段；强度不可用：无强度分段；心率不可用：无逐点心率'],
  ],
  [
    'a run with elevations for 70 % of it',
    heightsFor(70),
    'grade',
    [expect.stringMatching(/心率不可用：无逐点心率$/)],
  ],
  [
    'a run with elevations for only 69 % of it, too few for any colouring',
    heightsFor(69),
    'intensity',
    [expect.stringMatching(/：海拔覆盖 69%（<70%）$/)],
  ],
])(
  'the route gets the first colouring that has data, if any, and a text says what is missing: %s',
  (_, activity, key, texts) => {
    const { colourings, colouring } = colour(activity)
    expect(colouring.value.key).toBe(key)
    expect(missingTexts(colourings.value)).toEqual(texts)
  },
)

// ---- Values and grades ----

test('the fastest parts of a run or ride are red, the slowest blue, and those without a speed grey', () => {
  // The runner stands still for 100 seconds, then gets 0.5 m/s faster every 100 seconds, from 2.5
  // m/s at second 100 to 7 m/s at the end. These are 6'40 and 2'23 per km, or 9.0 and 25.2 km/h.
  const speedAt = (second: number) => (second < 100 ? 0 : 2 + Math.floor(second / 100) * 0.5)
  let metres = 0
  // The distance grows by 2 m a second even while the speed is 0, so that the stretch without a
  // pace has a length and can show up as grey sections.
  const samples = samplesOf(1100, (second) => ({
    distance: (metres += speedAt(second) || 2),
    enhancedSpeed: speedAt(second),
  }))
  const run = colour(activityOf(samples)).sections.value
  const ride = colour(activityOf(samples, { isRide: true })).sections.value
  // Slow and fast have to get the same colours in both, although a fast pace is a low number and a
  // fast speed a high one.
  for (const [sections, slow, fast] of [
    [run, "配速 6'40/公里", "配速 2'23/公里"],
    [ride, '速度 9.0 公里/时', '速度 25.2 公里/时'],
  ] as const) {
    expect(sections[0]).toMatchObject({ color: '--map-quiet', reading: '这一段没有配速读数' })
    expect(sections.find(({ reading }) => reading === slow)?.color).toBe('--map-value-1')
    expect(sections.at(-1)).toMatchObject({ color: '--map-value-5', reading: fast })
  }
})

test('choosing a slope in the chart colours the route by grade and selects the slope on the map', async () => {
  // Climbs at 5 % to 30 m, then descends at 3 % from 600 m on, down to 12 m at 1200 m. With the
  // limit at 4 %, one slope is steep and the other gentle.
  const heightAt = (metres: number) => (metres < 600 ? metres * 0.05 : 30 - (metres - 600) * 0.03)
  const hill = activityOf(
    samplesOf(401, (second) => ({
      distance: second * 3,
      heartRate: 150,
      elevationMeters: heightAt(second * 3),
    })),
  )
  const { focus, sections, selected, colouring, chosen } = colour(hill)
  chosen.value = 'grade'
  const slopes = sections.value.filter(({ slope }) => slope)
  expect(slopes.map(({ color, reading }) => [color, reading])).toEqual([
    ['--map-climb-steep', '陡上坡 +4.9%'],
    ['--map-descent', '缓下坡 -3.0%'],
  ])
  // Starts from another colouring, to show that locating a slope switches the route to grade.
  chosen.value = 'heartRate'
  // A copy, so that the slope can't be matched by object identity.
  focus.located = { slope: { ...slopes[1]!.slope! } }
  await nextTick()
  expect(colouring.value.key).toBe('grade')
  expect(selected.value?.title).toBe('下坡段详情')
})

// ---- Marks ----

test('if there are too many labels for the map, only some are shown, evenly spread', () => {
  const all = Array.from({ length: 30 }, (_, index) => index)
  expect(pickEvenly(all, 12)).toEqual([1, 4, 7, 10, 13, 16, 19, 22, 25, 28])
  // As many items as the limit allows give a step of 1, which drops none.
  expect(pickEvenly(all.slice(0, 12), 12)).toHaveLength(12)
})

test('up to forty laps are numbered on the map; if there are more, the caption says how many instead', () => {
  // The laps share the 400 seconds of the session equally, so that each of them lies on the track.
  const lapsOf = (count: number) =>
    Array.from({ length: count }, () => ({ totalElapsedTimeSeconds: 400 / count })) as LapRecord[]
  expect(lapMarks(reps.track, lapsOf(40)).at(-1)).toMatchObject({ kind: 'lap', label: '40' })
  expect(lapMarks(reps.track, lapsOf(41))).toEqual([])
  // These samples are empty, so no colouring has data, and the caption opens with the reason
  // instead of a description.
  const { colouring } = colour(activityOf(samplesOf(10, () => ({}))))
  expect(captionOf(colouring.value, [], { hasLabels: true, lapCount: 41 })).toBe(
    '无强度分段；共 41 圈，圈号不在地图上标出',
  )
})

test('no start or end is marked on a closed loop', () => {
  // All samples have the same latitude, so the last position is exactly the first.
  const loop = [121, 121.01, 121].map((positionLongitude) => ({ positionLongitude }))
  expect(endMarks(activityOf(loop).track)).toEqual([])
  expect(endMarks(reps.track).map(({ kind }) => kind)).toEqual(['start', 'end'])
})
