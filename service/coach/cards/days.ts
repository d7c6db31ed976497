/*
 * Turns what a question asks of the runner's calendar into drafts: changed days, one new session
 * or a list of sessions to remove. Each `can…` check runs the same search as its proposal, which
 * relies on that search having found something. Changes and new sessions are stored as plan drafts
 * and returned by id, whereas a removal is only listed on the card.
 */
import { weekdayName } from '../../../src/training/format.ts'
import type { Glance } from '../../figures/glance.ts'
import { draftPlan } from '../../plans/draft.ts'
import { adjustableOf } from '../../plans/adjustable.ts'
import { planChanges } from '../changes/plan-changes.ts'
import { wantedSessionDraft } from '../changes/wanted-session.ts'
import { requestedSessions } from '../changes/which-sessions.ts'

/** Drafts that change, add or remove planned sessions */

export const canProposePlanChanges = (glance: Glance) => planChanges(glance) !== null

/**
 * The draft has no sessions of its own; the affected days are all in `changes`.
 */
export function proposePlanChanges(glance: Glance) {
  const { world, userId } = glance
  const days = planChanges(glance)!
  const changes = { reason: '', days }
  const generatedPlanId = draftPlan(world, { userId, sessions: [], isWritten: false, changes })
  return { status: 'draft', generatedPlanId, dayCount: days.length }
}

export const canDraftSession = (glance: Glance) => wantedSessionDraft(glance) !== null

export function draftSession(glance: Glance) {
  const { world, userId } = glance
  const session = wantedSessionDraft(glance)!
  const adjustable = adjustableOf(session)
  const generatedPlanId = draftPlan(world, { userId, sessions: [session], isWritten: false, adjustable })
  return { status: 'draft', generatedPlanId }
}

export const canProposeRemoval = (glance: Glance) => requestedSessions(glance).length > 0

/**
 * `trainSetId` is the id of the planned entry, which the card needs besides the readable day, name
 * and amount.
 */
export const proposeRemoval = (glance: Glance) => ({
  status: 'draft',
  items: requestedSessions(glance).map(({ day, session }) => ({
    trainSetId: session.plan.id,
    date: day,
    weekday: weekdayName(day),
    name: session.name,
    amount: session.target,
  })),
})
