import { defineStore } from 'pinia'
import { shallowRef } from 'vue'
import { chatApi, type ChatMessage } from '@/lib/api/coach'
import { resolveErrorText, type ErrorTexts } from '@/lib/requests/errors'
import { invalidate } from '@/lib/requests/read'
import { onAccountChange, runnerId } from '@/lib/session'
import {
  afterTurn,
  cameBack,
  leaving,
  messageIdOf,
  settleAsked,
  settleReturned,
  withoutSend,
  type Outcome,
} from '@/coach/composer/question-queue'
import { useOutboxes } from '@/coach/composer/useQuestionQueues'
import { storedAnswer } from './exchanges'
import { followUp } from './extras'
import { useGrowingTurns } from './growing'
import { heedConsent, useListening, type Run } from './listening'
import { conversationKey, readConversationAgain } from './reading'
import { areWordsAwaited, isUserMessage, newMessage } from './records'
import { recordTurnProcess, type ProcessRecords } from './reduce'
import type { Question } from './request'
import type { StreamingTurn } from './turn'
import { useExchanges } from './useExchanges'

const BROKEN_OFF = 'AI 服务连接刚刚中断了。我没有拿到可靠结果，请重试这条问题。'
const STREAM_TEXTS: ErrorTexts = { 'agent-loop-failed': BROKEN_OFF }

/**
 * What happens between the runner and the coach on this page, in all conversations at once. Nothing that was typed is
 * forgotten before the service has it. The way of a question:
 *
 *   ask → `useListening` → conclude → release: the next one that waits is asked
 *   stop, or another question → end
 */
export const useCoachTurns = defineStore('coach-turns', () => {
  const growing = useGrowingTurns()
  const { turns, turnOf, show, clear } = growing
  const { exchanges, exchangesOf, setExchange, dropExchanges, clearExchanges } = useExchanges()
  const { outboxOf, change } = useOutboxes<Question>('ai.sendQueue')
  /** How past answers came about, by the id of their question */
  const records = shallowRef<ProcessRecords>(new Map())

  const listening = useListening(growing, {
    onTaken: (chatId, { item }) => change(chatId, (box) => withoutSend(box, item)),
    onEnd: conclude,
    onUnsent: takeBack,
  })
  const { runOf } = listening
  /** The service hears that a turn is stopped before it gets the next question. */
  const stops = new Map<number, Promise<unknown>>()
  /** Conversations in which nothing of an earlier page, or of a stopped turn, can still be on its way */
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
   * Sends a question; whatever is still being said ends there. Done as soon as the service has the question. Where it
   * can't be sent, it stands first in the queue and waits.
   */
  function ask(chatId: number, item: Question): Promise<void> {
    interrupt(chatId)
    change(chatId, (box) => leaving(box, item))
    const { text, attachments, formAnswer = null } = item
    const id = messageIdOf(item)
    const message = newMessage('user', text, {
      attachments: attachments.length ? [...attachments] : null,
      formAnswer,
    })
    return begin(chatId, { item, exchange: { question: { ...message, id }, former: [], reply: null } })
  }

  /** The last question again, in place of the reply that it had. False where there is none, or something runs. */
  async function askAgain(chatId: number, messages: readonly ChatMessage[]): Promise<boolean> {
    const place = messages.map(isUserMessage).lastIndexOf(true)
    const question = messages[place]
    if (!question?.id || runOf(chatId)) return false
    const { id, content: text, attachments, formAnswer } = question
    const former = messages.slice(place + 1).flatMap((message) => message.id ?? [])
    await begin(chatId, {
      item: { id, text, attachments: attachments ?? [], formAnswer },
      exchange: { question: { ...question, id }, former, reply: null },
      retried: { before: exchangesOf(chatId).find((one) => one.question.id === id) ?? null },
    })
    return true
  }

  function begin(chatId: number, asked: Pick<Run, 'item' | 'exchange' | 'retried'>): Promise<void> {
    setExchange(chatId, asked.exchange, asked.exchange)
    return listening.begin(chatId, { ...asked, after: stops.get(chatId) })
  }

  /** The next one goes, unless something is on its way or the runner is to look first. */
  function release(chatId: number) {
    const { items, held, asked } = outboxOf(chatId)
    const isQuiet = !held && !asked.length && !runOf(chatId)
    // Where it can't be sent, it stands first again.
    if (items[0] && isQuiet) ask(chatId, items[0]).catch(() => {})
  }

  // ---- What became of it ----

  /** The service's own record takes the place of what was heard; where it has none, that is kept. */
  function conclude(chatId: number, run: Run, turn: StreamingTurn, stored: readonly ChatMessage[] = []) {
    const { errorMessage, content } = turn
    const asked = stored.findIndex(({ id }) => id === run.exchange.question.id)
    // Where the line broke, he may have done more than was heard.
    if (asked >= 0) run.tellChanges(stored.slice(asked).flatMap(({ toolCalls }) => toolCalls ?? []))
    leave(chatId, run, turn, errorMessage ? 'failed' : 'done')
    show(chatId, { ...turn, isComplete: true })
    const answer = storedAnswer(stored, run.exchange)
    if (answer === 'none' || (errorMessage && answer !== 'whole')) {
      const reply = errorMessage
        ? newMessage('assistant', resolveErrorText(errorMessage, BROKEN_OFF, STREAM_TEXTS), {
            localOnly: true,
          })
        : newMessage('assistant', content.trim())
      if (reply.content) setExchange(chatId, run.exchange, { ...run.exchange, reply })
      show(chatId, null)
    }
    heedConsent(errorMessage)
    change(chatId, (box) => afterTurn(box, errorMessage ? 'failed' : 'completed'))
    // A question cut in before anybody knew what had become of an earlier page's.
    if (stored.length && !settled.has(chatId)) settle(chatId, stored)
    else release(chatId)
    // Another page has asked meanwhile; from now on this one looks for the answer.
    if (areWordsAwaited(stored)) void invalidate(...conversationKey(chatId))
    void followUp(chatId, () => !runOf(chatId)).catch(() => {})
  }

  function leave(chatId: number, { exchange }: Run, turn: StreamingTurn, how: 'done' | 'failed' | 'stopped') {
    listening.leave(chatId)
    records.value = recordTurnProcess(records.value, exchange.question.id, turn, how, Date.now())
  }

  function takeBack(chatId: number, { item, exchange, retried }: Run) {
    show(chatId, null)
    setExchange(chatId, exchange, retried?.before ?? null)
    if (!retried) change(chatId, (box) => cameBack(box, item))
  }

  // ---- Ending early: what was said stays ----

  function end(chatId: number, outcome: Outcome) {
    const run = runOf(chatId)
    const turn = turnOf(chatId)
    if (!run || !turn) return
    const { isComplete, content } = turn
    leave(chatId, run, turn, isComplete ? 'done' : 'stopped')
    run.line?.abort()
    const reply = newMessage('assistant', content.trim(), isComplete ? {} : { stopped: true })
    setExchange(chatId, run.exchange, { ...run.exchange, reply })
    show(chatId, null)
    change(chatId, (box) => afterTurn(box, outcome))
  }

  /** Another question goes first; one that the service may not have yet waits for its turn. */
  function interrupt(chatId: number) {
    const run = runOf(chatId)
    end(chatId, 'cut-in')
    if (!run || run.isTaken || run.retried) return
    setExchange(chatId, run.exchange, null)
    change(chatId, (box) => ({ ...cameBack(box, run.item), held: box.held }))
  }

  function stop(chatId: number) {
    if (!runOf(chatId)) return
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

  /** The service has been read: what it holds by now needs no one here any more, and what never arrived comes back. */
  function settle(chatId: number, messages: readonly ChatMessage[]) {
    const run = runOf(chatId)
    if (run && !run.line && storedAnswer(messages, run.exchange) === 'whole')
      conclude(chatId, run, turnOf(chatId)!, messages)
    change(chatId, (box) => settleReturned(box, messages))
    if (run || stops.has(chatId)) return

    if (!settled.has(chatId)) {
      settled.add(chatId)
      change(chatId, (box) => settleAsked(box, messages))
      dropExchanges(chatId, outboxOf(chatId).items.map(messageIdOf))
    }
    // A card may stand before the words that belong to it; another question would cut them off.
    if (areWordsAwaited(messages) || !outboxOf(chatId).items.length) return
    if (messages.length && !isUserMessage(messages.at(-1)!)) release(chatId)
    else change(chatId, (box) => ({ ...box, held: true }))
  }

  return {
    /** The answer that grows in a conversation, or the last one that did */
    turns,
    exchanges,
    records,
    /** A broken answer is listened to no more. */
    isListening: (chatId: number) => Boolean(runOf(chatId)?.line),
    outboxOf,
    change,
    release,
    ask,
    askAgain,
    stop,
    settle,
  }
})
