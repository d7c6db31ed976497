import type { DateKey } from '../../src/lib/time.ts'
import { worldPart } from '../world.ts'
import type { Glance } from './glance.ts'

/** What the runner said when he was offered less than his plan */

interface Answer {
  /** So long nobody brings it up again. */
  until: DateKey
  /** He trains as planned. */
  keepsPlan: boolean
}

/** Of each runner, by what the offer was about */
export const answers = worldPart('plan-answers', () => new Map<number, ReadonlyMap<string, Answer>>())

function answerTo({ world, userId, today }: Glance, about: string): Answer | undefined {
  const answer = answers(world).get(userId)?.get(about)
  return answer && answer.until > today ? answer : undefined
}
export const isAnswered = (glance: Glance, about: string): boolean => answerTo(glance, about) !== undefined
export const keepsPlan = (glance: Glance, about: string): boolean =>
  answerTo(glance, about)?.keepsPlan === true
