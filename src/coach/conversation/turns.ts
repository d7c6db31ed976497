import { useEventListener } from '@vueuse/core'
import { defineStore } from 'pinia'
import { shallowRef } from 'vue'
import { useAiConsent } from '@/lib/account/consent'
import { chatApi, type ChatMessage } from '@/lib/api/coach'
import { ChatStreamIdleError, chatStream } from '@/lib/coach/stream'
import { businessCodeOf, RefusedError } from '@/lib/requests/envelope'
import { resolveErrorText, type ErrorTexts } from '@/lib/requests/errors'
import { changed } from '@/lib/requests/read'
import { answerOf } from '@/lib/requests/request-error'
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
import { changeTeller } from './changes'
import { storedAnswer, type Exchange } from './exchanges'
import { followUp } from './extras'
import { useGrowingTurns } from './growing'
import { conversationKey, holdAnswered, readConversation, readConversationAgain } from './reading'
import { areWordsAwaited, isAwaited, isUserMessage, newMessage } from './records'
import { caughtUp, newTurn, recordTurnProcess, reduceStreamEvent, type ProcessRecords } from './reduce'
import { requestOf, type Question } from './request'
import { storedMessages } from './stored'
import type { StreamingTurn } from './turn'
import { useExchanges } from './useExchanges'

const RESUME_AFTER_MS = 1500
const RESUME_LIMIT = 3
const BROKEN_OFF = 'AI 服务连接刚刚中断了。我没有拿到可靠结果，请重试这条问题。'
const STREAM_TEXTS: ErrorTexts = { 'agent-loop-failed': BROKEN_OFF }
const CONSENT_REQUIRED = 'ai-consent-required'

/** The service has said no; asking once more would change nothing. */
const isRefusal = (failure: unknown) =>
  failure instanceof RefusedError || Math.floor((answerOf(failure).status ?? 0) / 100) === 4

/** A question that is being answered, or whose answer broke off */
interface Run {
  item: Question
  exchange: Exchange
  /** It was asked before; this is what was known of it then. */
  retried?: { before: Exchange | null }
  /** Null after a break, until it is resumed */
  line: AbortController | null
  /** The service is known to have the question. */
  isTaken: boolean
  /** All of the turn as the service keeps it, once it has told */
  stored?: readonly ChatMessage[]
  resumes: number
  tellChanges: ReturnType<typeof changeTeller>
  timer?: ReturnType<typeof setTimeout>
}

interface Asking {
  resolve: () => void
  reject: (failure: unknown) => void
}

/**
 * What happens between the runner and the coach on this page, in all conversations at once. Nothing that was typed is
 * forgotten before the service has it. The way of a question:
 *
 *   ask → listen → finish → conclude → release: the next one that waits is asked
 *           ↑ resume ← breakOff
 *   stop, or another question → end
 */
export const useCoachTurns = defineStore('coach-turns', () => {
  const { turns, turnOf, grow, show, clear } = useGrowingTurns()
  const { exchanges, exchangesOf, setExchange, dropExchanges, clearExchanges } = useExchanges()
  const { outboxOf, change } = useOutboxes<Question>('ai.sendQueue')
  /** How past answers came about, by the id of their question */
  const records = shallowRef<ProcessRecords>(new Map())

  const runs = new Map<number, Run>()
  /** The service hears that a turn is stopped before it gets the next question. */
  const stops = new Map<number, Promise<unknown>>()
  /** Conversations in which nothing of an earlier page, or of a stopped turn, can still be on its way */
  const settled = new Set<number>()

  onAccountChange(() => {
    for (const { line, timer } of runs.values()) {
      clearTimeout(timer)
      line?.abort()
    }
    for (const known of [runs, stops, settled]) known.clear()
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
    if (!question?.id || runs.has(chatId)) return false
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
    const run: Run = { ...asked, line: null, isTaken: false, resumes: 0, tellChanges: changeTeller() }
    runs.set(chatId, run)
    setExchange(chatId, run.exchange, run.exchange)
    return new Promise((resolve, reject) => void listen(chatId, run, { resolve, reject }))
  }

  /** The next one goes, unless something is on its way or the runner is to look first. */
  function release(chatId: number) {
    const { items, held, asked } = outboxOf(chatId)
    const isQuiet = !held && !asked.length && !runs.has(chatId)
    // Where it can't be sent, it stands first again.
    if (items[0] && isQuiet) ask(chatId, items[0]).catch(() => {})
  }

  // ---- Listening ----

  async function listen(chatId: number, run: Run, asking?: Asking) {
    const line = new AbortController()
    run.line = line
    const isCurrent = () => runs.get(chatId) === run && run.line === line
    const before = asking ? undefined : turnOf(chatId)
    let turn = newTurn(Date.now(), before)
    show(chatId, caughtUp(turn, before))
    try {
      await stops.get(chatId)
      // After a break it goes on; it doesn't begin anew.
      const isRetry = run.retried !== undefined && !run.isTaken
      const request = requestOf(await readConversation(chatId), run.exchange.question, run.item, isRetry)
      for await (const event of chatStream(chatId, request, { signal: line.signal })) {
        if (!isCurrent()) break
        const isEnd = event.event === 'done'
        const wasTold = event.rawData !== ''
        if (!run.isTaken && (!isEnd || wasTold)) {
          run.isTaken = true
          change(chatId, (box) => withoutSend(box, run.item))
          asking?.resolve()
        }
        if (isEnd) await finish(chatId, run, caughtUp(turn, before), wasTold)
        else if (event.event === 'turn.stored') run.stored = storedMessages(turn, event.data)
        else {
          turn = reduceStreamEvent(turn, event, Date.now())
          run.tellChanges(turn.toolCalls.filter(({ status }) => status === 'complete'))
          grow(chatId, caughtUp(turn, before))
        }
      }
    } catch (failure) {
      if (isCurrent()) await breakOff(chatId, run, failure, asking)
    }
    // Whoever ended it has said what becomes of the question.
    asking?.resolve()
  }

  async function finish(chatId: number, run: Run, turn: StreamingTurn, wasTold: boolean) {
    show(chatId, { ...turn, isComplete: wasTold })
    const stored = await (
      run.stored ? holdAnswered(chatId, run.stored, run.exchange.former) : readConversationAgain(chatId)
    ).catch(() => null)
    if (runs.get(chatId) !== run) return
    const isWhole = stored && storedAnswer(stored.messages, run.exchange) === 'whole'
    // Nobody said that this was all.
    if (!wasTold && !turn.errorMessage && !isWhole) throw new ChatStreamIdleError()
    conclude(chatId, run, turn, stored?.messages)
  }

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
    if (errorMessage === CONSENT_REQUIRED) useAiConsent().markAiConsentMissing()
    change(chatId, (box) => afterTurn(box, errorMessage ? 'failed' : 'completed'))
    // A question cut in before anybody knew what had become of an earlier page's.
    if (stored.length && !settled.has(chatId)) settle(chatId, stored)
    else release(chatId)
    // Another page has asked meanwhile; from now on this one looks for the answer.
    if (areWordsAwaited(stored)) void changed(...conversationKey(chatId))
    void followUp(chatId, () => !runs.has(chatId)).catch(() => {})
  }

  function leave(
    chatId: number,
    { exchange, timer }: Run,
    turn: StreamingTurn,
    how: 'done' | 'failed' | 'stopped',
  ) {
    runs.delete(chatId)
    clearTimeout(timer)
    records.value = recordTurnProcess(records.value, exchange.question.id, turn, how, Date.now())
  }

  /** Perhaps only the answer was lost. */
  async function hasArrived(chatId: number, { exchange, retried }: Run): Promise<boolean> {
    if (retried) return false
    const stored = await readConversationAgain(chatId).catch(() => null)
    return stored?.messages.some(({ id }) => id === exchange.question.id) ?? false
  }

  async function breakOff(chatId: number, run: Run, failure: unknown, asking?: Asking) {
    run.line = null
    if (businessCodeOf(failure) === CONSENT_REQUIRED) useAiConsent().markAiConsentMissing()
    if (!run.isTaken && asking && !isRefusal(failure) && (await hasArrived(chatId, run))) {
      run.isTaken = true
      change(chatId, (box) => withoutSend(box, run.item))
    }
    if (runs.get(chatId) !== run) return
    if (run.isTaken || !asking || failure instanceof ChatStreamIdleError) {
      // Where there is nothing to resume, the answer is there by now, or what was heard of it is all.
      if (isRefusal(failure)) void finish(chatId, run, turnOf(chatId)!, true)
      else resumeSoon(chatId, run)
      return
    }
    runs.delete(chatId)
    show(chatId, null)
    setExchange(chatId, run.exchange, run.retried?.before ?? null)
    if (!run.retried) change(chatId, (box) => cameBack(box, run.item))
    asking.reject(failure)
  }

  // ---- After a break ----

  const canListen = () => !document.hidden && navigator.onLine !== false

  function resumeSoon(chatId: number, run: Run) {
    if (!canListen()) return
    // The service may still answer; whoever looks at the conversation reads it until then.
    if (run.resumes >= RESUME_LIMIT) return void changed(...conversationKey(chatId))
    run.resumes += 1
    run.timer = setTimeout(resume, RESUME_AFTER_MS, chatId, run)
  }

  function resume(chatId: number, run: Run) {
    clearTimeout(run.timer)
    if (runs.get(chatId) === run && !run.line) void listen(chatId, run)
  }

  function resumeAll() {
    if (canListen()) for (const [chatId, run] of runs) resume(chatId, run)
  }
  useEventListener(document, 'visibilitychange', resumeAll)
  useEventListener(window, 'online', resumeAll)

  // ---- Ending early: what was said stays ----

  function end(chatId: number, outcome: Outcome) {
    const run = runs.get(chatId)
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
    const run = runs.get(chatId)
    end(chatId, 'cut-in')
    if (!run || run.isTaken || run.retried) return
    setExchange(chatId, run.exchange, null)
    change(chatId, (box) => ({ ...cameBack(box, run.item), held: box.held }))
  }

  function stop(chatId: number) {
    if (!runs.has(chatId)) return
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
    const run = runs.get(chatId)
    if (run && !run.line && storedAnswer(messages, run.exchange) === 'whole')
      conclude(chatId, run, turnOf(chatId)!, messages)
    change(chatId, (box) => settleReturned(box, messages))
    if (run || stops.has(chatId)) return

    if (!settled.has(chatId)) {
      settled.add(chatId)
      change(chatId, (box) => settleAsked(box, messages))
      dropExchanges(chatId, outboxOf(chatId).items.map(messageIdOf))
    }
    if (isAwaited(messages) || !outboxOf(chatId).items.length) return
    if (messages.length && !isUserMessage(messages.at(-1)!)) release(chatId)
    else change(chatId, (box) => ({ ...box, held: true }))
  }

  return {
    /** The answer that grows in a conversation, or the last one that did */
    turns,
    exchanges,
    records,
    /** A broken answer is listened to no more. */
    isListening: (chatId: number) => Boolean(runs.get(chatId)?.line),
    outboxOf,
    change,
    release,
    ask,
    askAgain,
    stop,
    settle,
  }
})
