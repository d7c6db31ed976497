import type { AppNotification } from '../src/lib/api/notifications.ts'
import { worldPart, type World } from './world.ts'

type Notice = Pick<AppNotification, 'type' | 'title' | 'content'> & { senderId?: number }

interface Inbox {
  /** In no order; what lies ahead is told when its time comes. */
  notices: AppNotification[]
  readUpdates: Set<string>
}

/** Those that the sample people have from before stand below. */
const FIRST_ID = 1001

const inboxes = worldPart('inboxes', () => ({ byPerson: new Map<number, Inbox>(), nextId: FIRST_ID }))

export function inboxOf(world: World, userId: number): Inbox {
  const { byPerson } = inboxes(world)
  let inbox = byPerson.get(userId)
  if (!inbox) byPerson.set(userId, (inbox = { notices: [], readUpdates: new Set() }))
  return inbox
}

/** Tells a person that something happened; titles stand in the plain words. Nobody is told what they did themselves. */
export function notify(world: World, userId: number, notice: Notice) {
  if (notice.senderId === userId) return
  const createdAt = world.now().toISOString()
  const id = inboxes(world).nextId++
  inboxOf(world, userId).notices.push({ ...notice, id, isRead: false, createdAt, sortAt: createdAt })
}

/** Invitations and requests wait for their answer, however old they are. */
const ASKING = ['TEAM_INVITATION', 'TEAM_JOIN_REQUEST', 'TRAIN']
const awaitsAnswer = ({ type, isRead }: AppNotification) => !isRead && ASKING.includes(type)

/** Whoever has closed the account is spoken of no more. */
export function dropNotices(world: World, isOver: (notice: AppNotification) => boolean) {
  for (const inbox of inboxes(world).byPerson.values())
    inbox.notices = inbox.notices.filter((notice) => !isOver(notice))
}

/** What waits for an answer lies on top, the rest below it as it came, the newest first. */
export function noticesOf(world: World, userId: number): AppNotification[] {
  const now = world.now().toISOString()
  return inboxOf(world, userId)
    .notices.filter(({ createdAt }) => createdAt <= now)
    .sort(
      (one, other) =>
        Number(awaitsAnswer(other)) - Number(awaitsAnswer(one)) ||
        other.createdAt.localeCompare(one.createdAt) ||
        other.id - one.id,
    )
}

export function readAll(world: World, userId: number) {
  for (const notice of noticesOf(world, userId)) notice.isRead ||= !awaitsAnswer(notice)
}

/** The question was answered, by whomever and wherever: it asks nobody any more. */
export function settle(world: World, type: string, field: 'id' | 'requestId', answered: number) {
  for (const { notices } of inboxes(world).byPerson.values())
    for (const notice of notices)
      if (notice.type === type && typeof notice.content === 'object' && notice.content?.[field] === answered)
        notice.isRead = true
}
