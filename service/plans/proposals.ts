import type { PlanProposal } from '../../src/lib/api/generated-plans.ts'
import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import { todayOf } from '../people.ts'
import { diaryOf } from '../training/diary.ts'
import { worldPart, type World } from '../world.ts'
import { writeSession } from './applying-plans.ts'
import { changePlanDays, planDayOn } from './plan-days.ts'
import {
  isUnchangedSince,
  undoReplacement,
  updatePlansFromCalendar,
  type CalendarReplacement,
} from './calendar-days.ts'
import { daysOf, markApplied, plansOf, takeSession, type PlanPlace, type SavedPlan } from './saved-plans.ts'
import type { PlanSession } from '../plan-maker/records.ts'
import { toPlanSession, withSameNotes } from '../runs/plan-sessions.ts'
import { calendarDetails, keyOf, writeWords } from './versions.ts'

/** Sessions of a plan that the runner hasn't confirmed yet */

export interface Proposal extends PlanProposal {
  ordinal: number
  planSession: PlanSession
}

const nextId = worldPart('plan-proposals', () => ({ id: 1 }))

/** The plan's sessions that wait, as they are in the plan now; without those that are in the calendar by now */
function proposalsOfPlan(world: World, saved: SavedPlan): Proposal[] {
  const { id: generatedPlanId, userId, proposals, trainSetIds } = saved
  if (!proposals.size) return []
  const there = new Set(diaryOf(world, userId).trainSets.map(({ id }) => trainSetIds.get(id)))
  return daysOf(saved).flatMap(({ date, sessions }) =>
    sessions.flatMap((planSession, ordinal) => {
      const key = keyOf(saved, planSession)
      const id = proposals.get(key)
      if (!id || there.has(key)) return []
      return { id, generatedPlanId, date, ordinal, details: calendarDetails(saved, planSession), planSession }
    }),
  )
}

export const proposalsOf = (world: World, userId: number): Proposal[] =>
  plansOf(world, userId).flatMap((saved) => proposalsOfPlan(world, saved))

const daysIn = (proposals: readonly Proposal[]) => new Set(proposals.map(({ date }) => date)).size

export const withdrawProposal = (saved: SavedPlan, { planSession }: Proposal) =>
  saved.proposals.delete(keyOf(saved, planSession))

/** Returns the number of days. */
export function withdrawPlanProposals(world: World, saved: SavedPlan): number {
  const days = daysIn(proposalsOfPlan(world, saved))
  saved.proposals.clear()
  return days
}

/** Proposes the plan's sessions from today on that aren't in the calendar yet. Returns the number of days. */
export function proposePlanSessions(world: World, saved: SavedPlan): number {
  const today = todayOf(world, saved.userId)
  const coming = daysOf(saved).flatMap(({ date, sessions }) => (date < today ? [] : sessions))
  saved.proposals = new Map(coming.map((session) => [keyOf(saved, session), nextId(world).id++]))
  const proposals = proposalsOfPlan(world, saved)
  // Those that are in the calendar already don't wait again once they are deleted there.
  saved.proposals = new Map(proposals.map(({ planSession, id }) => [keyOf(saved, planSession), id]))
  return daysIn(proposals)
}

export interface Confirmation extends CalendarReplacement {
  /** The entries of `SavedPlan.proposals` that were confirmed */
  proposals: readonly (readonly [key: string, id: number])[]
  /** For each session in `created`, its place in the plan to which it belonged before, as the runner's own race may */
  placesBefore: readonly (PlanPlace | undefined)[]
}
const idsOf = ({ created }: CalendarReplacement) => created.map(({ id }) => id)

/** The returned `trainSetIds` tell later which confirmation to undo. */
export function confirmProposals(world: World, saved: SavedPlan, proposals: readonly Proposal[]) {
  const written = proposals.map(({ date, planSession }) => writeSession(world, saved, date, planSession))
  const created = written.map((one) => one.written)
  const confirmation: Confirmation = {
    created,
    replaced: written.flatMap(({ race }) => race ?? []),
    proposals: proposals.map(({ planSession, id }) => [keyOf(saved, planSession), id]),
    placesBefore: written.map(({ placeBefore }) => placeBefore),
  }
  for (const proposal of proposals) withdrawProposal(saved, proposal)
  if (proposals.length) saved.confirmations = [...saved.confirmations, confirmation]
  // The plan counts as applied once a confirmation leaves no proposal for today or later.
  const today = todayOf(world, saved.userId)
  if (proposals.length && !proposalsOfPlan(world, saved).some(({ date }) => date >= today)) {
    markApplied(world, saved)
    // From now on, a session that the runner has deleted is gone from the plan, too.
    updatePlansFromCalendar(world, saved.userId)
  }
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
        one.placesBefore.every((place) => !place || plans.includes(place.saved)),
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
    for (const [at, { id }] of one.created.entries()) {
      saved.trainSetIds.delete(id)
      const place = one.placesBefore[at]
      if (place) takeSession(world, id, place)
    }
    undoReplacement(world, saved.userId, one)
    for (const [key, id] of one.proposals) saved.proposals.set(key, id)
  }
}

export function confirmDays(world: World, saved: SavedPlan, from = '', to = '9999-12-31') {
  const today = todayOf(world, saved.userId)
  const meant = proposalsOfPlan(world, saved).filter(
    ({ date }) => date >= today && date >= from && date <= to,
  )
  return confirmProposals(world, saved, meant)
}

/** Stores the runner's changes in the proposal and in the plan. */
export function changeProposal(
  world: World,
  saved: SavedPlan,
  { date, details: stored, planSession: before }: Proposal,
  sent: TrainSetDetails,
): Proposal | undefined {
  const details = withSameNotes(sent, stored)
  const after = toPlanSession(details)
  const key = keyOf(saved, before)
  writeWords(saved, key, stored, details)
  saved.versions.set(after, { key, details })
  const sessions = planDayOn(saved.plan, date)!.sessions.map((one) =>
    keyOf(saved, one) === key ? after : one,
  )
  changePlanDays(saved, new Map([[date, sessions]]), { source: 'CALENDAR', at: world.now().toISOString() })
  return proposalsOfPlan(world, saved).find(({ planSession }) => planSession === after)
}
