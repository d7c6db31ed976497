import { newConversation, type Conversation } from '../../service/coach/conversation.ts'
import type { Exchange } from '../../service/coach/exchange.ts'
import { addEarlierExchange } from '../../service/coach/talk/earlier.ts'
import { sampleId, type SampleName } from '../../service/people.ts'
import type { World } from '../../service/world.ts'

/** What the coach shows with an answer: cards by the name of their tool, pictures by their own name */
const shownIn = ({ steps }: Exchange): string[] =>
  steps.flatMap(({ calls }) =>
    calls
      .filter(({ expert }) => !expert)
      .map(({ name, result }) => {
        const { visual, concept } = JSON.parse(result)
        return visual?.kind ?? concept?.id ?? name
      }),
  )

/**
 * Starts a conversation. The returned function asks a question in it, and returns what the coach says and the names of
 * what he shows.
 */
export function startConversation(world: World, name: SampleName, given: Partial<Conversation> = {}) {
  const conversation = newConversation(world, sampleId[name], { mayRead: true, ...given })
  return (question: string): string => {
    const exchange = addEarlierExchange(world, conversation, { at: world.now().getTime(), question })
    const [said] = exchange.text.split('可以接着问')
    return [said!.trim(), ...shownIn(exchange)].join('\n')
  }
}
