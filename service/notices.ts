import type { AppNotification } from '../src/lib/api/notifications.ts'
import { sampleId } from './people.ts'
import { worldPart, type World } from './world.ts'

type Notice = Pick<AppNotification, 'type' | 'title' | 'content'> & { senderId?: number }

interface Inbox {
  /** Newest first */
  notices: AppNotification[]
  readUpdates: Set<string>
}

const HOUR = 3_600_000

const inboxes = worldPart('inboxes', () => ({ byPerson: new Map<number, Inbox>(), nextId: 1 }))

export function inboxOf(world: World, userId: number): Inbox {
  const { byPerson } = inboxes(world)
  let inbox = byPerson.get(userId)
  if (!inbox) {
    byPerson.set(userId, (inbox = { notices: [], readUpdates: new Set() }))
    if (userId === sampleId.runner) fillRunnersInbox(world)
  }
  return inbox
}

/** Tells a person that something happened; titles stand in the plain words. */
export function notify(world: World, userId: number, notice: Notice, hoursAgo = 0): AppNotification {
  const createdAt = new Date(world.now().getTime() - hoursAgo * HOUR).toISOString()
  const added = { ...notice, id: inboxes(world).nextId++, isRead: false, createdAt, sortAt: createdAt }
  inboxOf(world, userId).notices.unshift(added)
  return added
}

function fillRunnersInbox(world: World) {
  const content = { event: 'FRIEND_ACCEPTED', fromUserId: sampleId.friend, fromName: '沈南星' }
  const accepted = notify(
    world,
    sampleId.runner,
    { type: 'SOCIAL', title: '好友申请已通过', content, senderId: sampleId.friend },
    24 * 40,
  )
  accepted.isRead = true
  notify(world, sampleId.runner, { type: 'PLAN_READY', title: '训练计划排好了', content: {} }, 20)
}

/** An invitation to a team waits for its answer, read or not. */
const awaitsAnswer = ({ type, content }: AppNotification) =>
  type === 'TEAM_INVITATION' && !(typeof content === 'object' && content?.trainSetId)

export function readAll({ notices }: Inbox) {
  for (const notice of notices) notice.isRead ||= !awaitsAnswer(notice)
}
