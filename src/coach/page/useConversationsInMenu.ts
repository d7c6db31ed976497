/*
 * Hands the conversations to the app's menu through a shared bridge, which holds null while the
 * page isn't shown. One watcher replaces the bridge's value when visibility, the list or the
 * selection changes. A choice in the menu comes back through `select`, which sets the shared
 * selection and so makes the watcher run again.
 */
import { computed, onScopeDispose, watch } from 'vue'
import { useToday } from '@/lib/account/clock'
import { aiChatListBridge } from '@/lib/coach/conversation-list'
import { conversationTitle } from '@/lib/coach/conversation-title'
import type { Pages } from '@/lib/requests/read'
import { useIsShown } from '@/lib/shown'
import { selectedChatId } from '../conversation/conversations'
import { isConversationToday, type ConversationHead } from '../conversation/records'
import { conversationTimeLabel } from './conversation-times'

/** While the coach's page is open on a phone, the app's menu lists the conversations, too. */
export function useConversationsInMenu({ entries }: Pages<ConversationHead>, create: () => void) {
  const isShown = useIsShown()
  const today = useToday()
  // Today's conversations come first. The sort is stable, so both groups keep the order of the
  // list.
  const chats = computed(() =>
    (entries.value ?? [])
      .map((head) => ({
        id: head.id,
        title: conversationTitle(head),
        time: conversationTimeLabel(head, today.value),
        today: isConversationToday(head, today.value),
      }))
      .sort((one, other) => Number(other.today) - Number(one.today)),
  )
  const select = (id: number) => {
    selectedChatId.value = id
  }
  watch(
    [isShown, chats, selectedChatId] as const,
    ([shown, all, selectedId]) => {
      aiChatListBridge.value = shown ? { chats: all, selectedId, select, create } : null
    },
    { immediate: true },
  )
  // Stopping the watcher doesn't clear the bridge, so the menu would keep the old list and
  // callbacks.
  onScopeDispose(() => {
    aiChatListBridge.value = null
  })
}
