import { inject, provide, type InjectionKey } from 'vue'
import type { DiscussionMessage } from '@/lib/api/team-discussion'
import type { Sending } from '@/talk/sending/useSending'
import type { Acts } from './acting/useActs'
import type { MessageWrites } from './acting/useMessageWrites'
import type { Viewers } from './viewers/useViewers'

/** The discussion around a message, and what can be done from there */
export interface DiscussionPlace {
  readonly viewerId: number
  /** The runner leads the team. */
  readonly leads: boolean
  /** What is searched for */
  readonly highlight: string
  nameOf: (userId: number, fallback: string) => string
  openMember: (userId: number) => void
  acts: Acts
  writes: MessageWrites
  viewers: Viewers
  sending: Sending
  shareSignup: (message: DiscussionMessage) => void
  openQuote: (messageId: number) => void
  followUp: (message: DiscussionMessage) => void
  /** What isn't at the service yet returns to the composer. */
  takeBack: (clientRequestId: string) => void
}

const DISCUSSION: InjectionKey<DiscussionPlace> = Symbol('discussion')
export const provideDiscussion = (place: DiscussionPlace) => provide(DISCUSSION, place)
export const useDiscussionPlace = () => inject(DISCUSSION)!
