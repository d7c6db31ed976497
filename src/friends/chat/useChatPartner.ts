import { computed, type Ref } from 'vue'
import type { FriendPerson } from '@/lib/api/friends'
import { friendName } from '@/training/together/with-friends'
import type { LoadedChat } from './loaded-chat'

/** The person to whom the runner writes, and what may be sent to them */
export function useChatPartner(
  talk: Readonly<Ref<LoadedChat | undefined>>,
  /** The person as lists know them. Lists notice a new name or friendship; the chat keeps what it loaded first. */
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
    /** Why nothing can be sent; empty if no reason is known */
    cannotSendText: computed(() => {
      if (!access.value || access.value.canSend) return ''
      return access.value.waitingForReply
        ? `待${name.value || '对方'}回复后可继续发送`
        : '非好友且不同队，无法发送消息'
    }),
  }
}
