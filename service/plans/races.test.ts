/*
 * Checks through the API that a marathon in the profile, the plan that leads to it and the
 * calendar stay in step when the race moves, is cancelled or is entered again. The helper starts a
 * service of its own for each test, applies a first block of the plan and returns functions that
 * share this state: the client, today's date, the race date and the id of the first plan. Tests
 * make the next block from the first, put it into the calendar and then compare the marathon days
 * there with the sessions on the original race day.
 */
import { expect, test } from 'vitest'
import type {
  BlockCompletion,
  GeneratedPlanRecord,
  PlanRequest,
  PlanVersion,
} from '../../src/lib/api/generated-plans.ts'
import { parsePlanSkeleton } from '../../src/lib/api/plan-skeleton.ts'
import type { AthleteProfile } from '../../src/lib/api/profile.ts'
import type { ScheduleData } from '../../src/lib/api/records.ts'
import { shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { asRecordList } from '../../src/training/races/race-goals.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { clientFor } from '../../tests/support/people.ts'
import { sampleId, todayOf } from '../people.ts'

/** The veteran follows the first weeks of a plan for a marathon, which is usually in the profile, too. */
async function begin(isEntered = true) {
  const service = await startOwnService()
  const call = clientFor(service, 'veteran')
  const today = todayOf(service.world, sampleId.veteran)
  // The race is 11 weeks ahead, and the tests make a second block to reach it.
  const raceDate = shiftDateKey(today, 77)
  const race = { planRace: true, targetRaceName: '钱江马拉松', distanceKm: 42.195 }
  // With the same id the PUT moves the race; with another id it enters a different one.
  const enter = (targetRaceDate: DateKey, id = 'mine') =>
    call('PUT', `/ai/athlete-profile/races/${id}`, { ...race, targetRaceDate })
  async function cancel() {
    const { data: profile } = await call<AthleteProfile>('GET', '/ai/athlete-profile')
    await call('PUT', '/ai/athlete-profile', { ...profile, raceGoals: [] })
  }

  const versions = async () => (await call<PlanVersion[]>('GET', '/ai/plan-skeletons')).data
  // These dates stay fixed, so later blocks are requested for the original race day even if the
  // race has moved in the profile.
  const aim = { startDate: today, raceDate, raceProject: '全程马拉松', weeklyTrainableDays: 5 }
  async function make(request: Partial<PlanRequest> = {}) {
    // The length is read before the job starts; the poll then waits for one more version, as the
    // plan may be ready only after the POST has answered.
    const { length } = await versions()
    await call('POST', '/ai/plan-skeletons/jobs', { ...aim, ...request })
    await expect.poll(async () => (await versions()).length).toBe(length + 1)
    // The newest version comes first in the list.
    return (await versions())[0]!.id
  }
  const answer = (id: number, what: string) => call('POST', `/ai/generated-plans/${id}/${what}`, {})
  await call('POST', '/sample/plans', { pace: 0 })
  if (isEntered) await enter(raceDate)
  const first = await make()
  await answer(first, 'apply')

  async function makeNext() {
    const { data: block } = await call<BlockCompletion>(
      'GET',
      `/ai/plan-skeletons/block-completion?planId=${first}`,
    )
    return make({
      startDate: block.nextBlockStartDate!,
      firstWeekNumber: block.nextFirstWeekNumber,
      arcDesign: block.arcDesign,
      previousBlockPlan: block.days,
    })
  }
  /** The days on which the calendar has a marathon */
  async function marathons() {
    // 200 days cover both race days used here, day 77 and day 91. A second marathon on the same
    // day would show up as a repeated date.
    const range = `dateFrom=${today}&dateTo=${shiftDateKey(today, 200)}`
    const { data } = await call<ScheduleData>('GET', `/schedule/query?${range}`)
    return data.soloTrainSets.flatMap(({ date, details }) => (details?.purpose === '比赛' ? date : []))
  }
  /** What the plan has on the day for which it was made */
  async function raceDayOf(id: number) {
    const { data } = await call<GeneratedPlanRecord>('GET', `/ai/generated-plans/${id}`)
    // Looks at the original race day even after a move. Only a block that reaches that day works
    // here, so callers pass the next block, not the first.
    const days = parsePlanSkeleton(data.planResultJson)!.weeks.flatMap((week) => week.days)
    return days.find(({ date }) => date === raceDate)!.sessions!.length
  }
  return { enter, cancel, makeNext, answer, marathons, raceDayOf, raceDate }
}

test.each([
  ['before the last weeks of its plan are made', 'apply'],
  ['after the last weeks of its plan were made', 'apply'],
  ['while the last weeks of its plan wait to be confirmed', 'confirm'],
])(
  'if a marathon is postponed %s, the calendar has it once, also if it is moved back, and not after it was cancelled, until it is entered again',
  async (when, putIn) => {
    const { enter, cancel, makeNext, answer, marathons, raceDayOf, raceDate } = await begin()
    const later = shiftDateKey(raceDate, 14)
    // Here the block is made while the race is already on the later day, although the request
    // still names the old one.
    if (when.startsWith('before')) await enter(later)
    const next = await makeNext()
    if (putIn === 'confirm') await answer(next, 'propose')
    await enter(later)
    // The block isn't in the calendar yet, so its own race session has to go and come back with
    // the profile's race.
    expect(await raceDayOf(next)).toBe(0)
    await enter(raceDate)
    expect(await raceDayOf(next)).toBe(1)
    await enter(later)

    // The race is on the later day now: putting the block into the calendar must not add a
    // marathon on the old day.
    await answer(next, putIn)
    expect([await marathons(), await raceDayOf(next)]).toEqual([[later], 0])
    await enter(raceDate)
    expect([await marathons(), await raceDayOf(next)]).toEqual([[raceDate], 1])

    await cancel()
    expect([await marathons(), await raceDayOf(next)]).toEqual([[], 0])
    // A new id makes this another race, which the plan has to adopt in place of the cancelled one.
    await enter(raceDate, 'again')
    expect([await marathons(), await raceDayOf(next)]).toEqual([[raceDate], 1])
  },
)

test('if a runner enters a marathon that its plan has already put into the calendar, it is there once, and can be postponed', async () => {
  const { enter, makeNext, answer, marathons, raceDate } = await begin(false)
  // The profile has no such race yet, so the marathon in the calendar comes from the plan alone.
  await answer(await makeNext(), 'apply')
  const later = shiftDateKey(raceDate, 14)
  for (const day of [raceDate, later]) {
    await enter(day)
    expect(await marathons()).toEqual([day])
  }
})

test('a plan whose race is over stays as it was if that race is deleted from the profile', async () => {
  const service = await startOwnService()
  const call = clientFor(service, 'runner')
  const today = todayOf(service.world, sampleId.runner)
  // The last entry is the oldest version, as new ones are put first.
  const { id } = (await call<PlanVersion[]>('GET', '/ai/plan-skeletons')).data.at(-1)!
  const plan = async () => (await call<GeneratedPlanRecord>('GET', `/ai/generated-plans/${id}`)).data
  const before = await plan()
  const { data: profile } = await call<AthleteProfile>('GET', '/ai/athlete-profile')
  // Date keys compare correctly as strings. Today's race stays; only earlier ones are dropped.
  const ahead = asRecordList(profile.raceGoals).filter((race) => String(race.targetRaceDate) >= today)
  await call('PUT', '/ai/athlete-profile', { ...profile, raceGoals: ahead })
  expect(await plan()).toEqual(before)
})
