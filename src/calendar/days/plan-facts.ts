import type { PlannedSession } from '@/training/days/sessions'
import { rowPaceText } from '@/training/quantities'
import { amountNotInName } from '@/training/session/facts'

/** A planned session's pace without its unit, and the session's amount unless its name says it */
export function planFactsOf({ name, facts }: PlannedSession) {
  const pace = facts.pace && rowPaceText(facts.pace, false)
  return { pace, target: amountNotInName(name, facts, pace !== null) }
}
