import { createGlobalState } from '@vueuse/core'
import { reactive, shallowRef } from 'vue'
import { chatApi, type ChatMessage } from '@/lib/api/coach'
import { publishNews } from '@/lib/news'
import { RefusedError } from '@/lib/requests/envelope'
import { resolveErrorText, type ErrorTexts } from '@/lib/requests/errors'
import { invalidate } from '@/lib/requests/read'
import { onAccountChange, runnerId } from '@/lib/session'
import {
  afterTurn,
  markSent,
  messageIdOf,
  removeArrivedFromReturned,
  requeueLostQuestions,
  returnToQueue,
  withoutQuestion,
  type Outcome,
} from '@/coach/composer/question-queue'
import { useOutboxes } from '@/coach/composer/useOutboxes'
import { isFollowed, storedAnswerState } from './exchanges'
import { waitForExtras } from './extras'
import { useStreamingTurns } from './useStreamingTurns'
import { detectMissingConsent, useAnswerStreams, type ActiveTurn } from './answer-streams'
import { cachedConversation, conversationKey, readConversationAgain } from './reading'
import { isReplyTextAwaited, isUserMessage, newMessage } from './records'
import { recordTurnProcess, type ProcessRecords } from './reduce'
import type { Question } from './request'
import type { StreamingTurn } from './turn'
import { useExchanges } from './useExchanges'

const BROKEN_OFF = 'AI 服务连接刚刚中断了。我没有拿到可靠结果，请重试这条问题。'
const STREAM_TEXTS: ErrorTexts = { 'agent-loop-failed': BROKEN_OFF }

/**
 * All questions and answers of this page, in all conversations. A question is stored on this device until the service
 * has it. Its path:
 *
 *   ask → `useAnswerStreams` → conclude → release: the next one that waits is asked
 *   stop, or another question → end
 */
export const useCoachTurns = createGlobalState(() => {
  const growing = useStreamingTurns()
  const { turns, turnOf, show, clear } = growing
  const { exchanges, exchangesOf, setExchange, dropExchanges, clearExchanges } = useExchanges()
  const { outboxOf, change } = useOutboxes<Question>('ai.sendQueue')
  /** How this page's past answers came about, by the id of their question */
  const records = shallowRef<ProcessRecords>(new Map())

  const listening = useAnswerStreams(growing, {
    onReceived: (chatId, { item }) => change(chatId, (box) => withoutQuestion(box, item)),
    onEnd: conclude,
    onUnsent: takeBack,
  })
  const { activeTurnOf } = listening
  /** Requests that stop a turn: the next question waits for them. */
  const stops = new Map<number, Promise<unknown>>()
  /** Conversations in which `requeueLostQuestions` has run; it runs again after an answer was stopped. */
  const settled = new Set<number>()

  onAccountChange(() => {
    stops.clear()
    settled.clear()
    clear()
    clearExchanges()
    records.value = new Map()
  })

  // ---- Asking ----

  /**
   * Sends a question, and ends the current answer if there is one. If the question can't be sent, it goes to the front
   * of the queue, the queue waits for the runner, and this rejects.
   */
  function ask(chatId: number, item: Question): Promise<void> {
    interrupt(chatId)
    change(chatId, (box) => markSent(box, item))
    const { text, attachments, formAnswer = null } = item
    const id = messageIdOf(item)
    const message = newMessage('user', text, {
      attachments: attachments.length ? [...attachments] : null,
      formAnswer,
    })
    return begin(chatId, { item, exchange: { question: { ...message, id }, former: [], reply: null } })
  }

  /**
   * Asks the last question again; the new answer replaces everything after it. False if there is no question, or if one
   * is still being answered. Rejects if something was asked since, for example on another device.
   */
  async function askAgain(chatId: number, messages: readonly ChatMessage[]): Promise<boolean> {
    const index = messages.map(isUserMessage).lastIndexOf(true)
    const question = messages[index]
    if (!question?.id || activeTurnOf(chatId)) return false
    const { id, content: text, attachments, formAnswer } = question
    const former = messages.slice(index + 1).flatMap((message) => message.id ?? [])
    const isLast = readConversationAgain(chatId).then((stored) => {
      if (isFollowed(stored.messages, id, messages)) throw new RefusedError('后面又问过别的，没有重试')
    })
    await begin(chatId, {
      item: { id, text, attachments: attachments ?? [], formAnswer },
      exchange: { question: { ...question, id }, former, reply: null },
      retried: { before: exchangesOf(chatId).find((one) => one.question.id === id) ?? null },
      after: Promise.all([stops.get(chatId), isLast]),
    })
    return true
  }

  function begin(
    chatId: number,
    asked: Pick<ActiveTurn, 'item' | 'exchange' | 'retried' | 'after'>,
  ): Promise<void> {
    // The answer to an earlier question was interrupted: only the service knows its place.
    const stored = new Set(cachedConversation(chatId)?.messages.map(({ id }) => id))
    const isCacheBehind = exchangesOf(chatId).some(({ question }) => !stored.has(question.id))
    setExchange(chatId, asked.exchange, asked.exchange)
    return listening.begin(chatId, { after: stops.get(chatId), ...asked, isCacheBehind })
  }

  /** Sends the next question of the queue, unless an earlier one is unfinished or the queue waits for the runner. */
  function release(chatId: number) {
    const { items, held, asked } = outboxOf(chatId)
    const isQuiet = !held && !asked.length && !activeTurnOf(chatId)
    // If it can't be sent, it is first in the queue again.
    if (items[0] && isQuiet) ask(chatId, items[0]).catch(() => {})
  }

  // ---- After an answer ----

  /**
   * Replaces the streamed answer with the stored one. If none is stored, the streamed text stays. If an error has
   * prevented a complete answer, a message says so instead.
   */
  function conclude(
    chatId: number,
    active: ActiveTurn,
    turn: StreamingTurn,
    stored: readonly ChatMessage[] = [],
  ) {
    const { errorMessage, content } = turn
    const asked = stored.findIndex(({ id }) => id === active.exchange.question.id)
    // After a broken connection, the coach may have done more than this page received.
    if (asked >= 0) active.publishChanges(stored.slice(asked).flatMap(({ toolCalls }) => toolCalls ?? []))
    // What the runner told him may limit today's training.
    publishNews('injuries', 'perhaps')
    leave(chatId, active, turn, errorMessage ? 'failed' : 'done')
    show(chatId, { ...turn, isComplete: true })
    const answer = storedAnswerState(stored, active.exchange)
    if (answer === 'none' || (errorMessage && answer !== 'whole')) {
      const reply = errorMessage
        ? newMessage('assistant', resolveErrorText(errorMessage, BROKEN_OFF, STREAM_TEXTS), {
            localOnly: true,
          })
        : newMessage('assistant', content.trim())
      if (reply.content) setExchange(chatId, active.exchange, { ...active.exchange, reply })
      show(chatId, null)
    }
    detectMissingConsent(errorMessage)
    change(chatId, (box) => afterTurn(box, errorMessage ? 'failed' : 'completed'))
    // Questions of an earlier page or a stopped turn may not be settled yet.
    if (stored.length && !settled.has(chatId)) settle(chatId, stored)
    else release(chatId)
    // Another page may have asked something meanwhile; this one waits for the answer, too.
    if (isReplyTextAwaited(stored)) void invalidate(...conversationKey(chatId))
    void waitForExtras(chatId, () => !activeTurnOf(chatId)).catch(() => {})
  }

  function leave(
    chatId: number,
    { exchange }: ActiveTurn,
    turn: StreamingTurn,
    how: 'done' | 'failed' | 'stopped',
  ) {
    listening.leave(chatId)
    records.value = recordTurnProcess(records.value, exchange.question.id, turn, how, Date.now())
  }

  function takeBack(chatId: number, { item, exchange, retried }: ActiveTurn) {
    show(chatId, null)
    setExchange(chatId, exchange, retried?.before ?? null)
    if (!retried) change(chatId, (box) => returnToQueue(box, item))
  }

  // ---- Ending an answer early: what was said stays ----

  function end(chatId: number, outcome: Outcome) {
    const active = activeTurnOf(chatId)
    const turn = turnOf(chatId)
    if (!active || !turn) return
    const { isComplete, content } = turn
    leave(chatId, active, turn, isComplete ? 'done' : 'stopped')
    active.connection?.abort()
    const reply = newMessage('assistant', content.trim(), isComplete ? {} : { stopped: true })
    // If a retry is stopped before it has arrived, the earlier answer is still there.
    const { exchange, retried, isReceived } = active
    setExchange(chatId, exchange, retried && !isReceived ? retried.before : { ...exchange, reply })
    show(chatId, null)
    change(chatId, (box) => afterTurn(box, outcome))
  }

  /**
   * Ends the current answer, because another question is being asked. The interrupted question goes back to the queue
   * if the service may not have it yet.
   */
  function interrupt(chatId: number) {
    const active = activeTurnOf(chatId)
    end(chatId, 'cut-in')
    if (!active || active.isReceived || active.retried) return
    setExchange(chatId, active.exchange, null)
    change(chatId, (box) => ({ ...returnToQueue(box, active.item), held: box.held }))
  }

  function stop(chatId: number) {
    if (!activeTurnOf(chatId)) return
    end(chatId, 'canceled')
    settled.delete(chatId)
    const runner = runnerId.value
    const stopped = chatApi.stopTurn(chatId).catch(() => {})
    stops.set(chatId, stopped)
    void stopped.then(async () => {
      if (stops.get(chatId) === stopped) stops.delete(chatId)
      if (runnerId.value !== runner) return
      const stored = await readConversationAgain(chatId).catch(() => null)
      if (stored && runnerId.value === runner) settle(chatId, stored.messages)
    })
  }

  /**
   * Compares the questions kept on this device with the messages that the service has stored. Those that have arrived
   * are removed, lost ones go back to the queue, and the queue goes on if it can.
   */
  function settle(chatId: number, messages: readonly ChatMessage[]) {
    const active = activeTurnOf(chatId)
    if (active && !active.connection && storedAnswerState(messages, active.exchange) === 'whole')
      conclude(chatId, active, turnOf(chatId)!, messages)
    change(chatId, (box) => removeArrivedFromReturned(box, messages))
    if (active || stops.has(chatId)) return

    if (!settled.has(chatId)) {
      settled.add(chatId)
      change(chatId, (box) => requeueLostQuestions(box, messages))
      dropExchanges(chatId, outboxOf(chatId).items.map(messageIdOf))
    }
    // More text may follow, even after a card; another question would cut it off.
    if (isReplyTextAwaited(messages) || !outboxOf(chatId).items.length) return
    if (messages.length && !isUserMessage(messages.at(-1)!)) release(chatId)
    else change(chatId, (box) => ({ ...box, held: true }))
  }

  return reactive({
    /** By conversation: the answer that is being streamed. After its end it may stay here until the next question. */
    turns,
    exchanges,
    records,
    /** Whether this page is receiving an answer in that conversation; false while the connection is broken */
    isListening: (chatId: number) => Boolean(activeTurnOf(chatId)?.connection),
    outboxOf,
    change,
    release,
    ask,
    askAgain,
    stop,
    settle,
  })
})
