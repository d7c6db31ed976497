import { inject, type InjectionKey } from 'vue'
import type { DiscussionMessage, SignupResponse } from '@/lib/api/team-discussion'
import type { ChatAttachment, DiscussionReference, ForwardCard, MediaType } from '@/lib/api/talk'
import type { ActionKey } from './acting/message-actions'

/** The discussion around a message, and what can be done from there */
export interface DiscussionPlace {
  readonly teamId: number
  readonly viewerId: number
  /** The runner leads the team. */
  readonly leads: boolean
  /** What is searched for */
  readonly highlight: string
  nameOf: (userId: number, fallback: string) => string
  /** Those on which something is being done */
  isBusy: (work: 'transcribe' | 'kb' | 'signup', messageId: number) => boolean
  openMember: (userId: number) => void
  act: (key: ActionKey, message: DiscussionMessage) => void
  react: (message: DiscussionMessage, emoji: string) => void
  respond: (message: DiscussionMessage, response: SignupResponse | null, group: number | null) => void
  editGroups: (message: DiscussionMessage) => void
  shareSignup: (message: DiscussionMessage) => void
  submitToKb: (message: DiscussionMessage, attachment: ChatAttachment) => void
  openQuote: (messageId: number) => void
  openMedia: (attachment: ChatAttachment) => void
  openUrl: (address: string, mediaType: MediaType) => void
  openReference: (reference: DiscussionReference) => void
  openRun: (activityId: number, ownerId?: number | null) => void
  openForwardSource: (card: ForwardCard) => void
  analyzeStatus: (userId: number) => void
  followUp: (message: DiscussionMessage) => void
  /** Of what isn't at the service yet */
  pendingLabel: (clientRequestId: string) => string
  retry: (clientRequestId: string) => void
  drop: (clientRequestId: string) => void
}

export const DISCUSSION: InjectionKey<DiscussionPlace> = Symbol('discussion')
export const useDiscussionPlace = () => inject(DISCUSSION)!
