/*
 * Turns a chat message into drafts for single training days: changed sessions, one additional
 * session, or a list of sessions to remove. Changes and additions are stored with draftPlan and
 * answered with the id of the draft, while a removal only lists the sessions. The checks run the
 * same search as the functions they guard, so nothing is kept between the two calls.
 */
import { weekdayName } from '../../src/training/format.ts'
import { draftPlan } from '../plans/draft.ts'
import { adjustableOf } from '../plans/single.ts'
import { planChanges, sessionWanted } from './plan-changes.ts'
import { sessionsMeant } from './which-session.ts'
import type { Glance } from '../figures/glance.ts'

/** What the coach hands over about single days: sessions that change, one more, some that go */

export const canChangePlan = (glance: Glance) => planChanges(glance) !== null

/**
 * Requires that canChangePlan is true for this glance. The sessions stay empty because the draft
 * carries its content in changes.
 */
export function changePlan(glance: Glance) {
  const { world, userId } = glance
  const changes = planChanges(glance)!
  const generatedPlanId = draftPlan(world, { userId, sessions: [], isWritten: false, changes })
  return { status: 'draft', generatedPlanId, dayCount: changes.days.length }
}

export function draftSingle(glance: Glance) {
  const { world, userId } = glance
  const session = sessionWanted(glance)
  const adjustable = adjustableOf(session)
  const generatedPlanId = draftPlan(world, { userId, sessions: [session], isWritten: false, adjustable })
  return { status: 'draft', generatedPlanId }
}

// ---- Sessions that may go ----

export const hasUnwanted = (glance: Glance) => sessionsMeant(glance).length > 0

export const proposeRemoval = (glance: Glance) => ({
  status: 'draft',
  items: sessionsMeant(glance).map(({ day, session }) => ({
    trainSetId: session.plan.id,
    date: day,
    weekday: weekdayName(day),
    name: session.name,
    amount: session.target,
  })),
})
