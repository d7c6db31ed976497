/*
 * Checks what the season page derives from a plan's weeks: the phase line, changes of load and
 * distance, and the sessions and runners that notes refer to. The plans are built by hand from one
 * Monday, so each expected date and percentage can be worked out from the numbers in the test.
 */
import { expect, test } from 'vitest'
import type { AiPlanSession } from '@/lib/api/plan-sessions'
import type { PlanNote, PlanWeek } from '@/lib/api/plan-skeleton'
import { shiftDateKey } from '@/lib/time'
import { needsNextBlock, phaseLine, type PlanOnShow } from '../page/plan-on-show'
import { namedCases, noteSessions } from './notes'
import { changeText, weekLoads } from './week-loads'

const MONDAY = '2026-03-09'
const run = (km: number, more: AiPlanSession = {}): AiPlanSession => ({
  activityType: 'RUN',
  purpose: '有氧跑',
  zone: 'Z2',
  distanceKm: km,
  ...more,
})
/**
 * Each argument is one day's list of sessions, on consecutive days from the Monday, so the number
 * of arguments sets the length of the week.
 */
const weekOf = (...days: AiPlanSession[][]) => ({
  week: 1,
  planId: 7,
  days: days.map((sessions, index) => ({ date: shiftDateKey(MONDAY, index), sessions })),
})

test('after its drafted weeks, a plan still shows the current week, and its next weeks can be drafted', () => {
  const weeks = [0, 1].map((index) => ({
    week: index + 1,
    planId: 7,
    block: '累积',
    days: [0, 6].map((day) => ({ date: shiftDateKey(MONDAY, 7 * index + day), sessions: [] })),
  }))
  // Four weeks are planned but only two drafted; the race is on day 27, the last day of week 4.
  const plan = { weeks, weekCount: 4, skeleton: { raceDate: '2026-04-05' } } as unknown as PlanOnShow
  const at = (days: number) => {
    const date = shiftDateKey(MONDAY, days)
    return [phaseLine(plan, date), needsNextBlock(plan, date)]
  }
  // Day −3 lies before the plan, 6 and 13 are the Sundays of the drafted weeks, and 14 is the
  // first day without a draft.
  expect([-3, 6, 13, 14, 27].map(at)).toEqual([
    ['累积 W1/4', false],
    ['累积 W1/4', false],
    ['累积 W2/4', false],
    ['W3/4', true],
    ['W4/4', true],
  ])
})

test('weeks are compared by load only if every week has one; the load of a race and a short first week don’t count', () => {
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
  // Week 3 holds a race, so it has no changes, and 280 − 200 leaves 80 as its training load. Week
  // 4 is compared with that 80, which gives +25%, while its kilometres aren't compared with a race
  // week.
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
  // The first week has fewer days than the second.
  expect(changes([week(23, 150), { ...week(47, 300), ...weekOf([], [], [], [], []) }])).toEqual([
    [150, '', ''],
    [300, '', ''],
  ])
})

test('a note links to the sessions of its day or the key sessions of its week; a public runner with several cases is named once', () => {
  const weeks = [weekOf([run(6)], [run(8, { sessionRole: 'KEY', purpose: '节奏跑' })])]
  const textsOf = (note: Partial<PlanNote>) =>
    noteSessions({ code: '', text: '', week: null, date: null, editable: false, ...note }, weeks).map(
      ({ text }) => text,
    )
  expect(textsOf({ date: MONDAY })).toEqual(['周一 3/9 · 有氧跑'])
  expect(textsOf({ week: 1 })).toEqual(['周二 3/10 · 节奏跑'])
  // A note with neither day nor week matches no week, as null differs from 1.
  expect(textsOf({})).toEqual([])

  // The trailing space must be trimmed away, or the name would be shown with it.
  const named = { visibilityTier: 'named_public', displayName: '阿岚 ' }
  const cases = [
    { caseId: 'a', ...named, weeks: [3, 1] },
    { caseId: 'b', ...named, weeks: [1, 5] },
    { caseId: 'c', displayName: '某人', weeks: [2] },
  ]
  expect(namedCases(cases)).toEqual([{ name: '阿岚', badge: '', weeks: [1, 3, 5] }])
})
