/*
 * Checks what one finished block passes on to the next: the notices for the runner and the request
 * itself. All tests start from one fixture of a block and a plan and override single fields, so
 * each expectation hangs on the field that its case changes. The last test leaves out the block's
 * day profiles to see when the form's detailed week takes their place.
 */
import { expect, test } from 'vitest'
import type { BlockCompletion } from '@/lib/api/generated-plans'
import { parsePlanSkeleton } from '@/lib/api/plan-skeleton'
import { USUAL_CRITERIA, type PlanCriteria } from '../request/criteria'
import { nextBlockRequest, nextBlockText, unfinishedText } from './next-block'

/** By weekday; 2 is Tuesday. */
const dayProfiles = { 2: { trainable: true, maxSessions: 1, maxDurationMin: 45 } }
/**
 * The figures belong together: 20 planned less 14 completed days gives the 6 open sessions of the
 * notice, and 0.7 its 70%.
 */
const block: BlockCompletion = {
  blockEnded: true,
  completionRate: 0.7,
  plannedDays: 20,
  completedDays: 14,
  firstWeekNumber: 1,
  weekCount: 8,
  days: [{ date: '2027-01-04' }],
  nextBlockStartDate: '2027-03-01',
  nextFirstWeekNumber: 9,
  nextBlockWeeks: 4,
  nextStageName: '专项',
  arcDesign: { phases: 3 },
  inheritedConstraints: {
    availableWeekdays: [2, 4, 6, 7],
    dayProfiles,
    wantsStrength: false,
    analyzeHistory: true,
  },
}
/**
 * Only two days have sessions, fewer than the four available weekdays, so the expected
 * `weeklyTrainableDays` of 4 comes from the weekdays.
 */
const plan = parsePlanSkeleton({
  raceDate: '2027-03-28',
  raceProject: '全程马拉松',
  weeks: [
    {
      week: 1,
      days: [
        { date: '2027-01-04', sessions: [{}] },
        { date: '2027-01-05', sessions: [{}] },
      ],
    },
  ],
})!

test('the request for the next block has the last block’s wishes and results, and the runner is told beforehand what wasn’t done', () => {
  expect(nextBlockText(block)).toBe('下一阶段：专项（约第 9–12 周）')
  expect(unfinishedText(block)).toBe(
    '第 1–8 周有 6 节课没有训练记录，完成率 70%，下一阶段按原计划的安排往下排。',
  )
  expect(unfinishedText({ ...block, blockEnded: false })).toBe(
    '第 1–8 周还没结束，下一阶段按原计划的安排往下排。',
  )
  // The start is the block's own date, although today is passed as a day earlier. `analyzeHistory`
  // is missing because only `false` is sent on.
  expect(nextBlockRequest(plan, block, '2027-02-28', { reasoningEffort: 'high' })).toEqual({
    startDate: '2027-03-01',
    raceDate: '2027-03-28',
    raceProject: '全程马拉松',
    weeklyTrainableDays: 4,
    availableWeekdays: [2, 4, 6, 7],
    dayProfiles,
    wantsStrength: false,
    reasoningEffort: 'high',
    arcDesign: { phases: 3 },
    firstWeekNumber: 9,
    previousBlockCompletion: 0.7,
    previousBlockPlan: [{ date: '2027-01-04' }],
    assumeCompleted: true,
  })
})

test('if a block was trained as planned, no notice about unfinished sessions is shown', () => {
  const done = { ...block, completionRate: 1 }
  expect(unfinishedText(done)).toBe('')
  expect(nextBlockRequest(plan, done, '2027-02-28', {})).not.toHaveProperty('assumeCompleted')
})

test('if the service doesn’t return the detailed week, it comes from the form, unless that is about another race or goal', () => {
  const tuesday = { ...USUAL_CRITERIA.dailyMatrix[2]!, maxDurationMin: 45 }
  const dailyMatrix = { ...USUAL_CRITERIA.dailyMatrix, 2: tuesday }
  const inheritedConstraints = { availableWeekdays: [2, 4, 6, 7] }
  // `choices` is spread last, so a case can also switch off the detailed week.
  const profilesFor = (of: typeof plan) => (choices: Partial<PlanCriteria>) =>
    nextBlockRequest(of, { ...block, inheritedConstraints }, '2027-02-28', {
      dailyMatrixEnabled: true,
      dailyMatrix,
      ...choices,
    }).dayProfiles?.[2]
  const known = expect.objectContaining({ maxDurationMin: 45 })

  const race = { raceDate: '2027-03-28', raceProject: '全程马拉松' }
  const forRace = [
    // The form only stores a race that the runner has chosen, and proposes another one once that is over.
    {},
    { ...race, raceDate: '2027-01-10' },
    race,
    { ...race, raceDate: '2027-04-11' },
    { ...race, raceProject: '半程马拉松' },
    { noRace: true, goal: 'BASE' },
    { dailyMatrixEnabled: false },
  ].map(profilesFor(plan))
  // The race of 2027-01-10 lies before today, 2027-02-28, so it counts like no choice at all. A
  // later date, another distance, no race or a disabled week each rule the form out.
  expect(forRace).toEqual([known, known, known, undefined, undefined, undefined, undefined])

  // Without a race date the plan is compared by its goal, and the form must have `noRace` set as
  // well.
  const goalPlan = { ...plan, raceDate: undefined, raceProject: undefined, goal: 'BASE' }
  const forGoal = [{ noRace: true, goal: 'BASE' }, { noRace: true, goal: 'FASTER' }, race].map(
    profilesFor(goalPlan),
  )
  expect(forGoal).toEqual([known, undefined, undefined])
})
