import { inject, provide, type InjectionKey, type Ref } from 'vue'
import type { ChatAttachment, DirectMessage, ForwardCard, MediaType } from '@/lib/api/talk'
import type { DirectMessageAccess, FriendPerson } from '@/lib/api/friends'
import type { MessageSending } from '@/talk/sending/useMessageSending'
import type { TalkDialogLayers } from '@/talk/viewer/useTalkDialogs'
import type { MenuKey } from './message-menu'
import type { MessageWrites } from './useMessageWrites'

/** What a chat provides to the components inside it */
export interface ChatContext {
  person: Readonly<Ref<FriendPerson | null>>
  /** The other person's name */
  name: Readonly<Ref<string>>
  /** The search text to highlight */
  highlight: Readonly<Ref<string>>
  sending: MessageSending
  writes: MessageWrites
  access: Readonly<Ref<DirectMessageAccess | null>>
  /** The message whose menu is open */
  chosen: Ref<number | null>
  act: (message: DirectMessage, key: MenuKey) => void
  lead: (messageId: number) => void
  openRun: (message: DirectMessage) => void
  openPlan: (message: DirectMessage) => void
  openMedia: (message: DirectMessage, attachment: ChatAttachment) => void
  /** The picture or video on the screen */
  viewed: TalkDialogLayers['viewed']
  openUrl: (address: string, mediaType: MediaType) => void
  openSource: (card: ForwardCard) => void
  analyzeStatus: (userId: number) => void
  followUp: (message: DirectMessage) => void
}

const CHAT: InjectionKey<ChatContext> = Symbol('chat')
export const provideChat = (chat: ChatContext) => provide(CHAT, chat)
export const useChatContext = () => inject(CHAT)!
