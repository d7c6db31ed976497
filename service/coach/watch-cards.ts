/*
 * Gathers the planned runs of the coming week, or of the days that the question names, and turns
 * each into a draft workout and a card that sums it up. canSend and canSendOne say whether there
 * is anything to offer; the two propose functions then do the drafting. Both sides choose through
 * dueFor, so what was offered is what gets drafted, as long as the glance is the same.
 */
import { randomUUID } from 'node:crypto'
import { shiftDateKey } from '../../src/lib/time.ts'
import { quantityText } from '../../src/training/quantities.ts'
import { repsText } from '../../src/training/session/facts.ts'
import type { PlannedSession } from '../../src/training/days/sessions.ts'
import { bindingsOf } from '../devices/bindings.ts'
import { draftWorkout } from '../devices/coros-workouts.ts'
import { ahead } from './figures/plan.ts'
import type { Glance } from './glance.ts'
import { daysNamed } from './question.ts'

/** Sessions that the coach has made ready for the watch */

const DAYS = 7

/** Those of the days that the question names, else those of a week */
function dueFor(glance: Glance) {
  const { question, today } = glance
  const due = ahead(glance).filter(
    ({ day, session }) => session.isRun && !session.isRace && day < shiftDateKey(today, DAYS),
  )
  const named = daysNamed(question, today, 'future')
  // Named days without a run give an empty list, not the whole week, so canSend turns false.
  return named.length ? due.filter(({ day }) => named.includes(day)) : due
}

export function canSend(glance: Glance) {
  const { connected, needsReauth } = bindingsOf(glance.world, glance.userId).coros
  return connected && !needsReauth && dueFor(glance).length > 0
}

function summaryOf({ facts }: PlannedSession): string[] {
  const { warmup, cooldown, reps, stretch, whole, pace } = facts
  // Repeats come before a stretch, and a stretch before the whole.
  const main = reps ? repsText(reps) : quantityText(stretch ?? whole ?? { value: '', unit: '' })
  return [
    warmup && `热身 ${quantityText(warmup)}`,
    [main, pace && quantityText(pace)].filter(Boolean).join('，'),
    reps?.recovery && `组间 ${quantityText(reps.recovery)}`,
    cooldown && `放松 ${quantityText(cooldown)}`,
  ].filter((line) => typeof line === 'string' && line !== '') as string[]
}

export const canSendOne = (glance: Glance) => canSend(glance) && dueFor(glance).length === 1

function draftsFor(glance: Glance) {
  const { world, userId } = glance
  return dueFor(glance).map(({ day: date, session }) => {
    const draftToken = randomUUID()
    // The draft and its card share one fresh token, so every call drafts anew.
    draftWorkout(world, { draftToken, userId, trainSetId: session.plan.id })
    return { status: 'draft', draftToken, date, name: session.name, summary: summaryOf(session) }
  })
}

/**
 * Needs at least one session due, which canSend checks; an empty list gives undefined here.
 */
export const proposeWorkout = (glance: Glance) => draftsFor(glance)[0]!
export const proposeWorkouts = (glance: Glance) => ({ status: 'draft-batch', items: draftsFor(glance) })
