import { expect, test } from 'vitest'
import type { AiPlanSession, PlanSegment } from '@/lib/api/plan-sessions'
import type { PlanNote, PlanWeek } from '@/lib/api/plan-skeleton'
import { shiftDateKey } from '@/lib/time'
import { openDayBook } from '@/training/days/day-book'
import { activity, runner, today } from '@/training/test-records'
import { formatWeekRanges, zonePacesOf } from '../zone-paces'
import { namedCases, noteSessions } from './notes'
import { posterDays, posterScale } from './poster-week'
import { changeText, weekLoads } from './week-loads'

const MONDAY = '2026-03-09'
const run = (km: number, more: AiPlanSession = {}): AiPlanSession => ({
  activityType: 'RUN',
  purpose: '有氧跑',
  zone: 'Z2',
  distanceKm: km,
  ...more,
})
const repeats = (count: number, km: number): { segments: PlanSegment[] } => ({
  segments: [
    { zone: 'Z2', distanceKm: 2, segmentRole: 'warmup' },
    { zone: 'Z3', distanceKm: km, repeat: count, segmentRole: 'work' },
  ],
})
const weekOf = (...days: AiPlanSession[][]) => ({
  week: 1,
  planId: 7,
  days: days.map((sessions, place) => ({ date: shiftDateKey(MONDAY, place), sessions })),
})

const journal = openDayBook(
  {
    soloTrainSets: [],
    teamTrainSets: [],
    trainResults: [
      activity(1, { date: `${MONDAY}T06:30:00+08:00` }, { distance: 7.9 }),
      activity(2, { date: '2026-03-10T06:30:00+08:00' }, { distance: 6 }),
    ],
  },
  today,
  { id: runner, joined: '' },
).day
const lengthOf = (blocks: readonly { km: number }[]) =>
  Math.round(blocks.reduce((sum, { km }) => sum + km, 0) * 10) / 10

test('a column is ink as far as it was run, and pencil where something is left', () => {
  const strength = { activityType: 'STRENGTH', purpose: '下肢力量', durationMin: 40 }
  const days = posterDays(weekOf([run(8)], [run(10)], [run(12)], [strength], []), {}, journal)
  expect(days.map(({ ink, pencil, figure }) => [lengthOf(ink), lengthOf(pencil), figure])).toEqual([
    // Nobody runs to the metre.
    [7.9, 0, '7.9'],
    [6, 4, '6.0'],
    [0, 12, '12'],
    [0, 0, '力'],
    [0, 0, '休'],
  ])
  expect(posterScale(days)).toBeGreaterThan(12)
})

test('the work stands on top of the easy running', () => {
  const [, , day] = posterDays(weekOf([], [], [run(0, repeats(5, 1))]), {}, journal)
  expect(day!.pencil.map(({ color, km }) => [color, km])).toEqual([
    ['var(--intensity-aerobic)', 2],
    ['var(--intensity-threshold)', 5],
  ])
})

test.each([
  ['those that the plan names', [run(8, { sessionRole: 'KEY' }), run(0, repeats(5, 1))], ['关键课', '']],
  ['else its first intervals', [run(8), run(0, repeats(5, 1)), run(0, repeats(6, 1))], ['', '间歇', '']],
  [
    'strides are none',
    [
      run(0, {
        segments: [
          { zone: 'Z2', distanceKm: 9 },
          { distanceKm: 0.1, repeat: 6 },
        ],
      }),
    ],
    [''],
  ],
])('the week is built around %s', (_, sessions, keys) => {
  const days = posterDays(weekOf(...sessions.map((session) => [session])), {}, journal)
  expect(days.flatMap((day) => day.sessions.map(({ key }) => key))).toEqual(keys)
})

test('weeks grow in load where the plan says it of all, else in kilometres; nobody is compared with a race', () => {
  const week = (targetKm: number, weekTotalLoad?: number, weekRaceLoad?: number): PlanWeek => ({
    ...weekOf([]),
    targetKm,
    loadPerception: { weekTotalLoad, weekRaceLoad },
  })
  const changes = (weeks: PlanWeek[]) =>
    weekLoads(weeks, null).map(({ load, kmChange, loadChange }) => [
      load,
      changeText(kmChange),
      changeText(loadChange),
    ])
  expect(changes([week(50, 300), week(45, 330), week(30, 280, 200), week(40, 100)])).toEqual([
    [300, '', ''],
    [330, '−10%', '+10%'],
    [280, '', ''],
    [100, '', '+25%'],
  ])
  expect(changes([week(40, 300), week(40)])).toEqual([
    [null, '', ''],
    [null, '±0%', ''],
  ])
})

test.each([
  [[3, 1, 2, 5, 5], '第 1–3、5 周'],
  [[1, 3, 5, 7, 9, 11], '第 1、3、5、7、9 等 6 周'],
  [[0, -1], ''],
])('weeks %j are %s', (weeks, text) => expect(formatWeekRanges(weeks)).toBe(text))

test('a pace is named once, without the race', () => {
  const paced = { pace: '5:10', paceBand: '5:30-5:00/km' }
  const week = weekOf(
    [run(8, { ...paced, segments: [{ zone: 'z2', distanceKm: 8, ...paced }] })],
    [run(21, paced)],
  )
  expect(zonePacesOf([week], '2026-03-10')).toEqual([
    expect.objectContaining({ zone: 'Z2', pace: `5'00"–5'30" /公里`, usageLabel: '第 1 周 · 1 节' }),
  ])
})

test('a note leads to its day or to the hard sessions of its week; a runner is named once', () => {
  const weeks = [weekOf([run(6)], [run(8, { sessionRole: 'KEY', purpose: '节奏跑' })])]
  const textsOf = (note: Partial<PlanNote>) =>
    noteSessions({ code: '', text: '', week: null, date: null, editable: false, ...note }, weeks).map(
      ({ text }) => text,
    )
  expect(textsOf({ date: MONDAY })).toEqual(['周一 3/9 · 有氧跑'])
  expect(textsOf({ week: 1 })).toEqual(['周二 3/10 · 节奏跑'])
  expect(textsOf({})).toEqual([])

  const named = { visibilityTier: 'named_public', displayName: '阿岚 ' }
  const cases = [
    { caseId: 'a', ...named, weeks: [3, 1] },
    { caseId: 'b', ...named, weeks: [1, 5] },
    { caseId: 'c', displayName: '某人', weeks: [2] },
  ]
  expect(namedCases(cases)).toEqual([{ name: '阿岚', badge: '', weeks: [1, 3, 5] }])
})
