/*
 * Puts social notices into the receiver's inbox and finds them again by the event and the sender's
 * id stored in `content`. The same lookup holds back a second message notice while one is unread,
 * and picks out the notices to mark once the messages or the request have been seen.
 */
import { inboxOf, notify } from '../notices.ts'
import { people } from '../people.ts'
import type { World } from '../world.ts'

/** Notices about direct messages, friend requests and invitations to run */

type Event =
  | 'DIRECT_MESSAGE'
  | 'FRIEND_REQUEST'
  | 'FRIEND_ACCEPTED'
  | 'RUN_INVITE_RESPONSE'
  | 'RUN_INVITE_REMINDER'

const TITLES: Record<Event, string> = {
  DIRECT_MESSAGE: '新消息',
  FRIEND_REQUEST: '好友申请',
  FRIEND_ACCEPTED: '好友申请已通过',
  RUN_INVITE_RESPONSE: '约跑回复',
  RUN_INVITE_REMINDER: '约跑提醒',
}

const unreadOf = (world: World, userId: number, from: number, event: Event) =>
  inboxOf(world, userId).notices.filter(
    ({ isRead, content }) =>
      !isRead && typeof content === 'object' && content?.event === event && content.fromUserId === from,
  )

/** Several messages from one person give only one notice until it is read. */
export function notifyFriend(world: World, event: Event, from: number, to: number, more: object = {}) {
  if (event === 'DIRECT_MESSAGE' && unreadOf(world, to, from, event).length) return
  // The sender must be in `people`: an unknown id throws here, before any notice goes out.
  const fromName = people(world).get(from)!.nickname
  // `more` is spread last, so a `fromUserId` in it would replace the one that `unreadOf` compares.
  const content = { event, fromUserId: from, fromName, ...more }
  notify(world, to, { type: 'SOCIAL', title: TITLES[event], content, senderId: from })
}

const readNotices = (event: Event) => (world: World, userId: number, from: number) => {
  for (const notice of unreadOf(world, userId, from, event)) notice.isRead = true
}
export const markMessageNoticesRead = readNotices('DIRECT_MESSAGE')
export const markRequestNoticesRead = readNotices('FRIEND_REQUEST')
