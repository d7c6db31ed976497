import { inject, type InjectionKey } from 'vue'
import type { ChatAttachment, DirectMessage, ForwardCard, InviteResponse, MediaType } from '@/lib/api/talk'

/** What the parts of a bubble get: the message, and what can be done with it */
export interface BubbleContext {
  readonly message: DirectMessage
  /** 你, or the author's name */
  readonly sender: string
  readonly isTeam: boolean
  readonly highlight: string
  readonly isPlaying: boolean
  readonly isTranscribing: boolean
  readonly isKbSaving: boolean
  readonly targetName: string
  readonly teamId: number | null
  readonly canSend: boolean
  /** In a direct chat, a run or plan is only opened through its message, which the service must have. */
  readonly canOpenRecord: boolean
  /** Classes for the bubble around a text or voice note; empty in a team's discussion */
  readonly look: string
  nameOf: (userId: number, fallback: string) => string
  /** Opens the message's menu; if the message failed, sends it again instead. */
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

export const BUBBLE_CONTEXT: InjectionKey<BubbleContext> = Symbol('bubble')
export const useBubble = () => inject(BUBBLE_CONTEXT)!
