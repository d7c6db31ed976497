import { useEventListener } from '@vueuse/core'
import { useAiConsent } from '@/lib/account/consent'
import type { ChatMessage } from '@/lib/api/coach'
import { ChatStreamIdleError, chatStream } from '@/lib/coach/stream'
import { businessCodeOf, RefusedError } from '@/lib/requests/envelope'
import { invalidate } from '@/lib/requests/read'
import { responseOf } from '@/lib/requests/request-error'
import { onAccountChange } from '@/lib/session'
import { changeTeller } from './changes'
import { storedAnswer, type Exchange } from './exchanges'
import type { useGrowingTurns } from './growing'
import { conversationKey, holdAnswered, readConversation, readConversationAgain } from './reading'
import { caughtUp, newTurn, reduceStreamEvent } from './reduce'
import { requestOf, type Question } from './request'
import { storedMessages } from './stored'
import type { StreamingTurn } from './turn'

const RESUME_AFTER_MS = 1500
const RESUME_LIMIT = 3

/** What is asked, and how */
interface Asked {
  item: Question
  exchange: Exchange
  /** It was asked before; this is what was known of it then. */
  retried?: { before: Exchange | null }
  /** What the service is to hear first */
  after?: Promise<unknown>
}

/** A question that is being answered, or whose answer broke off */
export interface Run extends Asked {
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

interface Hearer {
  /** The service has the question. */
  onTaken: (chatId: number, run: Run) => void
  /** `stored` is the conversation as the service holds it, where it could be read. */
  onEnd: (chatId: number, run: Run, turn: StreamingTurn, stored?: readonly ChatMessage[]) => void
  /** The service never had the question, and it isn't asked any more. */
  onUnsent: (chatId: number, run: Run) => void
}

/** The service has said no; asking once more would change nothing. */
const isRefusal = (failure: unknown) =>
  failure instanceof RefusedError || Math.floor((responseOf(failure).status ?? 0) / 100) === 4

/** Without it the coach says nothing; the runner may have taken it back on another device. */
export function heedConsent(refusal: string | undefined) {
  if (refusal === 'ai-consent-required') useAiConsent().markAiConsentMissing()
}

const canListen = () => !document.hidden && navigator.onLine !== false

/**
 * Asks, hears the answer, and takes it up again after a break:
 *
 *   begin → listen → finish → `onEnd`
 *             ↑ resume ← breakOff → `onUnsent`
 */
export function useListening(
  { turnOf, grow, show }: ReturnType<typeof useGrowingTurns>,
  { onTaken, onEnd, onUnsent }: Hearer,
) {
  const runs = new Map<number, Run>()
  onAccountChange(() => {
    for (const { line, timer } of runs.values()) {
      clearTimeout(timer)
      line?.abort()
    }
    runs.clear()
  })

  /** Done as soon as the service has the question. */
  function begin(chatId: number, asked: Asked): Promise<void> {
    const run: Run = { ...asked, line: null, isTaken: false, resumes: 0, tellChanges: changeTeller() }
    runs.set(chatId, run)
    return new Promise((resolve, reject) => void listen(chatId, run, { resolve, reject }))
  }

  function take(chatId: number, run: Run) {
    run.isTaken = true
    onTaken(chatId, run)
  }

  async function listen(chatId: number, run: Run, asking?: Asking) {
    const line = new AbortController()
    run.line = line
    const isCurrent = () => runs.get(chatId) === run && run.line === line
    const before = asking ? undefined : turnOf(chatId)
    let turn = newTurn(Date.now(), before)
    show(chatId, caughtUp(turn, before))
    try {
      await run.after
      // After a break it goes on; it doesn't begin anew.
      const isRetry = run.retried !== undefined && !run.isTaken
      const request = requestOf(await readConversation(chatId), run.exchange.question, run.item, isRetry)
      for await (const event of chatStream(chatId, request, { signal: line.signal })) {
        if (!isCurrent()) break
        const isEnd = event.event === 'done'
        const wasTold = event.rawData !== ''
        if (!run.isTaken && (!isEnd || wasTold)) {
          take(chatId, run)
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
    onEnd(chatId, run, turn, stored?.messages)
  }

  // ---- After a break ----

  /** Perhaps only the answer was lost. */
  async function hasArrived(chatId: number, { exchange, retried }: Run): Promise<boolean> {
    if (retried) return false
    const stored = await readConversationAgain(chatId).catch(() => null)
    return stored?.messages.some(({ id }) => id === exchange.question.id) ?? false
  }

  async function breakOff(chatId: number, run: Run, failure: unknown, asking?: Asking) {
    run.line = null
    heedConsent(businessCodeOf(failure))
    if (!run.isTaken && asking && !isRefusal(failure) && (await hasArrived(chatId, run))) take(chatId, run)
    if (runs.get(chatId) !== run) return
    if (run.isTaken || !asking || failure instanceof ChatStreamIdleError) {
      // Where there is nothing to resume, the answer is there by now, or what was heard of it is all.
      if (isRefusal(failure)) void finish(chatId, run, turnOf(chatId)!, true)
      else resumeSoon(chatId, run)
      return
    }
    runs.delete(chatId)
    onUnsent(chatId, run)
    asking.reject(failure)
  }

  function resumeSoon(chatId: number, run: Run) {
    if (!canListen()) return
    // The service may still answer; whoever looks at the conversation reads it until then.
    if (run.resumes >= RESUME_LIMIT) return void invalidate(...conversationKey(chatId))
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

  return {
    begin,
    runOf: (chatId: number) => runs.get(chatId),
    /** What still comes is heard by nobody. */
    leave(chatId: number) {
      clearTimeout(runs.get(chatId)?.timer)
      runs.delete(chatId)
    },
  }
}
