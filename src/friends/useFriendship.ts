/*
 * Turns the steps of a friendship into writes to the service, each with its own message. `ask` and
 * `accept` tell how the relation stands after the write, while `withdraw` and `ignore` share one
 * removal. They go through `once` under the other person's id, so `isWaiting` answers for that
 * person, whichever step is being sent. `act` picks the step from the relation in the given
 * person, so it is as current as that object.
 */
import { friendsApi, friendsKey, type FriendPerson, type FriendRelation } from '@/lib/api/friends'
import { dataOf, RefusedError } from '@/lib/requests/envelope'
import { useOncePerRow } from '@/lib/requests/once-per-row'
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
  const { once, isSendingFor } = useOncePerRow()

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
  // Serves both `withdraw` and `ignore`. The check in `overLatest` refuses if the person is in the
  // list of friends by now. Otherwise it gives back the id in a tuple, as the arguments of the
  // write.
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
    // A refusal shows that the relation on the screen is out of date, so everything about friends
    // is read again.
    onFailed: () => invalidate(...friendsKey),
  })

  // A request can be answered with FRIEND at once; the runner then reads that they are friends,
  // not that a request was sent.
  function tell(person: FriendPerson, relation: FriendRelation | undefined) {
    const isFriend = relation === 'FRIEND'
    toast.success(
      isFriend ? `已与${friendName(person)}成为${name('friend')}` : `已发${name('friendRequest')}`,
    )
  }

  // Null means that no answer came, and nothing is announced. An answer without a relation counts
  // as OUTGOING, a request that still waits.
  async function ask(person: FriendPerson, message?: string): Promise<FriendRelation | null> {
    const answer = await once(person.user.id, () => asking.write(person.user.id, message))
    if (!answer) return null
    tell(person, answer.data?.relation)
    return answer.data?.relation ?? 'OUTGOING'
  }
  async function accept(person: FriendPerson): Promise<FriendRelation | null> {
    const answer = await once(person.user.id, () => accepting.write(person.user.id))
    if (answer) tell(person, 'FRIEND')
    return answer && 'FRIEND'
  }

  return {
    isWaiting: ({ user }: FriendPerson) => isSendingFor(user.id),
    ask,
    accept,
    async withdraw({ user }: FriendPerson) {
      if (await once(user.id, () => removing.write(user.id))) toast.success('已撤回申请')
    },
    async ignore({ user }: FriendPerson) {
      if (await once(user.id, () => removing.write(user.id))) toast.success('已忽略')
    },
    /** Takes the step of `friendRelationAction`: opens the chat, accepts or sends a friend request, or does nothing. */
    act(person: FriendPerson, message?: string) {
      // Without a known relation the action is `request`. OUTGOING gives `none`, so a second tap
      // on a pending request sends nothing. `message` is used for a request only.
      const { action } = friendRelationAction(person.relation)
      if (action === 'chat') return openChat(person.user.id)
      if (action === 'accept') return accept(person)
      return action === 'request' ? ask(person, message) : undefined
    },
  }
}
