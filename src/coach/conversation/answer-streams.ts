import { useEventListener } from '@vueuse/core'
import { useAiConsent } from '@/lib/account/consent'
import type { ChatMessage } from '@/lib/api/coach'
import { ChatStreamIdleError, chatStream } from '@/lib/coach/stream'
import { businessCodeOf, RefusedError } from '@/lib/requests/envelope'
import { invalidate } from '@/lib/requests/read'
import { responseOf } from '@/lib/requests/request-error'
import { onAccountChange } from '@/lib/session'
import { createChangePublisher } from './changes'
import { storedAnswerState, type Exchange } from './exchanges'
import type { useStreamingTurns } from './useStreamingTurns'
import { cacheTurn, conversationKey, readConversation, readConversationAgain } from './reading'
import { keepEarlierText, newTurn, reduceStreamEvent } from './reduce'
import { requestOf, type Question } from './request'
import { storedMessages } from './stored'
import type { StreamingTurn } from './turn'

const RESUME_AFTER_MS = 1500
const RESUME_LIMIT = 3

/** What is asked, and how */
interface Asked {
  item: Question
  exchange: Exchange
  /** Set by `askAgain`; `before` is what this page knew of the earlier attempt. */
  retried?: { before: Exchange | null }
  /** Must succeed first, such as the request that stops the previous answer */
  after?: Promise<unknown>
  /** The cached conversation lacks an earlier question, so it is read again after the answer. */
  isCacheBehind: boolean
}

/** A question that is being answered, or whose answer broke off */
export interface ActiveTurn extends Asked {
  /** Closes the connection; null after it broke, until the answer is resumed */
  connection: AbortController | null
  /** The service is known to have received this attempt. */
  isReceived: boolean
  /** The stored messages of the whole turn, once the stream has reported them */
  stored?: readonly ChatMessage[]
  resumes: number
  publishChanges: ReturnType<typeof createChangePublisher>
  timer?: ReturnType<typeof setTimeout>
}

interface Asking {
  resolve: () => void
  reject: (failure: unknown) => void
}

interface Hearer {
  /** The service has the question. */
  onReceived: (chatId: number, active: ActiveTurn) => void
  /** `stored`: the conversation's messages as the service has them, if they could be read */
  onEnd: (chatId: number, active: ActiveTurn, turn: StreamingTurn, stored?: readonly ChatMessage[]) => void
  /** Sending has failed, as far as is known. */
  onUnsent: (chatId: number, active: ActiveTurn) => void
}

/** The service has refused; the connection isn't at fault. */
const isRefusal = (failure: unknown) =>
  failure instanceof RefusedError || Math.floor((responseOf(failure).status ?? 0) / 100) === 4

/** The coach answers only with the runner's AI consent, which they may have withdrawn on another device. */
export function detectMissingConsent(refusal: string | undefined) {
  if (refusal === 'ai-consent-required') useAiConsent().markAiConsentMissing()
}

const canListen = () => !document.hidden && navigator.onLine !== false

/**
 * Sends a question, listens to the answer, and resumes it after a broken connection:
 *
 *   begin → listen → finish → `onEnd`
 *            ↓  ↑ resume
 *           breakOff → `onUnsent`
 */
export function useAnswerStreams(
  { turnOf, grow, show }: ReturnType<typeof useStreamingTurns>,
  { onReceived, onEnd, onUnsent }: Hearer,
) {
  const activeTurns = new Map<number, ActiveTurn>()
  onAccountChange(() => {
    for (const { connection, timer } of activeTurns.values()) {
      clearTimeout(timer)
      connection?.abort()
    }
    activeTurns.clear()
  })

  /** Waits until the question is sent; rejects if that fails. */
  function begin(chatId: number, asked: Asked): Promise<void> {
    const active: ActiveTurn = {
      ...asked,
      connection: null,
      isReceived: false,
      resumes: 0,
      publishChanges: createChangePublisher(),
    }
    activeTurns.set(chatId, active)
    return new Promise((resolve, reject) => void listen(chatId, active, { resolve, reject }))
  }

  function take(chatId: number, active: ActiveTurn) {
    active.isReceived = true
    onReceived(chatId, active)
  }

  async function listen(chatId: number, active: ActiveTurn, asking?: Asking) {
    const connection = new AbortController()
    active.connection = connection
    const isCurrent = () => activeTurns.get(chatId) === active && active.connection === connection
    const before = asking ? undefined : turnOf(chatId)
    let turn = newTurn(Date.now(), before)
    show(chatId, keepEarlierText(turn, before))
    try {
      await active.after
      // `retry` asks for a new answer. After a break, the answer that has begun is resumed instead.
      const isRetry = active.retried !== undefined && !active.isReceived
      const request = requestOf(
        await readConversation(chatId),
        active.exchange.question,
        active.item,
        isRetry,
      )
      for await (const event of chatStream(chatId, request, { signal: connection.signal })) {
        if (!isCurrent()) break
        const isEnd = event.event === 'done'
        const wasTold = event.rawData !== ''
        if (!active.isReceived && (!isEnd || wasTold)) {
          take(chatId, active)
          asking?.resolve()
        }
        if (isEnd) await finish(chatId, active, keepEarlierText(turn, before), wasTold)
        else if (event.event === 'turn.stored') active.stored = storedMessages(turn, event.data)
        else {
          turn = reduceStreamEvent(turn, event, Date.now())
          active.publishChanges(turn.toolCalls.filter(({ status }) => status === 'complete'))
          grow(chatId, keepEarlierText(turn, before))
        }
      }
    } catch (failure) {
      if (isCurrent()) await breakOff(chatId, active, failure, asking)
    }
    // If `leave` has ended the turn, the code that called it takes care of the question.
    asking?.resolve()
  }

  async function finish(chatId: number, active: ActiveTurn, turn: StreamingTurn, wasTold: boolean) {
    show(chatId, { ...turn, isComplete: wasTold })
    const stored = await (
      active.stored && !active.isCacheBehind
        ? cacheTurn(chatId, active.stored, active.exchange.former)
        : readConversationAgain(chatId)
    ).catch(() => null)
    if (activeTurns.get(chatId) !== active) return
    const isWhole = stored && storedAnswerState(stored.messages, active.exchange) === 'whole'
    // The stream ended without saying that this was all, so it is resumed.
    if (!wasTold && !turn.errorMessage && !isWhole) throw new ChatStreamIdleError()
    onEnd(chatId, active, turn, stored?.messages)
  }

  // ---- After a break ----

  /**
   * Whether the question has arrived, although no answer came. False after `askAgain`, because the message was there
   * before.
   */
  async function hasArrived(chatId: number, { exchange, retried }: ActiveTurn): Promise<boolean> {
    if (retried) return false
    const stored = await readConversationAgain(chatId).catch(() => null)
    return stored?.messages.some(({ id }) => id === exchange.question.id) ?? false
  }

  async function breakOff(chatId: number, active: ActiveTurn, failure: unknown, asking?: Asking) {
    active.connection = null
    detectMissingConsent(businessCodeOf(failure))
    if (!active.isReceived && asking && !isRefusal(failure) && (await hasArrived(chatId, active)))
      take(chatId, active)
    if (activeTurns.get(chatId) !== active) return
    if (active.isReceived || !asking || failure instanceof ChatStreamIdleError) {
      // The service refuses to resume an answer that has ended: then the stored one counts, or what was received of it.
      if (isRefusal(failure)) void finish(chatId, active, turnOf(chatId)!, true)
      else resumeSoon(chatId, active)
      return
    }
    activeTurns.delete(chatId)
    onUnsent(chatId, active)
    asking.reject(failure)
  }

  function resumeSoon(chatId: number, active: ActiveTurn) {
    if (!canListen()) return
    // `invalidate` makes `useConversationMessages` poll for as long as an answer is awaited.
    if (active.resumes >= RESUME_LIMIT) return void invalidate(...conversationKey(chatId))
    active.resumes += 1
    active.timer = setTimeout(resume, RESUME_AFTER_MS, chatId, active)
  }

  function resume(chatId: number, active: ActiveTurn) {
    clearTimeout(active.timer)
    if (activeTurns.get(chatId) === active && !active.connection) void listen(chatId, active)
  }

  function resumeAll() {
    if (canListen()) for (const [chatId, active] of activeTurns) resume(chatId, active)
  }
  useEventListener(document, 'visibilitychange', resumeAll)
  useEventListener(window, 'online', resumeAll)

  return {
    begin,
    activeTurnOf: (chatId: number) => activeTurns.get(chatId),
    /** Ignores what still arrives of the conversation's answer. */
    leave(chatId: number) {
      clearTimeout(activeTurns.get(chatId)?.timer)
      activeTurns.delete(chatId)
    },
  }
}
