import type { GeneratedPlanRecord, PlanVersion } from '../../src/lib/api/generated-plans.ts'
import type { TrainSet, TrainSetDetails } from '../../src/lib/api/records.ts'
import { mondayOf, toDateKey, type DateKey } from '../../src/lib/time.ts'
import { people, todayOf, type SampleName } from '../people.ts'
import { SAMPLE_RUNNERS } from '../runs/runners.ts'
import { diaryOf } from '../training/diary.ts'
import { worldPart, type World } from '../world.ts'
import { changePlanDays } from './plan-days.ts'
import type { Confirmation } from './proposals.ts'
import type { SessionVersion } from './versions.ts'
import type { MadePlan } from '../plan-maker/plan.ts'
import type { PlanRequest, PlanSession } from '../plan-maker/records.ts'
import { earlierPlans } from '../runs/earlier-plans.ts'
import { toPlanSession } from '../runs/plan-sessions.ts'

/** The plans that runners have requested. Another request for the same weeks adds a new version beside the first. */

export interface SavedPlan extends MadePlan {
  id: number
  userId: number
  createdAt: string
  status: 'DRAFT' | 'APPLIED' | 'REJECTED'
  request: PlanRequest
  /** The plan as it was made, but with current paces; `plan` also has all later changes. */
  first: MadePlan['plan']
  versions: Map<PlanSession, SessionVersion>
  /**
   * The ids of its sessions that were put into the calendar, each with its key. A session belongs to one plan at most;
   * `takeSession` sees to that.
   */
  trainSetIds: Map<number, string>
  /** The keys of the sessions that wait for the runner's confirmation, each with the proposal's id */
  proposals: Map<string, number>
  /** The runner's own race to which the plan leads, even if it has moved since */
  raceGoalId?: TrainSetDetails['raceGoalId']
  /** Plans can be applied over each other. The last one has the highest number, a plan that was never applied has 0. */
  layer: number
  /** The first day on which the runner follows the plan, since it was last applied or came back */
  followedSince?: DateKey
  /** The sessions that the plan took out of the calendar when it was applied. They return if it is deleted. */
  replaced: TrainSet[]
  /** Each holds the proposals that were confirmed together, so that it can be undone. */
  confirmations: readonly Confirmation[]
  isRated: boolean
}

const FIRST_ID = 7001
const nextId = worldPart('plan-ids', () => ({ id: FIRST_ID }))
/** The coach's drafts take their ids from here, too. */
export const newPlanId = (world: World) => nextId(world).id++

const toSavedPlan = (
  world: World,
  userId: number,
  request: PlanRequest,
  made: MadePlan,
  createdAt = world.now().toISOString(),
): SavedPlan => ({
  ...made,
  id: newPlanId(world),
  userId,
  createdAt,
  status: 'DRAFT',
  request,
  first: made.plan,
  versions: new Map(
    daysOf(made).flatMap(({ date, sessions }) =>
      sessions.map((session, place) => [session, { key: `${date} ${place}` }] as const),
    ),
  ),
  trainSetIds: new Map(),
  proposals: new Map(),
  layer: 0,
  replaced: [],
  confirmations: [],
  isRated: false,
})

export const daysOf = ({ plan }: Pick<SavedPlan, 'plan'>) => plan.weeks.flatMap(({ days }) => days)

/** The plans that a sample runner has from the beginning. The last one is updated from the calendar. */
function samplePlansOf(world: World, userId: number): SavedPlan[] {
  const runner = SAMPLE_RUNNERS[people(world).get(userId)?.name as SampleName]
  const { planned, begunAt, zone } = diaryOf(world, userId)
  const today = toDateKey(begunAt, zone)
  const monday = mondayOf(today)
  const samples = runner ? earlierPlans(runner, monday) : []
  return samples.map(({ request, made, createdOn, wasApplied }, index) => {
    const saved = toSavedPlan(world, userId, request, made, `${createdOn}T12:20:00.000Z`)
    const race = planned.find(({ date, details }) => date === made.plan.raceDate && details?.raceGoalId)
    saved.raceGoalId = race?.details!.raceGoalId
    if (wasApplied) Object.assign(saved, { status: 'APPLIED', layer: 1 })
    // Only the last plan is linked to sessions in the calendar.
    if (index < samples.length - 1) return saved
    const dates = daysOf(saved).map(({ date }) => date)
    const own = planned.filter(({ date }) => dates.includes(date))
    for (const { id, date, details } of own) {
      const session = toPlanSession(details!)
      const { key } = saved.versions.get(session) ?? { key: `${date} ${id}` }
      saved.versions.set(session, { key })
      saved.trainSetIds.set(id, key)
    }
    // Records where the calendar differs from the plan, for instance by a race or a moved session.
    for (const day of dates) {
      const sessions = own.flatMap(({ date, details }) => (date === day ? toPlanSession(details!) : []))
      const at = `${day < today ? day : monday}T00:00:00.000Z`
      changePlanDays(saved, new Map([[day, sessions]]), { source: 'CALENDAR', at })
    }
    return saved
  })
}

const libraries = worldPart('plan-library', () => new Map<number, SavedPlan[]>())

/** The oldest first */
export function plansOf(world: World, userId: number): SavedPlan[] {
  let own = libraries(world).get(userId)
  if (!own) libraries(world).set(userId, (own = samplePlansOf(world, userId)))
  return own
}

export const planWithId = (world: World, userId: number, id: number): SavedPlan | undefined =>
  plansOf(world, userId).find((plan) => plan.id === id)

export function savePlan(world: World, userId: number, request: PlanRequest, made: MadePlan): SavedPlan {
  const saved = toSavedPlan(world, userId, request, made)
  const plans = plansOf(world, userId)
  // The next weeks of a long plan lead to the same race, even if that has moved.
  saved.raceGoalId = plans.find((one) => arcKeyOf(one) === arcKeyOf(saved))?.raceGoalId
  plans.push(saved)
  return saved
}

export function markApplied(world: World, saved: SavedPlan) {
  saved.status = 'APPLIED'
  saved.layer = 1 + Math.max(...plansOf(world, saved.userId).map(({ layer }) => layer))
  saved.followedSince = todayOf(world, saved.userId)
}

/** The plan to which a session in the calendar belongs, and its key there */
export interface PlanPlace {
  saved: SavedPlan
  key: string
}

export function placeInPlan(world: World, userId: number, trainSetId: number): PlanPlace | undefined {
  const saved = plansOf(world, userId).find(({ trainSetIds }) => trainSetIds.has(trainSetId))
  return saved && { saved, key: saved.trainSetIds.get(trainSetId)! }
}

/** Gives a session in the calendar this place. Returns the one that it had before. */
export function takeSession(world: World, trainSetId: number, { saved, key }: PlanPlace) {
  const before = placeInPlan(world, saved.userId, trainSetId)
  before?.saved.trainSetIds.delete(trainSetId)
  saved.trainSetIds.set(trainSetId, key)
  return before
}

/** The applied plan to which a day belongs; if there are several, the newest */
export const planOn = (world: World, userId: number, day: DateKey): SavedPlan | undefined =>
  [...plansOf(world, userId)]
    .reverse()
    .find((saved) => saved.status === 'APPLIED' && daysOf(saved).some(({ date }) => date === day))

// ---- As the client reads them ----

/** The same for all blocks and versions of one long plan */
const arcKeyOf = ({ arc, plan }: SavedPlan) =>
  [plan.raceProject ?? plan.goal, plan.raceDate ?? arc.weeks, arc.startDate].join(' ')

const segmentOf = (plan: SavedPlan) => `${arcKeyOf(plan)} ${plan.firstWeekNumber}`

/** The newest first */
export function versionsOf(plans: readonly SavedPlan[]): PlanVersion[] {
  const newestFirst = [...plans].reverse()
  return newestFirst.map((saved) => {
    const { id, arc, plan, firstWeekNumber, lastWeekNumber, createdAt, status, isRated } = saved
    const { raceDate = null, raceProject = null, goal, weeks } = plan
    return {
      id,
      arcKey: arcKeyOf(saved),
      firstWeekNumber,
      lastWeekNumber,
      weekCount: weeks.length,
      arcWeeks: arc.weeks,
      startDate: weeks[0]!.days[0]!.date,
      raceDate,
      raceProject,
      goal,
      createdAt,
      applied: status === 'APPLIED',
      latest: saved === newestFirst[0],
      latestInSegment: saved === newestFirst.find((other) => segmentOf(other) === segmentOf(saved)),
      satisfactionSubmitted: isRated,
    }
  })
}

export const recordOfPlan = (
  { id, status, plan, isRated }: SavedPlan,
  canUndo: boolean,
): GeneratedPlanRecord => ({
  id,
  status,
  scopeType: 'PERSONAL',
  canUndo,
  planResultJson: plan,
  satisfactionSubmitted: isRated,
})
