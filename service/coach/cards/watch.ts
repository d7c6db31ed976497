/*
 * Finds the planned runs that a question is about and drafts each for the watch under a token of
 * its own. The checks look at the watch binding and at the runs due, and they create no drafts.
 * The proposals do create them, through draftsFor, and return one item or a batch.
 */
import { randomUUID } from 'node:crypto'
import { quantityText } from '../../../src/training/quantities.ts'
import { repsText } from '../../../src/training/session/reps.ts'
import type { PlannedSession } from '../../../src/training/days/sessions.ts'
import { datesFrom } from '../../../src/training/load/training-weeks.ts'
import { bindingsOf } from '../../devices/bindings.ts'
import { draftWorkout } from '../../devices/coros-workouts.ts'
import { plannedAhead } from '../../figures/plan.ts'
import { requestedDays } from '../changes/which-sessions.ts'
import type { Glance } from '../../figures/glance.ts'

/** Drafts planned runs for the watch. The runner confirms before they are sent. */

/** The planned runs, without races, on the days that the question names, else in the seven days from today */
function dueFor(glance: Glance) {
  // Days named in the question replace the default range completely, even if no run is planned on
  // them.
  const meant = requestedDays(glance)
  const days = meant.length ? meant : datesFrom(glance.today)
  return plannedAhead(glance).filter(
    ({ day, session }) => session.isRun && !session.isRace && days.includes(day),
  )
}

export function canSendWorkouts(glance: Glance) {
  // A binding that has to be authorized again counts as not connected, since `connected` alone may
  // still be true then.
  const { connected, needsReauth } = bindingsOf(glance.world, glance.userId).coros
  return connected && !needsReauth && dueFor(glance).length > 0
}

function summaryOf({ facts }: PlannedSession): string[] {
  const { warmup, cooldown, reps, recovery, stretch, whole, pace } = facts
  // Repetitions describe the main part best, then a stretch, then the whole run. Empty parts are
  // filtered out below, so a session without a warm-up has no line for it.
  const main = reps ? repsText(reps) : quantityText(stretch ?? whole ?? { value: '', unit: '' })
  return [
    warmup && `热身 ${quantityText(warmup)}`,
    [main, pace && quantityText(pace)].filter(Boolean).join('，'),
    recovery && `组间 ${quantityText(recovery)}`,
    cooldown && `放松 ${quantityText(cooldown)}`,
  ].filter((line) => typeof line === 'string' && line !== '') as string[]
}

export const canSendOneWorkout = (glance: Glance) => canSendWorkouts(glance) && dueFor(glance).length === 1

/**
 * Each call makes new tokens and new drafts, so call it once per answer and use dueFor just to
 * count.
 */
function draftsFor(glance: Glance) {
  const { world, userId } = glance
  return dueFor(glance).map(({ day: date, session }) => {
    const draftToken = randomUUID()
    draftWorkout(world, { draftToken, userId, trainSetId: session.plan.id })
    return { status: 'draft', draftToken, date, name: session.name, summary: summaryOf(session) }
  })
}

/**
 * Takes the first draft and asserts that it exists. canSendOneWorkout ensures that there is
 * exactly one, otherwise further drafts would be made and not shown.
 */
export const proposeWorkout = (glance: Glance) => draftsFor(glance)[0]!
export const proposeWorkouts = (glance: Glance) => ({ status: 'draft-batch', items: draftsFor(glance) })
