import { reactive } from 'vue'
import { friendsApi, friendsKey, type FriendPerson, type FriendRelation } from '@/lib/api/friends'
import { dataOf, RefusedError } from '@/lib/requests/envelope'
import { invalidate } from '@/lib/requests/read'
import { useWrite } from '@/lib/requests/write'
import { toast } from '@/lib/toast'
import { useSectTerms } from '@/training/teams/vocabulary'
import { friendName } from '@/training/together/with-friends'
import { openChat } from './open'
import { friendRelationAction } from './relations'

const touches = () => [friendsKey]

/** Sends, accepts, withdraws and ignores friend requests. */
export function useFriendship() {
  const { name } = useSectTerms()
  const waiting = reactive(new Set<number>())

  const asking = useWrite((userId: number, message?: string) => friendsApi.request(userId, message), {
    failed: '没加上，稍后再试',
    parallel: true,
    touches,
  })
  const accepting = useWrite((userId: number) => friendsApi.accept(userId), {
    failed: '没同意上，稍后再试',
    parallel: true,
    touches,
  })
  const removing = useWrite((userId: number) => friendsApi.remove(userId), {
    failed: '操作失败，稍后再试',
    parallel: true,
    touches,
    /** Once a request is accepted, the same call ends the friendship. */
    async overLatest(userId) {
      const { friends } = await dataOf(friendsApi.overview())
      const isAccepted = friends.some(({ person }) => person.user.id === userId)
      if (isAccepted) throw new RefusedError(`你们已经是${name('friend')}了`)
      return [userId]
    },
    onFailed: () => invalidate(...friendsKey),
  })

  /** Ignores a press while an earlier one for the same person is being sent. */
  async function once<T>({ user }: FriendPerson, act: (userId: number) => Promise<T | null>) {
    if (waiting.has(user.id)) return null
    waiting.add(user.id)
    try {
      return await act(user.id)
    } finally {
      waiting.delete(user.id)
    }
  }

  function tell(person: FriendPerson, relation: FriendRelation | undefined) {
    const isFriend = relation === 'FRIEND'
    toast.success(
      isFriend ? `已与${friendName(person)}成为${name('friend')}` : `已发${name('friendRequest')}`,
    )
  }

  async function ask(person: FriendPerson, message?: string): Promise<FriendRelation | null> {
    const answer = await once(person, (id) => asking.write(id, message))
    if (!answer) return null
    tell(person, answer.data?.relation)
    return answer.data?.relation ?? 'OUTGOING'
  }
  async function accept(person: FriendPerson): Promise<FriendRelation | null> {
    const answer = await once(person, (id) => accepting.write(id))
    if (answer) tell(person, 'FRIEND')
    return answer && 'FRIEND'
  }

  return {
    isWaiting: ({ user }: FriendPerson) => waiting.has(user.id),
    ask,
    accept,
    async withdraw(person: FriendPerson) {
      if (await once(person, (id) => removing.write(id))) toast.success('已撤回申请')
    },
    async ignore(person: FriendPerson) {
      if (await once(person, (id) => removing.write(id))) toast.success('已忽略')
    },
    /** Takes the step of `friendRelationAction`: opens the chat, accepts or sends a friend request, or does nothing. */
    act(person: FriendPerson, message?: string) {
      const { action } = friendRelationAction(person.relation)
      if (action === 'chat') return openChat(person.user.id)
      if (action === 'accept') return accept(person)
      return action === 'request' ? ask(person, message) : undefined
    },
  }
}
