import { randomUUID } from 'node:crypto'
import { shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { quantityText } from '../../src/training/quantities.ts'
import { repsText } from '../../src/training/session/facts.ts'
import type { PlannedSession } from '../../src/training/days/sessions.ts'
import { bindingsOf } from '../devices/bindings.ts'
import { draftWorkout } from '../devices/coros-workouts.ts'
import { ahead } from './figures/plan.ts'
import type { Glance } from './glance.ts'

/** Sessions that the coach has made ready for the watch */

const DAYS = 7

const dueFor = (glance: Glance) =>
  ahead(glance).filter(
    ({ day, session }) => session.isRun && !session.isRace && day < shiftDateKey(glance.today, DAYS),
  )

export function canSend(glance: Glance) {
  const { connected, needsReauth } = bindingsOf(glance.world, glance.userId).coros
  return connected && !needsReauth && dueFor(glance).length > 0
}

function summaryOf({ facts }: PlannedSession): string[] {
  const { warmup, cooldown, reps, stretch, whole, pace } = facts
  const main = reps ? repsText(reps) : quantityText(stretch ?? whole ?? { value: '', unit: '' })
  return [
    warmup && `热身 ${quantityText(warmup)}`,
    [main, pace && quantityText(pace)].filter(Boolean).join('，'),
    reps?.recovery && `组间 ${quantityText(reps.recovery)}`,
    cooldown && `放松 ${quantityText(cooldown)}`,
  ].filter((line) => typeof line === 'string' && line !== '') as string[]
}

export function proposeWorkouts(glance: Glance) {
  const { world, userId } = glance
  const itemOf = (date: DateKey, session: PlannedSession) => {
    const draftToken = randomUUID()
    draftWorkout(world, { draftToken, userId, trainSetId: session.plan.id })
    return { status: 'draft', draftToken, date, name: session.name, summary: summaryOf(session) }
  }
  return { status: 'draft-batch', items: dueFor(glance).map(({ day, session }) => itemOf(day, session)) }
}
