import type { AppNotification } from '../src/lib/api/notifications.ts'
import type { NoticeType } from '../src/inbox/notices/kinds.ts'
import { asksForAnswer } from '../src/inbox/notices/notice.ts'
import { worldPart, type World } from './world.ts'

export type NewNotice = Pick<AppNotification, 'title' | 'content'> & { type: NoticeType; senderId?: number }

interface Inbox {
  /** Unsorted. Notices with a future date appear when their time comes. */
  notices: AppNotification[]
  readUpdates: Set<string>
}

/** Lower ids belong to the sample notices. */
const FIRST_ID = 1001

const inboxes = worldPart('inboxes', () => ({ byPerson: new Map<number, Inbox>(), nextId: FIRST_ID }))

export function inboxOf(world: World, userId: number): Inbox {
  const { byPerson } = inboxes(world)
  let inbox = byPerson.get(userId)
  if (!inbox) byPerson.set(userId, (inbox = { notices: [], readUpdates: new Set() }))
  return inbox
}

/**
 * Nobody gets a notice about what they did themselves. Titles use plain terms; the client replaces them for runners who
 * chose the themed ones.
 */
export function notify(world: World, userId: number, notice: NewNotice) {
  if (notice.senderId === userId) return
  const createdAt = world.now().toISOString()
  const id = inboxes(world).nextId++
  inboxOf(world, userId).notices.push({ ...notice, id, isRead: false, createdAt, sortAt: createdAt })
}

/** Removes notices whose subject is gone, such as a deleted account or message. */
export function dropNotices(world: World, isOver: (notice: AppNotification) => boolean) {
  for (const inbox of inboxes(world).byPerson.values())
    inbox.notices = inbox.notices.filter((notice) => !isOver(notice))
}

/** Notices that wait for an answer come first, however old they are, then all others; both with the newest first. */
export function noticesOf(world: World, userId: number): AppNotification[] {
  const now = world.now().toISOString()
  return inboxOf(world, userId)
    .notices.filter(({ createdAt }) => createdAt <= now)
    .sort(
      (one, other) =>
        Number(asksForAnswer(other)) - Number(asksForAnswer(one)) ||
        other.createdAt.localeCompare(one.createdAt) ||
        other.id - one.id,
    )
}

export function markAllNoticesRead(world: World, userId: number) {
  for (const notice of noticesOf(world, userId)) notice.isRead ||= !asksForAnswer(notice)
}

/** Marks an invitation or a join request as read in every inbox, because it is settled. */
export function markQuestionAnswered(
  world: World,
  type: NoticeType,
  field: 'id' | 'requestId',
  answered: number,
) {
  for (const { notices } of inboxes(world).byPerson.values())
    for (const notice of notices)
      if (notice.type === type && typeof notice.content === 'object' && notice.content?.[field] === answered)
        notice.isRead = true
}
