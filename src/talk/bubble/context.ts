import { inject, type InjectionKey } from 'vue'
import type { ChatAttachment, DirectMessage, ForwardCard, InviteResponse, MediaType } from '@/lib/api/talk'

/** The message that a piece of a bubble stands in, and what can be done from there */
export interface BubbleContext {
  readonly message: DirectMessage
  /** 你, or who wrote it */
  readonly sender: string
  readonly isTeam: boolean
  readonly highlight: string
  readonly isPlaying: boolean
  readonly isTranscribing: boolean
  readonly isKbSaving: boolean
  readonly targetName: string
  readonly teamId: number | null
  /** Colour and corner of words: the runner's own, somebody else's, or the page's */
  readonly look: string
  nameOf: (userId: number, fallback: string) => string
  /** What can be done with it; one that failed is sent once more. */
  press: () => void
  toggleVoice: () => void
  respond: (response: InviteResponse) => void
  openActivity: () => void
  openPlan: () => void
  openMedia: (attachment: ChatAttachment) => void
  openUrl: (address: string, mediaType: MediaType) => void
  submitToKb: (attachment: ChatAttachment) => void
  analyzeStatus: (userId: number) => void
  openForwardSource: (card: ForwardCard) => void
  followUp: () => void
}

export const BUBBLE: InjectionKey<BubbleContext> = Symbol('bubble')
export const useBubble = () => inject(BUBBLE)!
