import type { DateKey } from '../../src/lib/time.ts'
import { worldPart } from '../world.ts'
import type { Glance } from './glance.ts'

/** What runners answered when they were offered less training than planned */

interface Answer {
  /** The first day on which the answer no longer counts */
  until: DateKey
  /** The runner trains as planned, despite the reason for the offer. */
  keepsPlan: boolean
}

/** By runner, and then by the reason for the offer, such as `injury 12 …` */
export const answers = worldPart('plan-answers', () => new Map<number, ReadonlyMap<string, Answer>>())

function answerTo({ world, userId, today }: Glance, about: string): Answer | undefined {
  const answer = answers(world).get(userId)?.get(about)
  return answer && answer.until > today ? answer : undefined
}
export const isReasonAnswered = (glance: Glance, about: string): boolean =>
  answerTo(glance, about) !== undefined
export const keepsPlanDespite = (glance: Glance, about: string): boolean =>
  answerTo(glance, about)?.keepsPlan === true
