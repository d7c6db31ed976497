import { shallowRef } from 'vue'
import { storedAnswerState, type Exchange } from './exchanges'
import { cachedConversation } from './reading'

/** What this page knows of its own questions and their answers, by conversation */
export function useExchanges() {
  const exchanges = shallowRef<ReadonlyMap<number, readonly Exchange[]>>(new Map())
  const exchangesOf = (chatId: number) => exchanges.value.get(chatId) ?? []
  const put = (chatId: number, now: readonly Exchange[]) => {
    exchanges.value = new Map(exchanges.value).set(chatId, now)
  }

  return {
    exchanges,
    exchangesOf,
    /** A question has at most one exchange: a new attempt replaces it, and null removes it. */
    setExchange(chatId: number, { question }: Exchange, now: Exchange | null) {
      const stored = cachedConversation(chatId)?.messages ?? []
      const others = exchangesOf(chatId).filter(
        (one) => one.question.id !== question.id && storedAnswerState(stored, one) !== 'whole',
      )
      put(chatId, now ? [...others, now] : others)
    },
    /** For questions that are back in the queue, because the queue shows them */
    dropExchanges(chatId: number, questionIds: readonly string[]) {
      put(
        chatId,
        exchangesOf(chatId).filter(({ question }) => !questionIds.includes(question.id)),
      )
    },
    clearExchanges() {
      exchanges.value = new Map()
    },
  }
}
