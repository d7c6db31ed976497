import type { MessageRecord } from '../../src/lib/api/coach.ts'
import type { ChatAiQuestion } from '../../src/lib/api/talk.ts'
import { conversationsOf } from '../coach/talk/conversations.ts'
import { newConversation, newMessageId } from '../coach/conversation.ts'
import { pictureIn } from '../coach/drawing.ts'
import { turnFor, type Turn } from '../coach/talk/turns.ts'
import type { Readers } from '../figures/glance.ts'
import { nextChange } from '../streams.ts'
import type { World } from '../world.ts'

/** The coach, asked in front of others */

export const LONGEST_QUESTION = 300
const PATIENCE = 60_000

function saidIn({ events }: Turn): string {
  return events.map((event) => (event.event === 'message.delta' ? event.data.content : '')).join('')
}
const drawnIn = (world: World, { events }: Turn) =>
  events.flatMap((event) => (event.event === 'tool.result' && pictureIn(world, event.data.result)) || [])
const hasFailed = ({ events }: Turn) => events.some(({ event }) => event === 'error')

/** The id of the question in the asker's own conversation. It isn't in the record, which everybody in the chat gets. */
const questionIds = new WeakMap<ChatAiQuestion, string>()

/** A question with all that the coach did and said for it. Only for the asker: it contains their own records. */
export function turnBehind(world: World, askerId: number, ai: ChatAiQuestion): readonly MessageRecord[] {
  const conversation = conversationsOf(world, askerId).find(({ id }) => id === ai.conversationId)
  const messages = conversation?.messages ?? []
  const from = messages.findIndex(({ id }) => id === questionIds.get(ai))
  const next = messages.findIndex(({ role }, at) => at > from && role === 'USER')
  return from < 0 ? [] : messages.slice(from, next < 0 ? undefined : next)
}

/**
 * The coach uses no private records of the runner who asks. The returned record fills up while he answers, and `tell`
 * is called after each change.
 */
export function askCoach(
  world: World,
  {
    question,
    askerId,
    conversationId,
    readers,
  }: { question: string; askerId: number; conversationId?: number | null; readers: Readers },
  tell: (ai: ChatAiQuestion) => void,
): ChatAiQuestion {
  const own = conversationsOf(world, askerId)
  let conversation = own.find(({ id }) => id === conversationId)
  // A question in front of others counts as permission to read the runner's records.
  if (!conversation) own.push((conversation = newConversation(world, askerId, { mayRead: true })))
  const ai: ChatAiQuestion = {
    question,
    status: 'PENDING',
    answer: null,
    partial: null,
    progress: null,
    conversationId: conversation.id,
  }

  async function listen() {
    const createdAt = world.now().toISOString()
    const message = { id: newMessageId(world), role: 'USER' as const, content: question, createdAt }
    questionIds.set(ai, message.id)
    const turn = await turnFor(world, conversation!, {
      id: conversation!.id,
      title: '',
      message,
      depth: 'brief',
      readers,
    })
    while (!turn.isOver) {
      ai.partial = saidIn(turn) || null
      ai.progress = ai.partial ? null : '正在翻训练记录'
      tell(ai)
      await nextChange(turn, PATIENCE)
    }
    const answer = saidIn(turn).trim()
    const isAnswered = answer && !hasFailed(turn)
    Object.assign(ai, {
      status: isAnswered ? 'DONE' : 'FAILED',
      answer: isAnswered ? answer : null,
      charts: isAnswered ? drawnIn(world, turn) : [],
      partial: null,
      progress: null,
    })
    tell(ai)
  }
  void listen().catch((failure: unknown) => {
    console.error('The coach in a talk', failure)
    ai.status = 'FAILED'
    tell(ai)
  })
  return ai
}
