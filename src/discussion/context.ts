import { inject, provide, type InjectionKey } from 'vue'
import type { DiscussionMessage } from '@/lib/api/team-discussion'
import type { MessageSending } from '@/talk/sending/useMessageSending'
import type { DiscussionActs } from './acting/useDiscussionActs'
import type { MessageWrites } from './acting/useMessageWrites'
import type { DiscussionDialogs } from './viewers/useDiscussionDialogs'

/** What a discussion provides to its rows */
export interface DiscussionContext {
  readonly viewerId: number
  /** The runner is captain or admin. */
  readonly leads: boolean
  /** The search text to highlight */
  readonly highlight: string
  nameOf: (userId: number, fallback: string) => string
  openMember: (userId: number) => void
  acts: DiscussionActs
  writes: MessageWrites
  viewers: DiscussionDialogs
  sending: MessageSending
  shareSignup: (message: DiscussionMessage) => void
  openQuote: (messageId: number) => void
  followUp: (message: DiscussionMessage) => void
  /** Discards an unsent message; a text or file returns to the composer. */
  takeBack: (clientRequestId: string) => void
}

const DISCUSSION: InjectionKey<DiscussionContext> = Symbol('discussion')
export const provideDiscussion = (discussion: DiscussionContext) => provide(DISCUSSION, discussion)
export const useDiscussionContext = () => inject(DISCUSSION)!
