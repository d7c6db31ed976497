import { defineAsyncComponent, h, type Component } from 'vue'
import type { MessageKind } from '@/lib/api/talk'
import ActivityMessage from './kinds/ActivityMessage.vue'
import CheerMessage from './kinds/CheerMessage.vue'
import FileMessage from './kinds/FileMessage.vue'
import InviteMessage from './kinds/InviteMessage.vue'
import MediaMessage from './kinds/MediaMessage.vue'
import PlanMessage from './kinds/PlanMessage.vue'
import StickerMessage from './kinds/StickerMessage.vue'
import StretchMessage from './kinds/StretchMessage.vue'
import TextMessage from './kinds/TextMessage.vue'
import VoiceMessage from './kinds/VoiceMessage.vue'
import { Skeleton } from '@/ui'

/** Until a card has loaded, about its height is reserved, or a conversation would open at the wrong message. */
const lateCard = (loader: () => Promise<{ default: Component }>) =>
  defineAsyncComponent({
    loader,
    loadingComponent: () => h(Skeleton, { class: 'h-36 w-full max-w-sm' }),
    delay: 0,
  })

/** The components for most kinds of message. Rare cards, and those that other rooms provide, load on first use. */
export const MESSAGE_COMPONENTS: Partial<Record<MessageKind, Component>> = {
  TEXT: TextMessage,
  CHEER: CheerMessage,
  MEDIA: MediaMessage,
  VOICE: VoiceMessage,
  FILE: FileMessage,
  STICKER: StickerMessage,
  ACTIVITY: ActivityMessage,
  PLAN: PlanMessage,
  RUN_INVITE: InviteMessage,
  SEGMENT: StretchMessage,
  LOCATION: lateCard(() => import('./kinds/LocationMessage.vue')),
  FORWARD: lateCard(() => import('./kinds/ForwardMessage.vue')),
  AI: lateCard(() => import('./kinds/CoachMessage.vue')),
  THOUGHT: lateCard(() => import('@/library/thoughts/ThoughtMessage.vue')),
  STATUS: lateCard(() => import('@/body/status/StatusMessage.vue')),
  SEGMENT_PB: lateCard(() => import('@/segments/sending/SegmentMessage.vue')),
}
