import type { PlanProposal } from '../../src/lib/api/generated-plans.ts'
import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import type { DateKey } from '../../src/lib/time.ts'
import { todayOf } from '../people.ts'
import { diaryOf } from '../training/diary.ts'
import { worldPart, type World } from '../world.ts'
import { refreshedDetails, weekOf, writeSession } from './applying-plans.ts'
import { changePlanDays, isRaceRun, planDayOn } from './plan-days.ts'
import { isUnchangedSince, undoReplacement, type CalendarReplacement } from './calendar-days.ts'
import { daysOf, markApplied, plansOf, planWithId, takeSession, type SavedPlan } from './saved-plans.ts'
import type { PlanSession } from '../plan-maker/records.ts'
import { calendarDetailsOf, detailsOf, toPlanSession, withSameNotes } from '../runs/plan-sessions.ts'

/** Sessions of a plan that the runner hasn't confirmed yet */

export interface Proposal extends PlanProposal {
  userId: number
  generatedPlanId: number
  /** Its index among the day's sessions */
  ordinal: number
  details: TrainSetDetails
  planSession: PlanSession | null
}

const waiting = worldPart('plan-proposals', () => ({ all: [] as Proposal[], nextId: 1 }))

/** Has the plan lost this race because the runner has moved or cancelled it? */
function isFormerRace(world: World, { userId, generatedPlanId, date, planSession }: Proposal): boolean {
  if (!planSession || !isRaceRun(planSession)) return false
  return !planDayOn(planWithId(world, userId, generatedPlanId)!.plan, date)?.sessions.some(isRaceRun)
}

export function proposalsOf(world: World, userId: number): Proposal[] {
  const records = waiting(world)
  records.all = records.all.filter((proposal) => !isFormerRace(world, proposal))
  return records.all.filter((proposal) => proposal.userId === userId)
}

const ofPlan = (world: World, { userId, id }: SavedPlan) =>
  proposalsOf(world, userId).filter(({ generatedPlanId }) => generatedPlanId === id)

const daysIn = (proposals: readonly Proposal[]) => new Set(proposals.map(({ date }) => date)).size

export function withdrawProposals(world: World, proposals: readonly Proposal[]): number {
  const records = waiting(world)
  records.all = records.all.filter((proposal) => !proposals.includes(proposal))
  return daysIn(proposals)
}

export const withdrawPlanProposals = (world: World, saved: SavedPlan) =>
  withdrawProposals(world, ofPlan(world, saved))

/**
 * Proposes the plan's sessions from today on, for each day that has none of them in the calendar yet. Returns the
 * number of days.
 */
export function proposePlanSessions(world: World, saved: SavedPlan): number {
  withdrawPlanProposals(world, saved)
  const records = waiting(world)
  const { userId, id: generatedPlanId } = saved
  const today = todayOf(world, userId)
  const written = diaryOf(world, userId).trainSets.filter(({ id }) => saved.trainSetIds.has(id))
  const isOpen = (day: DateKey) => day >= today && !written.some(({ date }) => date === day)
  for (const { date, sessions } of daysOf(saved).filter((day) => isOpen(day.date)))
    for (const [ordinal, session] of sessions.entries())
      records.all.push({
        id: records.nextId++,
        userId,
        generatedPlanId,
        date,
        ordinal,
        details: calendarDetailsOf(session) ?? detailsOf(saved, weekOf(saved, date), session),
        planSession: session,
      })
  return daysIn(ofPlan(world, saved))
}

export interface Confirmation extends CalendarReplacement {
  /** The proposals that were confirmed */
  proposals: readonly Proposal[]
  /** For each session in `created`, the plan to which it belonged before, as the runner's own race may */
  owners: readonly (SavedPlan | undefined)[]
}
const idsOf = ({ created }: CalendarReplacement) => created.map(({ id }) => id)

/** The returned `trainSetIds` tell later which confirmation to undo. */
export function confirmProposals(world: World, saved: SavedPlan, proposals: readonly Proposal[]) {
  const written = proposals.map(({ date, details }) => writeSession(world, saved, date, details))
  const created = written.map((one) => one.written)
  const replaced = written.flatMap(({ race }) => race ?? [])
  const owners = written.map(({ owner }) => owner)
  withdrawProposals(world, proposals)
  if (proposals.length)
    saved.confirmations = [...saved.confirmations, { created, replaced, proposals, owners }]
  // The plan counts as applied once a confirmation leaves no proposal for today or later.
  const today = todayOf(world, saved.userId)
  if (proposals.length && !ofPlan(world, saved).some(({ date }) => date >= today)) markApplied(world, saved)
  return { confirmed: proposals.length, trainSetIds: created.map(({ id }) => id) }
}

/** The confirmation that added these sessions; without ids, all confirmations of the plan */
const confirmationsOf = ({ confirmations }: SavedPlan, trainSetIds?: readonly number[]) =>
  trainSetIds ? confirmations.filter((one) => String(idsOf(one)) === String(trainSetIds)) : confirmations

export function canUndoConfirmations(
  world: World,
  saved: SavedPlan,
  trainSetIds?: readonly number[],
): boolean {
  const meant = confirmationsOf(saved, trainSetIds)
  const plans = plansOf(world, saved.userId)
  return (
    meant.length > 0 &&
    meant.every(
      (one) =>
        isUnchangedSince(world, saved.userId, one) &&
        one.owners.every((owner) => !owner || plans.includes(owner)),
    )
  )
}

/**
 * Undoes confirmations: the same sessions are proposed again. Rejected proposals stay rejected, and other sessions that
 * were added since stay in the calendar.
 */
export function undoConfirmations(world: World, saved: SavedPlan, trainSetIds?: readonly number[]) {
  const meant = confirmationsOf(saved, trainSetIds)
  saved.confirmations = saved.confirmations.filter((one) => !meant.includes(one))
  Object.assign(saved, { status: 'DRAFT', layer: 0 })
  for (const one of meant) {
    for (const [at, session] of one.created.entries()) {
      saved.trainSetIds.delete(session.id)
      const owner = one.owners[at]
      if (owner) takeSession(world, owner, session)
    }
    undoReplacement(world, saved.userId, one)
    waiting(world).all.push(...one.proposals)
  }
}

export function confirmDays(world: World, saved: SavedPlan, from = '', to = '9999-12-31') {
  const today = todayOf(world, saved.userId)
  const meant = ofPlan(world, saved).filter(({ date }) => date >= today && date >= from && date <= to)
  return confirmProposals(world, saved, meant)
}

/** Stores the runner's changes in the proposal and in the plan. */
export function changeProposal(
  world: World,
  saved: SavedPlan,
  proposal: Proposal,
  sent: TrainSetDetails,
): Proposal {
  const { date, ordinal } = proposal
  const details = withSameNotes(sent, proposal.details)
  const planSession = toPlanSession(details)
  const sessions = planDayOn(saved.plan, date)!.sessions.map((one, at) =>
    at === ordinal ? planSession : one,
  )
  changePlanDays(saved, new Map([[date, sessions]]), { source: 'CALENDAR', at: world.now().toISOString() })
  return Object.assign(proposal, { details, planSession })
}

/** Updates a proposal after its session has changed in the plan. Returns how many proposals were updated. */
export function refreshProposal(
  world: World,
  saved: SavedPlan,
  date: DateKey,
  index: number,
  session: PlanSession,
): number {
  const own = ofPlan(world, saved).find((one) => one.date === date && one.ordinal === index)
  if (!own?.planSession) return 0
  const details = refreshedDetails(saved, date, own.details, own.planSession, session)
  Object.assign(own, { details, planSession: session })
  return 1
}
