import { inject, type InjectionKey } from 'vue'
import type { ChatMessage, MessageFeedback } from '@/lib/api/coach'
import type { TurnOptions } from '../conversation/request'
import type { Rating } from './actions/rating'
import type { RetryReason, Turn, TurnCard } from './turns'

/** The list that a message stands in: whose conversation it is, and what the runner can do there. */
export interface MessagePlace {
  readonly conversationId: number | null
  /** Where it is shown, for telemetry */
  readonly surface: string
  /** Somebody else's conversation, for instance: nothing in it can be carried out. */
  readonly readOnly: boolean
  readonly hasMargin: boolean
  /** `under` is the answer that offered the question. */
  ask: (text: string, options?: TurnOptions, under?: ChatMessage) => void
  /** Leads to where the runner writes. */
  write: () => void
  /** Whether the coach's open questions are on the screen */
  seeQuestions: (areSeen: boolean) => void
  retry: (reason: RetryReason) => void
  cardsBefore: (turn: Turn) => readonly TurnCard[]
  feedbackOf: (message: ChatMessage) => MessageFeedback | null
  isSavingFeedback: (message: ChatMessage) => boolean
  rate: (message: ChatMessage, rating: Rating, comment: string | null, more: object) => void
  unrate: (message: ChatMessage) => void
  /** As a picture; only on the coach's own page */
  readonly share: ((message: ChatMessage) => void) | null
  copied: (message: ChatMessage, method: 'button' | 'selection', chars: number) => void
}

export const MESSAGE_PLACE: InjectionKey<MessagePlace> = Symbol('messages')
export const useMessagePlace = () => inject(MESSAGE_PLACE)!

/** The turn that a card stands in */
export interface TurnPlace {
  /** Nothing has been said since, and the runner can go on from here. */
  readonly isOpen: boolean
  /** What the runner said next */
  readonly next: ChatMessage | null
  readonly cards: readonly TurnCard[]
  /** Of all turns before it, the last one first */
  readonly earlierCards: readonly TurnCard[]
}

export const TURN_PLACE: InjectionKey<TurnPlace> = Symbol('turn')
export const useTurnPlace = () => inject(TURN_PLACE)!
