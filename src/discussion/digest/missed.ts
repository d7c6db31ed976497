import { shallowRef, watch, type Ref } from 'vue'

const MANY = 30

/** How many messages were missed, and the first of them; null if there are few, and after the offer was dismissed */
export function useMissedMessages(
  firstNewId: Readonly<Ref<number | null>>,
  talk: Readonly<Ref<{ unreadCount: number } | undefined>>,
) {
  const missed = shallowRef<{ from: number; count: number } | null>(null)
  watch(firstNewId, (from) => {
    const { unreadCount = 0 } = talk.value ?? {}
    if (from) missed.value = unreadCount >= MANY ? { from, count: unreadCount } : null
  })
  return missed
}
