/*
 * Runs the coach's answers in the background and keeps what they produce in two places: the events
 * in a `Turn`, the finished records in the conversation's messages. `turnFor` hands back the last
 * turn, an empty finished one, or a new one from `beginTurn`, which first waits for the previous
 * turn to stop. From there `answer` pushes events and wakes the listeners, who share the turn's
 * growing array. A turn ends in one place, the chain behind `kept`, whether it was completed,
 * stopped or failed.
 */
import { setTimeout as pause } from 'node:timers/promises'
import type { MessageRecord } from '../../../src/lib/api/coach.ts'
import { displayedQuestion } from '../../../src/lib/coach/preset-questions.ts'
import { notifyListeners, type WithListeners } from '../../streams.ts'
import { worldPart, type World } from '../../world.ts'
import type { Conversation } from '../conversation.ts'
import { exchangeFor, recordOfReply, recordsOfStep, type CoachRequest } from '../answer.ts'
import { remainingExchange } from '../exchange.ts'
import { coachBehaviour } from '../behaviour.ts'
import { openingEvents, readingEvents, replyTextEvents, toolStepEvents, type CoachEvent } from './events.ts'
import { questionForms, titleFor } from '../texts/scripts.ts'
import { skillLabel } from './skills.ts'
import { beginTrace } from './traces.ts'

/** The coach's answers. He finishes them even if nobody listens, unless he is stopped. */

export interface Turn extends WithListeners {
  /** The id of the question */
  messageId: string
  /**
   * Real milliseconds from `Date.now()`, while the times in the records come from the world's
   * clock.
   */
  startedAt: number
  /** All events so far */
  events: CoachEvent[]
  /**
   * Set before the last notification, so listeners woken by it can see that no more events follow.
   */
  isOver: boolean
  /**
   * Aborting makes the pause that `answer` is waiting in reject, which is how a stop reaches it.
   */
  stop: AbortController
  /** Fulfilled once the turn is over */
  kept: Promise<void>
}

/** The last turn of each conversation */
const turns = worldPart('coach-turns', () => new Map<number, Turn>())
const turnIn = (world: World, { id }: Conversation) => turns(world).get(id)

// ---- The question ----

function questionRecord(world: World, { cards }: Conversation, request: CoachRequest): MessageRecord {
  const { message, formAnswer } = request
  const createdAt = message.createdAt ?? world.now().toISOString()
  // Where no form is found, the spread below adds nothing and the record keeps the `formAnswer`
  // that came with the message.
  const form = formAnswer && questionForms[cards.get(formAnswer.cardId)?.form ?? '']
  return {
    ...message,
    role: 'USER',
    createdAt,
    ...(form && { formAnswer: { ...formAnswer, kind: form.kind, purpose: form.purpose ?? null } }),
  }
}

/** If the question is stored already, what came after it is removed for the new answer. */
function storeQuestion({ messages }: Conversation, question: MessageRecord) {
  // The stored question itself stays as it was. With five messages and the question at index 2,
  // those at 3 and 4 go.
  const place = messages.findIndex(({ id }) => id === question.id)
  if (place < 0) messages.push(question)
  else messages.splice(place + 1)
}

// ---- The answer ----

const FINDING_A_TITLE = 900

async function nameConversation(conversation: Conversation, question: string, pace: number) {
  if (conversation.titleSource !== 'AUTO_PLACEHOLDER') return
  // At a pace of 0.5 this waits 450 ms. No signal is passed, so stopping the turn doesn't cut it
  // short.
  if (pace) await pause(FINDING_A_TITLE * pace)
  // The runner may have named it in the meantime.
  if (conversation.titleSource !== 'AUTO_PLACEHOLDER') return
  Object.assign(conversation, {
    title: titleFor(question),
    titleSource: 'AUTO_GENERATED',
    titleGeneratedAt: conversation.updatedAt,
  })
}

async function answer(
  world: World,
  conversation: Conversation,
  request: CoachRequest,
  turn: Turn,
  onWords: () => void,
) {
  // Read before each event, because it can change during an answer
  const behaviour = coachBehaviour(world)
  const { signal } = turn.stop
  const { messages } = conversation
  const now = () => world.now().toISOString()
  let said = ''

  // The event is in the array before anybody is notified, so a woken listener finds it there.
  // `said` gathers the words for the stored reply and for what is left unsaid.
  const send = (event: CoachEvent) => {
    turn.events.push(event)
    if (event.event === 'message.delta') {
      said += event.data.content
      onWords()
    }
    notifyListeners(turn)
  }
  const tell = async (events: Iterable<readonly [takes: number, event: CoachEvent]>) => {
    for (const [takes, event] of events) {
      if (behaviour.pace) await pause(takes * behaviour.pace, undefined, { signal })
      send(event)
      // `said` never shrinks, so this loop ends only when the setting changes or the turn is
      // stopped.
      while (behaviour.waitsAfter && said.includes(behaviour.waitsAfter))
        await pause(20, undefined, { signal })
    }
  }

  const exchange = exchangeFor(world, conversation, request)
  conversation.unsaid = null
  let stepsDone = 0
  // A function, because the words and the time have to be those of the moment when the reply is
  // stored, be it complete or cut off.
  const reply = () => ({ ...recordOfReply(world, exchange, now()), content: said.trim() })
  try {
    await tell(openingEvents(skillLabel(request.skill), request.reasoningEffort, exchange))
    for (const [place, step] of exchange.steps.entries()) {
      await tell(toolStepEvents(step, place, exchange))
      // A step's records follow its last event. If he is stopped during the second step, that step
      // leaves no records and `stepsDone` is 1, so what remains is reckoned from there.
      messages.push(...recordsOfStep(world, step, now()))
      stepsDone++
    }
    await tell(readingEvents(exchange))
    await tell(replyTextEvents(exchange))
    messages.push(reply())
    send({ event: 'turn.stored', data: { messages: withoutSentTexts(messages, request.message.id!) } })
  } catch (failure) {
    // Anything but a stop goes on to the `catch` in `beginTurn`, which turns it into an error
    // event.
    if (!signal.aborted) throw failure
    messages.push({ ...reply(), stopped: true })
    conversation.unsaid = remainingExchange(exchange, stepsDone, said)
  }
  conversation.updatedAt = now()
}

/** A turn's messages, without the texts that its stream has sent already */
const withoutSentTexts = (messages: readonly MessageRecord[], questionId: string): MessageRecord[] =>
  messages.slice(messages.findIndex(({ id }) => id === questionId)).map((message) => {
    // Tool results and plain replies lose their content. Questions and assistant messages with
    // tool calls keep theirs.
    const { content, ...record } = message
    const isTold = message.role === 'TOOL' || (message.role === 'ASSISTANT' && !message.toolCalls?.length)
    return isTold ? record : { ...record, content }
  })

/** Ends the answer with an error, after `words` if there are any. */
function fail(turn: Turn, message: string, words = '') {
  // Nobody is notified here: `beginTurn` does that once it has marked the turn as over.
  if (words) turn.events.push({ event: 'message.delta', data: { content: words } })
  turn.events.push({ event: 'error', data: { message } })
}

function newTurn(messageId: string): Turn {
  return {
    messageId,
    startedAt: Date.now(),
    events: [],
    isOver: false,
    listeners: new Set(),
    stop: new AbortController(),
    kept: Promise.resolve(),
  }
}

async function beginTurn(
  world: World,
  conversation: Conversation,
  request: CoachRequest,
  traceId?: string,
): Promise<Turn> {
  // The old turn still stores its cut-off reply while it stops. Without this wait, that reply
  // could land behind the new question.
  await stopTurn(world, conversation)
  const turn = newTurn(request.message.id!)
  const trace = beginTrace(world, turn.messageId, traceId, skillLabel(request.skill))
  turns(world).set(conversation.id, turn)
  const { pace, failures } = coachBehaviour(world)
  // Takes one failure off the list, so a list of two fails the next two turns and spares the
  // third.
  const failure = failures.shift()
  const work = async () => {
    // Returns before the question is stored, so the messages stay untouched. Other listed failures
    // come after it.
    if (failure === 'ai-consent-required') return fail(turn, failure)
    storeQuestion(conversation, questionRecord(world, conversation, request))
    conversation.updatedAt = world.now().toISOString()
    if (failure) return fail(turn, failure, '先看')
    await answer(world, conversation, request, turn, trace.speaks)
  }
  // Not awaited, so the caller gets the turn while the answer is still running. As `catch` comes
  // before `then`, the ending also runs after a failure.
  turn.kept = work()
    .catch((reason: unknown) => {
      console.error('The coach', reason)
      fail(turn, 'agent-loop-failed')
    })
    .then(() => {
      turn.isOver = true
      notifyListeners(turn)
      // An error outweighs a stop: a turn with both is traced as failed.
      const hasFailed = turn.events.some(({ event }) => event === 'error')
      trace.ends(hasFailed ? 'FAILED' : turn.stop.signal.aborted ? 'CANCELLED' : 'COMPLETED')
      if (!failure)
        void nameConversation(conversation, displayedQuestion(request.message.content ?? ''), pace)
    })
  return turn
}

/** Without `retry`, a question that is sent again, as after a lost connection, isn't answered a second time. */
export async function turnFor(
  world: World,
  conversation: Conversation,
  request: CoachRequest,
  traceId?: string,
): Promise<Turn> {
  const { message, retry } = request
  const last = turnIn(world, conversation)
  if (!retry && last && last.messageId === message.id) return last
  const place = conversation.messages.findIndex(({ id }) => id === message.id)
  // A stored question with nothing after it still counts as open and gets an answer. At index 2 of
  // five messages it is answered, at index 4 it isn't.
  const isAnswered = place >= 0 && place < conversation.messages.length - 1
  if (!retry && isAnswered) return { ...newTurn(message.id!), isOver: true }
  return beginTurn(world, conversation, request, traceId)
}

/** The conversation keeps what the coach has said by then. */
export async function stopTurn(world: World, conversation: Conversation) {
  // Harmless for a turn that is over: `kept` is fulfilled by then, and the abort interrupts
  // nothing in `answer`.
  const turn = turnIn(world, conversation)
  turn?.stop.abort()
  await turn?.kept
}
