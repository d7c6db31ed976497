/*
 * Lets the sample people answer by scheduling actions that run later. `scheduleFriendReply` picks
 * the words at once, but each action checks again, when it is due, that the person isn't signed in
 * and may still write. Replies are stored with `saveMessage` and not with `sendMessage`, which is
 * where replies are scheduled. `answerInvite` records a response to an invitation and also
 * schedules the reminders for both runners.
 */
import type { InviteResponse } from '../../src/lib/api/talk.ts'
import { zonedHour } from '../../src/lib/time.ts'
import samples from '../data/direct.json'
import sampleDiscussion from '../data/discussion.json'
import samplePeople from '../data/people.json'
import { areFriends, befriend, friendSettings, relationOf } from '../friendships.ts'
import { people, sampleId, type SampleName } from '../people.ts'
import { isSignedIn } from '../sign-in-sessions.ts'
import { scheduleReplies, scheduleReply, type SendReply } from '../talk/answering.ts'
import { worldPart, type World } from '../world.ts'
import { messageAccessOf } from './access.ts'
import {
  changeMessage,
  markReadUpTo,
  revisionNow,
  saveMessage,
  type NewMessage,
  type StoredMessage,
} from './messages.ts'
import { notifyFriend } from './notices.ts'

/** How the sample people reply to direct messages and friend requests, unless somebody is signed in as them */

const LATE_RISER = sampleId.suxiaobei
const LATE_RISERS_MORNING = 10

/** To a message about an emergency, everybody replies with advice from the same list. */
const emergency = sampleDiscussion.replies.find(({ id }) => id === 'doctor')!
const EMERGENCY = new RegExp(emergency.asks!, 'u')
const emergencyWords = (emergency.answers as unknown as string[][][]).map((lines) => lines[0]![1]!)

const turns = worldPart('friends-answers', () => new Map<number, number>())
/**
 * Each replying person has one counter for all their lists and conversations. With three choices,
 * turns 0 to 3 give the indexes 0, 1, 2 and 0. Someone who has already had four turns starts a new
 * list of three at index 1. `choices` must not be empty.
 */
function inTurn<T>(world: World, userId: number, choices: readonly T[]): T {
  const turn = turns(world).get(userId) ?? 0
  turns(world).set(userId, turn + 1)
  return choices[turn % choices.length]!
}

/**
 * The first match wins: an emergency, then the lines written for this friendship in either
 * direction, then the person's general phrases. Somebody with none of these stays silent.
 */
function wordsOf(world: World, { from, to, body }: StoredMessage): readonly string[] {
  if (body && EMERGENCY.test(body)) return [inTurn(world, to, emergencyWords)]
  const friendship = samples.friendships.find(({ between }) =>
    [from, to].every((id) => between.some((name) => sampleId[name as SampleName] === id)),
  )
  if (friendship) return inTurn(world, to, friendship.then)
  const says = samplePeople.people.find(({ id }) => id === to)?.says
  return says ? [inTurn(world, to, says)] : []
}

/**
 * An invitation for 09:30 in Shanghai is declined by the late riser, one for 10:00 is accepted.
 * Everybody else accepts at any hour.
 */
const responseTo = ({ to, inviteAt }: StoredMessage): InviteResponse =>
  to === LATE_RISER && zonedHour(inviteAt!, 'Asia/Shanghai') < LATE_RISERS_MORNING ? 'DECLINED' : 'GOING'

const HOUR = 3_600_000
/** The invitations whose reminder is scheduled. It is only sent if the run is still agreed on by then. */
const reminded = new WeakSet<StoredMessage>()

export function answerInvite(world: World, invite: StoredMessage, response: InviteResponse) {
  const { from, to, inviteAt, inviteResponse } = invite
  // Repeating the same response sends no second notice.
  if (response === inviteResponse) return invite
  notifyFriend(world, 'RUN_INVITE_RESPONSE', to, from, { response })
  if (response === 'GOING' && !reminded.has(invite)) {
    // The set remembers the message object itself, so changing from 'GOING' to 'DECLINED' and back
    // doesn't schedule another reminder.
    reminded.add(invite)
    // For a run at 07:00 this is due at 06:00. The callback reads `invite` only then, so it needs
    // `changeMessage` to update this same object.
    scheduleReply(world, Date.parse(inviteAt!) - HOUR, () => {
      const isAgreed = invite.inviteResponse === 'GOING' && areFriends(world, from, to)
      if (invite.isRecalled || !isAgreed) return
      for (const [one, other] of [
        [from, to],
        [to, from],
      ] as const)
        notifyFriend(world, 'RUN_INVITE_REMINDER', one, other, { inviteAt, messageId: invite.id })
    })
  }
  return changeMessage(world, invite, { inviteResponse: response })
}

export function scheduleFriendReply(world: World, message: StoredMessage) {
  const { from, to, kind } = message
  if (kind === 'AI' || !people(world).has(to)) return
  const speak =
    (act: SendReply): SendReply =>
    (at) => {
      if (isSignedIn(world, to) || messageAccessOf(world, to, from).level === 'NONE') return
      // The sample person reads the conversation before answering, as somebody with the app open
      // would.
      markReadUpTo(world, to, from, revisionNow(world))
      act(at)
    }
  const say = (said: Omit<NewMessage, 'from' | 'to'>) =>
    speak((createdAt) => {
      saveMessage(world, { ...said, from: to, to: from, createdAt })
      notifyFriend(world, 'DIRECT_MESSAGE', to, from)
    })
  // A poke is answered with a poke, and the suffix is that of the first poker, who is now the one
  // being poked.
  if (kind === 'POKE') {
    scheduleReplies(world, [say({ kind, body: friendSettings(world, from).pokeSuffix || null })])
    return
  }
  const lines = wordsOf(world, message).map((body) => say({ kind: 'TEXT', body }))
  // A response that is already there when this runs is kept. The response is scheduled ahead of
  // the words.
  const response = speak(() => message.inviteResponse ?? answerInvite(world, message, responseTo(message)))
  scheduleReplies(world, kind === 'RUN_INVITE' ? [response, ...lines] : lines)
}

/** Sample people accept friend requests from teammates. */
export function scheduleRequestAcceptance(world: World, from: number, to: number) {
  scheduleReplies(world, [
    () => {
      // The request may have been withdrawn or settled in the meantime, so it must still be
      // 'INCOMING' when this runs.
      const knows = messageAccessOf(world, to, from).level === 'TEAMMATE'
      if (isSignedIn(world, to) || !knows || relationOf(world, to, from) !== 'INCOMING') return
      befriend(world, from, to)
      notifyFriend(world, 'FRIEND_ACCEPTED', to, from)
    },
  ])
}
