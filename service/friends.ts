/*
 * Derives friendships and their latest messages from one message list per world, which starts with
 * the written talks. There is no separate record of who is friends: two people appear as such once
 * a message between them is due. `writeTo` appends to the list that `friendsOf` reads, so a new
 * message shows up in the next overview.
 */
import type { FriendEntry, FriendsOverview, LastMessage } from '../src/lib/api/friends.ts'
import written from './data/direct.json'
import { notify } from './notices.ts'
import { people, personCard, sampleId, type SampleName } from './people.ts'
import { teamsShared } from './teams/teams.ts'
import { worldPart, type World } from './world.ts'
import { momentOf } from './written-days.ts'

/** Who is friends with whom, and the last word between them. Their chats are still to come. */

interface Message extends Pick<LastMessage, 'id' | 'kind' | 'body' | 'createdAt' | 'inviteAt'> {
  from: number
  to: number
}

const READ_UNTIL = '-1d 18:00'

const talks = worldPart('friends', (world) => {
  // Returned with the list, so that `writeTo` continues the numbering after the written messages.
  let nextId = 1
  const messages = written.friendships.flatMap(({ between, messages: said }) =>
    said.map((one): Message => {
      const { at, from, text, invite, photo } = one as Record<'at' | 'from' | 'text' | 'photo', string> & {
        invite?: { at: string }
      }
      const to = between.find((name) => name !== from)!
      return {
        id: nextId++,
        from: sampleId[from as SampleName],
        to: sampleId[to as SampleName],
        kind: invite ? 'RUN_INVITE' : photo ? 'MEDIA' : 'TEXT',
        body: text ?? null,
        createdAt: momentOf(world, at),
        inviteAt: invite ? momentOf(world, invite.at) : null,
      }
    }),
  )
  return { messages, nextId, readUntil: momentOf(world, READ_UNTIL) }
})

export function friendsOf(world: World, userId: number): FriendsOverview {
  const { messages, readUntil } = talks(world)
  const now = world.now().toISOString()
  const byFriend = new Map<number, Message[]>()
  for (const message of messages) {
    // Written messages may lie in the future and stay hidden until the world's clock reaches them.
    // The times are compared as text, which works only while both sides have the same ISO format.
    if (message.createdAt > now || (message.from !== userId && message.to !== userId)) continue
    const friend = message.from === userId ? message.to : message.from
    byFriend.set(friend, [...(byFriend.get(friend) ?? []), message])
  }
  const friends = [...byFriend].map(([id, said]): FriendEntry => {
    // Answering counts as reading: only messages after the user's own last one can be unread, and
    // of these only those later than `readUntil`. With senders friend, user, friend, friend, `own`
    // is 1 and the last two are candidates. Without an own message it is -1, so the slice starts
    // at 0.
    const own = said.map(({ from }) => from).lastIndexOf(userId)
    const last = said.at(-1)!
    return {
      person: {
        user: personCard(people(world).get(id)!),
        relation: 'FRIEND',
        sharedTeams: teamsShared(world, userId, id).map(({ name }) => name),
      },
      unread: said.slice(own + 1).filter(({ createdAt }) => createdAt > readUntil).length,
      lastMessage: { ...last, mine: last.from === userId },
    }
  })
  return {
    friends,
    others: [],
    incoming: [],
    outgoing: [],
    unreadTotal: friends.reduce((sum, { unread }) => sum + unread, 0),
  }
}

export function writeTo(world: World, from: number, to: number, body: string) {
  const book = talks(world)
  book.messages.push({
    id: book.nextId++,
    from,
    to,
    kind: 'TEXT',
    body,
    createdAt: world.now().toISOString(),
  })
  const fromName = people(world).get(from)!.nickname
  const content = { event: 'DIRECT_MESSAGE', fromUserId: from, fromName }
  notify(world, to, { type: 'SOCIAL', title: '新消息', content, senderId: from })
}
