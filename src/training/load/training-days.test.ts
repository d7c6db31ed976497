/*
 * Feeds made-up days of 2026 to the statistics built on them: weekly sums, the grid of days, the
 * line of ratios, the shares of the load and the ring calendar. Where days are unsettled they are
 * marked first, and the sums and the grid then read the marked list. A fixed Wednesday stands for
 * today, so the results don't depend on the clock.
 */
import { expect, it } from 'vitest'
import type { LoadTrendDay } from '@/lib/api/schedule'
import { dayGridCells } from '@/records/statistics/day-grid'
import { ringCalendarCells, ringRangeStart, type RingPeriod } from '@/records/statistics/ring-calendar'
import { contributingActivities, markUnsettledDays } from './training-days'
import { latestLoadRatio, loadRatioPath, loadShareByDomain, weeklyLoadBuckets } from './training-weeks'

const WEDNESDAY = '2026-12-23'
/**
 * A trained day at 5 minutes per kilometre; `more` comes last and can override any field.
 */
const run = (date: string, volumeKm: number, more: Partial<LoadTrendDay> = {}): LoadTrendDay => ({
  date,
  activityCount: 1,
  volumeKm,
  movingTimeMin: volumeKm * 5,
  dominantPurpose: 'AEROBIC_BASE',
  ...more,
})
const rest = (date: string): LoadTrendDay => ({ date, coverageStatus: 'rest_day', activityCount: 0 })

it('a week adds up its days until today, except those that are still being calculated, which the grid of days shows as unknown', () => {
  // The data reach 22 December, so Wednesday's 12 km and ratio of 1.4 must not count. Tuesday is a
  // known day without training, hence two known days but one trained.
  const days = markUnsettledDays({
    days: [
      run('2026-12-21', 8, { loadRatio: 0.9 }),
      rest('2026-12-22'),
      run(WEDNESDAY, 12, { loadRatio: 1.4 }),
    ],
    stale: true,
    computedThrough: '2026-12-22T21:00:00+08:00',
  })
  const [week] = weeklyLoadBuckets(days, WEDNESDAY, 1)
  expect(week).toMatchObject({
    km: 8,
    kmBy: { aerobic: 8 },
    daysTrained: 1,
    ratio: 0.9,
    knownDays: 2,
    hasUnknown: true,
  })
  expect(latestLoadRatio(days)).toMatchObject({ ratio: 0.9, date: '2026-12-21' })
  const cells = dayGridCells(days, WEDNESDAY, 1)
  expect(
    cells.map(({ km, unknown, future }) => km ?? (unknown ? 'unknown' : future ? 'to come' : 'rest')),
  ).toEqual([8, 'rest', 'unknown', ...Array(4).fill('to come')])
  // Here Monday is today, so Wednesday's run lies ahead and adds nothing.
  expect(weeklyLoadBuckets([run(WEDNESDAY, 3)], '2026-12-21', 1)[0]).toMatchObject({ km: 0, knownDays: 0 })
})

it('a day with a distance counts as trained, even without an activity', () => {
  const [monday] = dayGridCells([run('2026-12-21', 0.4, { activityCount: 0 })], WEDNESDAY, 1)
  expect(monday).toMatchObject({ km: 0.4, key: 'aerobic', label: '周一 12月21日' })
})

it('the line of ratios breaks where one is missing, and stays within its scale', () => {
  const weeks = [0.5, null, 1.1, 2.6].map((ratio) => ({ ratio }))
  // Slots are 10 wide with the point in the middle, and a ratio of 2 reaches the top: 0.5 lands at
  // x 5, y 75, and 2.6 is held at y 0. The missing second ratio gets no dot, and the line starts
  // anew at x 25.
  const { ratioPath, dots } = loadRatioPath(weeks, { left: 0, slot: 10, top: 0, bottom: 100 })
  expect(ratioPath).toBe('M 5.0 75.0 M 25.0 45.0 L 35.0 0.0')
  expect(dots).toHaveLength(3)
})

it('the shares of the load are rounded one by one, so that three thirds are 33 % each', () => {
  const loads = { aerobicBaseLoad: 30, thresholdLoad: 30, sprintNeuromuscularLoad: 30 }
  expect(loadShareByDomain([run(WEDNESDAY, 10, loads)]).map(({ key, pct }) => `${key} ${pct}`)).toEqual([
    'aerobic 33',
    'threshold 33',
    'sprint 33',
  ])
  expect(loadShareByDomain([rest(WEDNESDAY)])).toEqual([])
})

// The offset counts weeks for a month or a quarter, and months for a year. 13 moves the last week
// of a quarter from 21 December back to 21 September, and its thirteen weeks then begin on 29
// June.
it.each<[RingPeriod, number, object]>([
  ['month', 0, { start: '2026-11-23', inner: '11月23日 那周', outer: '本周', trained: 3 }],
  ['quarter', 13, { start: '2026-06-29', inner: '6月29日 那周', outer: '9月21日 那周', trained: 1 }],
  [
    'month',
    52,
    { start: '2025-11-24', inner: '2025年11月24日 那周', outer: '2025年12月22日 那周', trained: 0 },
  ],
  ['year', 0, { start: '2026-01-01', inner: '2026年1月', outer: '本月', trained: 5 }],
  ['year', 12, { start: '2025-01-01', inner: '2025年1月', outer: '2025年12月', trained: 0 }],
])('the rings of a %s, turned back by %i, show %j', (period, offset, shown) => {
  const days = ['2026-01-01', '2026-09-27', '2026-11-24', '2026-12-01', '2026-12-22'].map((date) =>
    run(date, 5),
  )
  const { innerLabel, outerLabel, trainedDays } = ringCalendarCells(days, WEDNESDAY, period, offset)
  const start = ringRangeStart(WEDNESDAY, period, offset)
  expect({ start, inner: innerLabel, outer: outerLabel, trained: trainedDays }).toEqual(shown)
})

it('a weekday in the ring of a month has its most frequent intensity; of equally frequent ones, the first counts', () => {
  const hard = { dominantPurpose: 'THRESHOLD_OR_STEADY' }
  const days = [
    run('2026-12-01', 9),
    run('2026-12-08', 9, hard),
    run('2026-12-15', 9, hard),
    run('2026-12-22', 9),
  ]
  // The last seven cells are the outermost ring, Monday to Sunday, so -6 is Tuesday. Two easy and
  // two hard days tie, and 1 December was easy.
  const tuesday = ringCalendarCells(days, WEDNESDAY, 'year').cells.at(-6)
  expect(tuesday).toMatchObject({
    key: 'aerobic',
    weight: 1,
    label: '2026年12月的周二 · 练了 4 次 · 多数是有氧',
    dates: days.map(({ date }) => date),
  })
})

it('a day in the rings is labelled with its intensity, distance and load, or as unrecorded or still to come', () => {
  const { cells } = ringCalendarCells([run('2026-12-22', 12.21, { dailyLoad: 73.6 })], WEDNESDAY, 'month')
  // Monday to Thursday of the current week, without the prefix they share
  expect(cells.slice(-7, -3).map(({ label }) => label.replace('12月21日–12月27日 那周 · ', ''))).toEqual([
    '周一 12月21日 · 没有记录',
    '周二 12月22日 · 有氧 · 12.2 公里 · 负荷 74',
    '周三 12月23日 · 没有记录',
    '周四 12月24日 · 还没到',
  ])
})

it('an activity that went on past midnight is listed once, on its first day', () => {
  const by = (...ids: number[]) => ({ intensityContributions: ids.map((activityId) => ({ activityId })) })
  const days = [run('2026-12-21', 9, by(1, 2)), run('2026-12-22', 9, by(2, 3)), run(WEDNESDAY, 9, by(4))]
  // Activity 2 appears on both days and keeps the 21st. The dates are passed newest first, which
  // must not affect the order, and activity 4 is left out because its day isn't asked for.
  expect(contributingActivities(days, ['2026-12-22', '2026-12-21'])).toEqual([
    { id: 1, date: '2026-12-21' },
    { id: 2, date: '2026-12-21' },
    { id: 3, date: '2026-12-22' },
  ])
})
