import { beforeAll, vi } from 'vitest'
import { newConversation } from '../../service/coach/conversation.ts'
import { answerIn } from '../../service/coach/earlier.ts'
import type { Exchange } from '../../service/coach/exchange.ts'
import { coachHasLearned } from '../../service/coach/learned.ts'
import { sampleId, type SampleName } from '../../service/people.ts'
import type { World } from '../../service/world.ts'

/** On a busy machine what he learns before his first answer takes longer than a test may, and so do long talks. */
export function coachIsReady() {
  vi.setConfig({ testTimeout: 120_000 })
  beforeAll(coachHasLearned, 180_000)
}

/** What he does and says in one talk that begins here, question after question */
export function talkWith(world: World, name: SampleName, questions: readonly string[]): Exchange[] {
  const conversation = newConversation(world, sampleId[name], { mayRead: true })
  return questions.map((question) => answerIn(world, conversation, { at: world.now().getTime(), question }))
}

export const firstSentence = ({ text }: Exchange) => text.split('\n')[0]!
