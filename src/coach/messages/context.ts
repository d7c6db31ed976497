import { inject, type InjectionKey } from 'vue'
import type { ChatMessage, MessageFeedback } from '@/lib/api/coach'
import type { TurnOptions } from '../conversation/request'
import type { Rating } from './actions/rating'
import type { RetryReason, Turn, TurnCard } from './turns'

/** What a message and its cards know of the list that shows them, and what the runner can do there */
export interface MessageContext {
  readonly conversationId: number | null
  /** Where the list is shown, for example ai_page */
  readonly surface: string
  /** For example in a shared conversation: nothing in it can be applied or answered. */
  readonly readOnly: boolean
  /**
   * One answer in a chat between people. The runner can apply its cards, but says nothing to the coach here: the
   * conversation goes on elsewhere.
   */
  readonly isExcerpt: boolean
  readonly hasMargin: boolean
  /** `under` is the answer that offered the question. */
  ask: (text: string, options?: TurnOptions, under?: ChatMessage) => void
  /** Moves the focus into the composer. */
  write: () => void
  /** Reports whether the coach's open questions are on the screen. */
  seeQuestions: (areSeen: boolean) => void
  retry: (reason: RetryReason) => void
  cardsBefore: (turn: Turn) => readonly TurnCard[]
  feedbackOf: (message: ChatMessage) => MessageFeedback | null
  isSavingFeedback: (message: ChatMessage) => boolean
  rate: (message: ChatMessage, rating: Rating, comment: string | null, more: object) => void
  unrate: (message: ChatMessage) => void
  /** Lets the runner share a message; null except on the coach's page */
  readonly share: ((message: ChatMessage) => void) | null
  copied: (message: ChatMessage, method: 'button' | 'selection', chars: number) => void
}

export const MESSAGE_CONTEXT: InjectionKey<MessageContext> = Symbol('messages')
export const useMessageContext = () => inject(MESSAGE_CONTEXT)!

/** The turn to which a card belongs */
export interface TurnContext {
  /** Nothing has been said since, and the runner can go on from here. */
  readonly isOpen: boolean
  /** What the runner said next */
  readonly next: ChatMessage | null
  readonly cards: readonly TurnCard[]
  /** The cards of the earlier turns, the latest turn first */
  readonly earlierCards: readonly TurnCard[]
}

export const TURN_CONTEXT: InjectionKey<TurnContext> = Symbol('turn')
export const useTurnContext = () => inject(TURN_CONTEXT)!
