import { shallowRef } from 'vue'

/** The coach's conversations, for the app's menu on phones */
export interface ChatList {
  /** Today's first */
  chats: readonly { id: number; title: string; time: string; today: boolean }[]
  selectedId: number | null
  select: (id: number) => void
  create: () => void
}

/** Null unless the coach's page is on the screen */
export const aiChatListBridge = shallowRef<ChatList | null>(null)
