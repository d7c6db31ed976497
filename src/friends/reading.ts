import { computed, ref } from 'vue'
import { friendsApi, friendsKey, type FriendEntry, type FriendsOverview } from '@/lib/api/friends'
import { sumOf } from '@/lib/checks'
import { invalidate, useRead } from '@/lib/requests/read'
import { onAccountChange } from '@/lib/session'

/** The list of friends, and what is unread */

const overviewKey = [...friendsKey, 'overview']

/** Reads everything about friends again, also open chats. */
export const invalidateFriends = () => invalidate(...friendsKey)

/** The person whose chat is on the screen. `useFriends` counts none of their messages as unread. */
export const chatOnScreen = ref<number | null>(null)
onAccountChange(() => {
  chatOnScreen.value = null
})

const asSeen = (entry: FriendEntry): FriendEntry =>
  entry.person.user.id === chatOnScreen.value ? { ...entry, unread: 0 } : entry

function seenNow({ friends, others = [], ...overview }: FriendsOverview) {
  const [known, written] = [friends.map(asSeen), others.map(asSeen)]
  return {
    ...overview,
    friends: known,
    others: written,
    unreadTotal: sumOf([...known, ...written].map(({ unread }) => unread)),
  }
}

const HOME_MS = 20_000
const ELSEWHERE_MS = 30_000

export function useFriends({ every = HOME_MS }: { every?: number } = {}) {
  const { data, error, refetch } = useRead(overviewKey, friendsApi.overview, { every })
  return { overview: computed(() => data.value && seenNow(data.value)), error, refetch }
}

/** The number of unread messages and friend requests */
export function useFriendsUnreadCount() {
  const { overview } = useFriends({ every: ELSEWHERE_MS })
  return computed(() => (overview.value ? overview.value.unreadTotal + overview.value.incoming.length : 0))
}
