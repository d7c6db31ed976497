import { trackEvent } from '@/lib/telemetry'
import type { QuestionCard } from './question-card'

export type CardAction = 'shown' | 'answered' | 'skipped' | 'typed'

const reported = new Set<string>()

/** Reports each action on a card only once until the page is reloaded. */
export function trackCardAction(
  { cardId, kind, purpose, questions }: QuestionCard,
  action: CardAction,
  surface: string,
) {
  const known = `${cardId} ${action}`
  if (reported.has(known)) return
  reported.add(known)
  trackEvent('ai_question_card', {
    action,
    kind,
    questions: questions.length,
    ...(purpose && { purpose }),
    surface,
  })
}
