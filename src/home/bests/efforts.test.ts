/*
 * Checks what is derived from a runner's best times: ability, labels, the lean to speed or
 * endurance, the progression of bests, which new best is celebrated, and predicted race times. Two
 * builders make the data, `effort` for a single time and `row` for a distance with its best and
 * recent effort. The cases mix plain values with those that must be left out, such as marathons,
 * times from the profile and estimates.
 */
import { expect, test } from 'vitest'
import type { BestEffort, DistanceEfforts } from '@/lib/api/schedule'
import {
  bestEffortAxes,
  bestEffortDistanceLabel,
  bestEffortShortLabel,
  formatEffortTime,
  pbProgression,
  pickVdotCandidate,
  vdotCandidates,
  vdotLean,
  vdotLeanTexts,
} from './efforts'
import { addSeenBests, newBestIn } from './new-best'
import { raceTimes } from './race-times'
import { vdotFromEffort } from '@/training/ability/vdot'

/**
 * The seconds double as the id of the training result, so efforts with different times belong to
 * different runs unless `more` says otherwise.
 */
const effort = (distanceM: number, elapsedSeconds: number, more: Partial<BestEffort> = {}): BestEffort => ({
  distanceM,
  elapsedSeconds,
  date: '2026-03-07T07:30:00+08:00',
  trainResultId: elapsedSeconds,
  ...more,
})
/**
 * Leaving out `recent` makes the best a recent one as well, while null means that there is no
 * recent effort.
 */
const row = (
  best: BestEffort,
  recent: BestEffort | null = best,
  distanceM = best.distanceM,
): DistanceEfforts => ({ distanceM, best, recent })

// An hour for 1000 m is a valid but very slow time and gives 0, whereas a distance of 0 or an
// unusable time gives null.
test.each([
  [5000, 1200, 49.806],
  [10_000, 2400, 51.944],
  [1000, 3600, 0],
  [0, 1200, null],
  [5000, NaN, null],
  [5000, null, null],
])(
  'for a distance of %d m and a time of %s s, the ability is %s (null: unknown)',
  (metres, seconds, vdot) => {
    const worth = vdotFromEffort(metres, seconds)
    // `worth &&` passes null and 0 through, since null has no `toFixed`.
    expect(worth && Number(worth.toFixed(3))).toBe(vdot)
  },
)

// Whole thousands aren't enough for kilometres: 2000 stays in metres, while 1000 and 15,000 don't.
test.each([
  [800, '800 米', '800'],
  [1000, '1 公里', '1K'],
  [2000, '2000 米', '2000'],
  [5500, '5500 米', '5500'],
  [15_000, '15 公里', '15K'],
  [21_097, '半马', '半马'],
])('%d m is called %s, or %s for short', (metres, label, short) => {
  expect([bestEffortDistanceLabel(metres), bestEffortShortLabel(metres)]).toEqual([label, short])
})

test('times are rounded to whole seconds, and a missing one is a dash', () => {
  // Rounding carries over: 59.6 seconds become a full minute, and 3599.5 a full hour. A time of 0
  // counts as missing.
  expect([59.6, 3599.5, 3725, 0, null].map(formatEffortTime)).toEqual([
    '1:00',
    '1:00:00',
    '1:02:05',
    '—',
    '—',
  ])
})

test('the best times over short and long distances show whether speed or endurance is stronger', () => {
  const times = [effort(800, 150), effort(1500, 300), effort(5000, 1200), effort(10_000, 2400)]
  // All rows lack a recent effort, which is why the lean of recent times is null below.
  const axes = bestEffortAxes(times.map((time) => row(time, null)))
  expect(vdotLeanTexts(vdotLean(axes)!)).toEqual({ head: '偏速度', body: '短距离跑力高 3.9' })
  expect(vdotLean(axes, 'recent')).toBeNull()
  // Only 800 and 1500 m are left here, with no long distance to compare them to.
  expect(vdotLean(axes.slice(0, 2))).toBeNull()
})

test('the ability is taken from the strongest recent time, or from the distance that the runner chose', () => {
  const rows = [
    row(effort(1500, 300), effort(1500, 330)),
    row(effort(5000, 1150), effort(5000, 1200)),
    row(effort(10_000, 2300), null),
    row(effort(42_195, 9000)),
  ]
  const recent = vdotCandidates(rows)
  // 10 km has no recent time, and the marathon is left out although it has one. The stronger 5 km
  // comes before 1500 m.
  expect(recent.map(({ effort }) => effort.distanceM)).toEqual([5000, 1500])
  expect(pickVdotCandidate(recent, 1500)?.effort.elapsedSeconds).toBe(330)
  // 10 km isn't among the candidates, so the choice falls back to the first, the 5 km in 1200
  // seconds.
  expect(pickVdotCandidate(recent, 10_000)?.effort.elapsedSeconds).toBe(1200)
  // Without recent times: the best ever, but never a marathon.
  const ever = vdotCandidates(rows.map(({ best }) => row(best!, null)))
  // Sorted by ability, not by distance.
  expect(ever.map(({ effort }) => effort.distanceM)).toEqual([10_000, 1500, 5000])
  expect(vdotCandidates(rows.slice(3))).toEqual([])
})

test('the progression of bests lists only runs that were faster than all before, and no times from the profile', () => {
  const run = (date: string, seconds: number) => effort(5000, seconds, { date })
  // The earliest and fastest time of all. If it counted, none of the runs would be a step.
  const fromProfile = effort(5000, 1000, { date: '2024-01-01', trainResultId: null })
  // Deliberately not in order of date. By date the times are 1300, 1250, 1250 and 1199, and the
  // repeated 1250 is no improvement.
  const steps = pbProgression([
    run('2025-05-01', 1250),
    run('2024-05-01', 1300),
    run('2025-06-01', 1250),
    fromProfile,
    run('2026-01-01', 1199),
  ])
  expect(steps.map(({ elapsedSeconds }) => elapsedSeconds)).toEqual([1300, 1250, 1199])
})

const answer = (...distances: DistanceEfforts[]) => ({ complete: true, distances })

test('of several new bests, the greatest improvement is celebrated, and only once', () => {
  // Nothing has been seen before, so this only fills the memory with the three bests.
  const seen = addSeenBests(
    null,
    answer(row(effort(1500, 300)), row(effort(5000, 1200)), row(effort(10_000, 2500))),
  )
  // 1500 m improves by 12 seconds (4%) and 5 km by 30 seconds (2.5%). The 5 km is expected, so
  // seconds decide, not the share.
  const after = answer(row(effort(1500, 288)), row(effort(5000, 1170)), row(effort(10_000, 2500)))
  expect(newBestIn(after, seen)).toMatchObject({ distanceM: 5000, elapsedSeconds: 1170, secondsBefore: 1200 })
  // Remembering the answer covers all its bests, so the 1500 m isn't celebrated afterwards either.
  expect(newBestIn(after, addSeenBests(seen, after))).toBeNull()
})

test.each([
  ['the first time over a distance', row(effort(3000, 700))],
  ['a time estimated from a shorter run', row(effort(5000, 1100, { sourceDistanceM: 3000 }))],
  ['a time from the profile', row(effort(5000, 1100, { trainResultId: null, source: 'PROFILE' }), null)],
  ['an old run from an imported archive', row(effort(5000, 1100), effort(5000, 1250))],
  ['a slower best that is left after the fastest run was deleted', row(effort(5000, 1230))],
])('%s is not celebrated', (_, distance) => {
  // Only 5 km has a known best, of 1200 seconds. Three of the cases beat it with 1100, so they
  // must be turned down for where the time comes from, not for the time itself.
  expect(newBestIn(answer(distance), { 5000: 1200 })).toBeNull()
})

test('race times far from the distance that was run are marked as a limit or as a rough guide', () => {
  // The same reliability text is used for distances on both sides of the one that was run, to show
  // that the note depends on the side.
  const race = (distance: string, reliability = '上限，外推值') => ({
    distance,
    daniels: '1:00',
    reliability,
  })
  // For the distance that was run, the entered 19:27 replaces the calculated 1:00 and needs no
  // note. The shorter 800 m is a rough guide, the longer marathon a limit.
  const times = raceTimes({
    vdot: 50,
    input: { distance: '5 公里', time: '19:27' },
    equivalents: [race('800 米'), race('5 公里'), race('10 公里', '可靠'), race('全程马拉松')],
    repTimes: {},
    lap400: {},
    danielsTrainingPaces: {},
    zoneGuide: {},
  })
  expect(times.map(({ name, time, note }) => [name, time, note])).toEqual([
    ['800 米', '1:00', '参考'],
    ['5 公里', '19:27', ''],
    ['10 公里', '1:00', ''],
    ['全马', '1:00', '上限'],
  ])
})
