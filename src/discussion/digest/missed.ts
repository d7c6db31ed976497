import { shallowRef, watch, type Ref } from 'vue'

const MUCH = 30

/** Where much was missed: how many, and from where on, as long as a summary is offered */
export function useMissed(
  firstNewId: Readonly<Ref<number | null>>,
  talk: Readonly<Ref<{ unreadCount: number } | undefined>>,
) {
  const missed = shallowRef<{ from: number; count: number } | null>(null)
  watch(firstNewId, (from) => {
    const { unreadCount = 0 } = talk.value ?? {}
    if (from && unreadCount >= MUCH) missed.value = { from, count: unreadCount }
  })
  return missed
}
