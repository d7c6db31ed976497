import { computed, type Ref } from 'vue'
import type { FriendPerson } from '@/lib/api/friends'
import { friendName } from '@/training/together/with-friends'
import type { Conversation } from './conversation'

/** Who the runner talks to, and what may be sent to them */
export function useOther(
  talk: Readonly<Ref<Conversation | undefined>>,
  /** What lists know of them already: they hear of a changed name or friendship, the chat only of who it began with. */
  known: () => FriendPerson | null,
) {
  const person = computed(() => known() ?? talk.value?.person ?? null)
  const name = computed(() => friendName(person.value))
  const access = computed(() => talk.value?.access ?? null)
  return {
    person,
    name,
    access,
    canSendRich: computed(() => access.value?.canSendRich ?? false),
    /** Why nothing can be sent */
    held: computed(() => {
      if (!access.value || access.value.canSend) return ''
      return access.value.waitingForReply
        ? `待${name.value || '对方'}回复后可继续发送`
        : '非好友且不同队，无法发送消息'
    }),
  }
}
