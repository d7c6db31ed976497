import type { GeneratedPlanRecord, PlanVersion } from '../../src/lib/api/generated-plans.ts'
import { parsePlanSkeleton, type PlanDay, type PlanWeek } from '../../src/lib/api/plan-skeleton.ts'
import type { AthleteProfile } from '../../src/lib/api/profile.ts'
import type { ScheduleData, TrainResultItem, TrainSet } from '../../src/lib/api/records.ts'
import { shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { startOwnService } from './own-service.ts'
import { clientFor } from './people.ts'
import { sampleId, todayOf } from '../../service/people.ts'

/** The runner follows one plan, and has another version of it. */
export async function followPlan() {
  const service = await startOwnService()
  const call = clientFor(service, 'runner')
  const today = todayOf(service.world, sampleId.runner)
  const versions = async () => (await call<PlanVersion[]>('GET', '/ai/plan-skeletons')).data
  const [followed, other] = (await versions()).map(({ id }) => id)
  const weeksOf = async (id = followed!): Promise<PlanWeek[]> => {
    const { data } = await call<GeneratedPlanRecord>('GET', `/ai/generated-plans/${id}`)
    return parsePlanSkeleton(data.planResultJson)!.weeks
  }
  const daysOf = async (id?: number): Promise<PlanDay[]> => (await weeksOf(id)).flatMap(({ days }) => days)
  const dayOf = async (date: DateKey) => (await daysOf()).find((day) => day.date === date)!
  const calendar = async (from = today, to = shiftDateKey(today, 200)) =>
    (await call<ScheduleData>('GET', `/schedule/query?dateFrom=${from}&dateTo=${to}`)).data.soloTrainSets
  /** The threshold becomes 5:00 a kilometre. */
  const slowDown = async () => {
    const { data: profile } = await call<AthleteProfile>('GET', '/ai/athlete-profile')
    const lactateThreshold = { ...(profile.lactateThreshold as object), pace: '5:00' }
    await call('PUT', '/ai/athlete-profile', { ...profile, lactateThreshold })
  }
  const hard = (await calendar(shiftDateKey(today, 1))).find(
    ({ details }) => details?.name?.includes(' × ') && details.planKeySession,
  )!
  return {
    world: service.world,
    call,
    today,
    followed: followed!,
    other: other!,
    versions,
    weeksOf,
    daysOf,
    dayOf,
    calendar,
    hard,
    slowDown,
  }
}

/** The runner has run today, and links the run to this session. */
export async function finishSession(call: ReturnType<typeof clientFor>, today: DateKey, { id }: TrainSet) {
  const run = { date: `${today}T07:00`, activityType: 'RUN', distanceKm: 8, durationSeconds: 2400 }
  const { data: entry } = await call<TrainResultItem>('POST', '/statistic/train/manual', run)
  await call('PUT', '/schedule/', { soloTrainSetId: id, trainResultsIds: [entry.trainResult.id] })
}

export const datesOf = (days: readonly { date: DateKey }[]) =>
  [...new Set(days.map(({ date }) => date))].sort()
export const trained = ({ isRestDay }: PlanDay) => !isRestDay

export const runOver = (value: number) => ({
  kind: 'SINGLE',
  targetType: 'DISTANCE',
  targetValue: { targetType: 'DISTANCE', unit: 'KM', value },
})
