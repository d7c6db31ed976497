/*
 * Checks what an export says about training: which recordings form one session, which laps are
 * walks, when a label is doubted, and how plans, days and durations are worded. Records and laps
 * are built by small helpers and passed through the real functions. The tables concentrate on
 * limits, often with one row on each side, so a changed threshold shows up as one failing row.
 */
import { expect, test } from 'vitest'
import type { TrainSet } from '@/lib/api/records'
import { activity } from '@/training/test-records'
import type { IntensityClass } from '@/training/zones/anchors'
import { layoutProblem } from '../pages/layouts'
import { doneTraining, type Lap } from './done'
import { labelDoubt } from './doubt'
import { plannedFromCalendar } from './planned'
import { messagesOf, trainingText } from './text'
import { headingRangeText, rangeText, timeText } from './words'

const at = (time: string) => `2026-03-10T${time}:00+08:00`
/**
 * 1800 seconds for 5 km are 360 seconds per kilometre. Two such recordings merged make 3600
 * seconds for 10 km, so the pace stays 360.
 */
const halfHour = { distance: 5, exerciseTime: 'PT30M', dominantPurpose: 'AEROBIC_BASE' }

// The first recording runs from 06:30 to 07:00. A start at 07:15 is exactly the longest break and
// still merges, while 07:16 doesn't. The ride would be early enough, but its sport differs.
test.each([
  ['after a break of a quarter of an hour', activity(2, { date: at('07:15') }, halfHour), 1],
  ['after a longer break', activity(2, { date: at('07:16') }, halfHour), 2],
  ['in another sport', activity(2, { date: at('07:05'), activityType: 'RIDE' }, halfHour), 2],
])('with a second recording %s, the number of exported sessions is $2', (_, second, count) => {
  // The later recording is passed first, so the result also depends on the sorting by start time.
  const done = doneTraining([second, activity(1, { date: at('06:30'), name: '晨跑' }, halfHour)])
  expect(done).toHaveLength(count)
  expect(done[0]).toMatchObject({ id: '1', name: '晨跑', km: count === 1 ? 10 : 5, pace: 360 })
})

test('an intensity label that the runner chose is exported, unless it is unknown', () => {
  const runs = [activity(1, {}, halfHour), activity(2, { date: at('18:00') }, halfHour)]
  // `constructor` is a name that every plain object inherits. It must not pass as a known code
  // just because a lookup finds something.
  const [first, second] = doneTraining(runs, { 1: 'THRESHOLD_OR_STEADY', 2: 'constructor' })
  expect(first).toMatchObject({ label: '阈值强度', intensity: 'threshold', isEdited: true })
  expect(second).toMatchObject({ label: '有氧基础', isEdited: false })
})

test('a skipped session isn’t exported', () => {
  const session = (id: number, details: object) => ({
    isDone: false,
    trainSet: { id, date: '2026-03-12', details: { activityType: 'RUN', ...details } } as TrainSet,
  })
  const planned = plannedFromCalendar(
    [session(1, { name: '间歇', planSkipped: true }), session(2, { name: '轻松跑' })],
    '2026-03-10',
  )
  expect(planned.map(({ name }) => name)).toEqual(['轻松跑'])
})

test('a long run is exported with its whole distance and, if paces are included, the part at race pace', () => {
  const stretch = (name: string, value: number, pace = {}) => ({
    name,
    targetType: 'DISTANCE',
    targetValue: { value, unit: 'KM' },
    intensityValue: pace,
  })
  const atRacePace = { intensityType: 'RUNNING_PACE', mode: 'ABSOLUTE', from: 260, to: 265 }
  // 16 + 10 + 1 make the 27 km. Only the middle stretch has a pace, and its 260 to 265 seconds are
  // the expected 4:20–4:25.
  const children = [stretch('热身', 16), stretch('阈值强度', 10, atRacePace), stretch('放松', 1)]
  const details = { activityType: 'RUN', name: '长距离', trainTask: { children } }
  const [planned] = plannedFromCalendar(
    [{ trainSet: { id: 1, date: '2026-03-12', details }, isDone: false }],
    '2026-03-10',
  )
  expect(planned).toMatchObject({
    km: 27,
    amount: '27 公里',
    atPace: '27 公里，其中 10 公里',
    pace: '4:20–4:25/公里',
  })
  const calendar = {
    title: '',
    dateFrom: '2026-03-12',
    dateTo: '2026-03-12',
    today: '2026-03-10',
    done: [],
    planned: [planned!],
    paces: [],
  }
  // Takes what follows the first 计划 in the text, which is why the expected lines begin with a
  // space.
  const line = (withPaces: boolean) =>
    trainingText(calendar, { withPaces, withStretches: false }).split('计划')[1]
  expect([line(true), line(false)]).toEqual([
    ' 长距离，27 公里，其中 10 公里，4:20–4:25/公里',
    ' 长距离，27 公里',
  ])
})

// A walk takes at least 480 seconds per kilometre and 1.25 times the fastest lap. For the jogger
// that is 478 × 1.25 = 597.5, so 490 is still running. For the runner 300 × 1.25 = 375 is below
// 480, so 480 applies and 520 is a walk.
test.each([
  ['jogs at 8:02', [482, 490, 478], [false, false, false]],
  ['runs at 5:00 and walks in between', [300, 520, 305], [false, true, false]],
])('if somebody %s, only the walked laps are exported as walks', (_, paces, walks) => {
  const kilometerSplits = paces.map((durationS) => ({
    distanceM: 1000,
    durationS,
    durationBasis: 'TIMER' as const,
  }))
  const [run] = doneTraining([activity(1, { segmentation: { revision: '1', kilometerSplits } }, halfHour)])
  expect(run!.laps.map(({ isWalk }) => isWalk)).toEqual(walks)
})

/**
 * Time and pace are the same for each lap, so the rows below differ only in distance, intensity
 * and walking.
 */
const lap = (metres: number, intensity: IntensityClass, isWalk = false): Lap => ({
  metres,
  seconds: 300,
  pace: 300,
  isWalk,
  isCorrected: false,
  intensity,
  label: intensity,
})

// 1000 of 4000 m are exactly a quarter and raise no doubt. 900 m are 22.5%, and the other 3100 m
// are 77.5%, shown as 78%. In the last row the only lap was walked, so there is no running that
// could contradict the label.
test.each([
  ['', [lap(1000, 'aerobic')], '系统没有判出强度'],
  ['AEROBIC_BASE', [lap(1000, 'aerobic'), lap(3000, 'threshold')], ''],
  ['AEROBIC_BASE', [lap(900, 'aerobic'), lap(3100, 'threshold')], '分圈里 78% 是阈值强度，标签却是有氧基础'],
  ['AEROBIC_BASE+ACTIVATION', [lap(300, 'recovery'), lap(700, 'interval')], ''],
  ['AEROBIC_BASE', [lap(3000, 'threshold', true)], ''],
])(
  'a label is doubted only if it is missing or fits less than a quarter of the distance run: the doubt about “%s” is $2',
  (purpose, laps, doubt) => {
    expect(labelDoubt(purpose, laps)).toBe(doubt)
  },
)

// ---- Days ----

test.each([
  ['2026-03-04', '2026-03-04', '3月4日'],
  ['2026-03-04', '2026-03-10', '3月4日 – 10日'],
  ['2026-03-28', '2026-04-03', '3月28日 – 4月3日'],
  ['2024-12-30', '2025-01-05', '2024年12月30日 – 2025年1月5日'],
])('the days from %s to %s are written as %s', (dateFrom, dateTo, text) =>
  expect(rangeText({ dateFrom, dateTo })).toBe(text),
)

// The year is written only if the export takes place in another year than the training.
test.each([
  ['2026-03-04', '3月4日 – 10日'],
  ['2027-01-02', '2026年3月4日 – 10日'],
])('the heading for days in March 2026 that are exported on %s is “%s”', (today, text) =>
  expect(headingRangeText({ dateFrom: '2026-03-04', dateTo: '2026-03-10', today })).toBe(text),
)

// From 9 March, 3 May is day 56, the last of 8 weeks, and 28 June is day 112, the last of 16.
// Months count by the calendar: March to June are four, although the first isn't complete, and 1
// July begins a fifth.
test.each([
  ['week', '2026-05-03', ''],
  ['week', '2026-05-04', '课表单最多 8 周'],
  ['month', '2026-06-30', ''],
  ['month', '2026-07-01', '月历最多 4 个月'],
  ['cards', '2026-06-29', '卡片最多 16 周'],
  ['summary', '2027-03-08', ''],
] as const)(
  'the layout %s for the days from 2026-03-09 to %s has the fault “%s” (empty: none)',
  (layout, dateTo, problem) => {
    const found = layoutProblem(layout, { dateFrom: '2026-03-09', dateTo })
    // Every string starts with an empty one, so the rows without a fault need the exact
    // comparison.
    expect(problem ? found.startsWith(problem) : found === '').toBe(true)
  },
)

// Ten seconds are raised to a whole minute, and 59:30 is rounded up to the hour. That rounded hour
// has no minutes after it, unlike exactly 3600 seconds. Zero gives no text.
test.each([
  [10, '1 分钟'],
  [59 * 60 + 30, '1 小时'],
  [3600, '1 小时 0 分'],
  [3900, '1 小时 5 分'],
  [0, ''],
])('%d seconds are written as "%s"', (seconds, text) => expect(timeText(seconds)).toBe(text))

// Weeks are packed together while they fit, with two characters for each blank line: 30 + 2 + 900
// + 2 + 900 = 1834, then 900 + 2 + 20 = 922. Adding 1990 to 30 would be too long, so they stay
// apart. Null is expected for four weeks that would each need their own message, and for a single
// week of 2001 characters.
test.each([
  [
    [30, 900, 900, 900, 20],
    [1834, 922],
  ],
  [
    [30, 1990],
    [30, 1990],
  ],
  [[1500, 1500, 1500, 1500], null],
  [[2001], null],
])('a text whose weeks have %o characters is posted as messages of %o', (weeks, expected) => {
  const text = weeks.map((length) => '跑'.repeat(length)).join('\n\n')
  expect(messagesOf(text)?.map(({ length }) => length) ?? null).toEqual(expected)
})
