import type {
  DirectMessage,
  MessageKind,
  MessageReplyRef,
  SharedActivitySummary,
  SharedPlanSummary,
} from '../../src/lib/api/talk.ts'
import { toDateKey } from '../../src/lib/time.ts'
import { directMessagePreview } from '../../src/talk/message-texts.ts'
import { areFriends } from '../friendships.ts'
import { thoughtCardFor } from '../library/thoughts/records.ts'
import { people } from '../people.ts'
import type { Activity } from '../runs/activity.ts'
import { activityCard, canSeeRun, findActivity, segmentCardNow, statusCardNow } from '../talk/cards.ts'
import { registerForwarding } from '../talk/forwarding.ts'
import { reactionsFor, type Reactions } from '../talk/reactions.ts'
import { changeDetector } from '../talk/shown-changes.ts'
import { stretchNow } from '../talk/stretches.ts'
import { isWithdrawn, sessionWithId } from '../teams/sessions.ts'
import { teamsOf } from '../teams/teams.ts'
import { worldPart, type World } from '../world.ts'

/** The messages between two people */

/** What a message can contain besides text */
type Carried = Partial<
  Pick<
    DirectMessage,
    | 'attachments'
    | 'sticker'
    | 'ai'
    | 'forward'
    | 'location'
    | 'segmentPb'
    | 'segment'
    | 'statusCard'
    | 'activity'
    | 'thought'
    | 'inviteAt'
    | 'invitePlace'
    | 'inviteDistanceKm'
    | 'inviteResponse'
  >
>

export interface StoredMessage extends Carried {
  id: number
  from: number
  to: number
  kind: MessageKind
  body: string | null
  clientRequestId: string
  createdAt: string
  readAt: string | null
  isRecalled: boolean
  reactions: Reactions
  /** What it replies to: the id of an earlier message between the two, or a message of a team's discussion */
  answers: number | MessageReplyRef | null
  /** The session that it shares */
  planId?: number
  /**
   * All changes to messages are numbered; this is the number of this message's latest change. Clients ask for messages
   * with a higher number than they know.
   */
  revision: number
}

const store = worldPart('direct-messages', () => ({ all: [] as StoredMessage[], nextId: 1, revision: 0 }))

export type NewMessage = Pick<StoredMessage, 'from' | 'to' | 'kind'> &
  Partial<Omit<StoredMessage, 'id' | 'revision'>>

export function saveMessage(world: World, said: NewMessage): StoredMessage {
  const { all } = store(world)
  const message: StoredMessage = {
    body: null,
    clientRequestId: '',
    createdAt: world.now().toISOString(),
    readAt: null,
    isRecalled: false,
    reactions: new Map(),
    answers: null,
    ...said,
    id: store(world).nextId++,
    revision: ++store(world).revision,
  }
  all.push(message)
  return message
}

export function changeMessage(
  world: World,
  message: StoredMessage,
  changes: Partial<StoredMessage> = {},
): StoredMessage {
  return Object.assign(message, changes, { revision: ++store(world).revision })
}

/** Marks a message and the replies to it as changed, because what it shows was changed elsewhere. */
function changeShown(world: World, message: StoredMessage) {
  changeMessage(world, message)
  for (const answer of messagesBetween(world, message.from, message.to))
    if (answer.answers === message.id) changeMessage(world, answer)
}

/** Questions that follow the coach's answer in the message no longer show its beginning, either. */
export function recallMessage(world: World, message: StoredMessage): StoredMessage {
  for (const next of messagesBetween(world, message.from, message.to))
    if (next.ai?.followUpOf === message.id)
      changeMessage(world, next, { ai: Object.assign(next.ai, { followUpPreview: null }) })
  return changeMessage(world, message, { isRecalled: true })
}

/**
 * Private replies to a message of a team's discussion show its beginning, also after it was edited or withdrawn there.
 * `preview` is null if it was withdrawn.
 */
export function changeQuotes(world: World, discussionMessageId: number, preview: string | null) {
  for (const reply of store(world).all) {
    const { answers } = reply
    if (typeof answers === 'object' && answers?.id === discussionMessageId)
      changeMessage(world, reply, { answers: { ...answers, preview, deleted: preview === null } })
  }
}

const runIn = ({ activity, segment }: StoredMessage) => activity ?? segment?.activity

export const revisionNow = (world: World) => store(world).revision

const isBetween = ({ from, to }: StoredMessage, one: number, other: number) =>
  (from === one && to === other) || (from === other && to === one)

/** The oldest first */
export const messagesBetween = (world: World, one: number, other: number): StoredMessage[] =>
  store(world).all.filter((message) => isBetween(message, one, other))

/** Finds a message by the id that the sender's client gave it. */
export const messageWithRequestId = (
  world: World,
  from: number,
  to: number,
  clientRequestId: unknown,
): StoredMessage | undefined =>
  clientRequestId
    ? messagesBetween(world, from, to).find(
        (message) => message.from === from && message.clientRequestId === clientRequestId,
      )
    : undefined

/** Only finds messages that `userId` has sent or received. */
export const messageWithId = (world: World, userId: number, id: number): StoredMessage | undefined =>
  store(world).all.find((message) => message.id === id && (message.from === userId || message.to === userId))

/** Everybody who has sent this runner a message or received one from them */
export const chatPartnersOf = (world: World, userId: number): Set<number> =>
  new Set(store(world).all.flatMap(({ from, to }) => (from === userId ? [to] : to === userId ? [from] : [])))

export const invitesOf = (world: World, userId: number): StoredMessage[] =>
  store(world).all.filter(
    ({ kind, from, to, isRecalled }) =>
      kind === 'RUN_INVITE' && !isRecalled && (from === userId || to === userId),
  )

// ---- Read ----

export const isUnreadBy = (userId: number) => (message: StoredMessage) =>
  message.to === userId && !message.readAt && !message.isRecalled

/** Marks messages to `userId` up to `revision` as read. True if some were unread before and none is now. */
export function markReadUpTo(world: World, userId: number, other: number, revision: number) {
  const readAt = world.now().toISOString()
  const unread = messagesBetween(world, userId, other).filter(isUnreadBy(userId))
  const seen = unread.filter((message) => message.revision <= revision)
  for (const message of seen) changeMessage(world, message, { readAt })
  return seen.length > 0 && seen.length === unread.length
}

// ---- As one of the two sees it ----

const RECALL_MS = 2 * 60_000
export const isWithinRecallTime = (world: World, { createdAt }: StoredMessage): boolean =>
  world.now().getTime() - Date.parse(createdAt) < RECALL_MS

function answeredBy(world: World, viewerId: number, { answers }: StoredMessage): MessageReplyRef | null {
  if (typeof answers !== 'number') return answers
  const answered = messageWithId(world, viewerId, answers)
  if (!answered) return null
  const { id, from: senderId, kind, isRecalled: deleted } = answered
  const preview = directMessagePreview({ ...shown(world, viewerId, answered), mine: false })
  return { id, senderId, kind, deleted, preview: deleted ? null : preview }
}

interface Found {
  ownerId: number
  activity: Activity
}

/** Whether the run's owner has sent it to the other person without recalling it, and the two are still friends */
export const isRunSharedInChat = (world: World, one: number, other: number, { ownerId, activity }: Found) =>
  areFriends(world, one, other) &&
  messagesBetween(world, one, other).some(
    (said) =>
      said.from === ownerId && !said.isRecalled && said.activity?.activityId === activity.item.trainResult.id,
  )

/** The run that a message shows, as a whole or in part; null if there is none, or if this person can't see it */
export function runInMessage(world: World, userId: number, message: StoredMessage): Activity | null {
  const { from, to } = message
  const found = findActivity(world, runIn(message)?.activityId)
  if (!found || found.ownerId === userId) return found?.activity ?? null
  const isPrivate = found.activity.item.trainResult.visibility === 'PRIVATE'
  const isOpen =
    !isPrivate &&
    (isRunSharedInChat(world, from, to, found) || canSeeRun(world, userId, found.ownerId, found.activity))
  return isOpen ? found.activity : null
}

/** The run as it is now, because its runner may have cut off the way home since */
function runCardFor(world: World, viewerId: number, message: StoredMessage): SharedActivitySummary | null {
  const run = runInMessage(world, viewerId, message)
  return run && activityCard(world, run, runIn(message)?.teamId)
}

/** The session as it is now; null for people outside its team */
function planFor(world: World, viewerId: number, planId: number): SharedPlanSummary | null {
  const session = sessionWithId(world, planId)
  const team = teamsOf(world, viewerId).find(({ id }) => id === session.teamId)
  if (!team) return null
  const { date, details } = session
  return {
    title: details?.name,
    teamName: team.name,
    date: toDateKey(date),
    cancelled: isWithdrawn(world, session),
  }
}

const hasChanged = changeDetector()

/** Marks messages as changed if the session or runs that they show now look different to one of the two. */
export function markChangedChatCards(world: World, one: number, other: number) {
  for (const message of messagesBetween(world, one, other)) {
    const { from, to, planId, statusCard, segmentPb } = message
    const state = [from, to].map((viewerId) =>
      planId ? planFor(world, viewerId, planId) : runCardFor(world, viewerId, message),
    )
    const cards = [
      statusCard && statusCardNow(world, statusCard),
      segmentPb && segmentCardNow(world, segmentPb),
    ]
    if (hasChanged(message, [...state, ...cards])) changeShown(world, message)
  }
}

/** A message without the one that it replies to, because previews don't show that one */
function shown(world: World, viewerId: number, message: StoredMessage): DirectMessage {
  const { id, from, to, kind, body, clientRequestId, createdAt, readAt, isRecalled, reactions } = message
  const bare = { id, senderId: from, recipientId: to, kind, createdAt, readAt }
  const mine = from === viewerId
  const own = { mine, clientRequestId: mine ? clientRequestId : '' }
  // A recalled message has no content any more.
  if (isRecalled) return { ...bare, ...own, body: null, deleted: true }
  const { attachments, sticker, ai, forward, location, segmentPb, segment, statusCard } = message
  const run = runInMessage(world, viewerId, message)
  const { thought, activity, planId, inviteAt, invitePlace, inviteDistanceKm, inviteResponse } = message
  return {
    ...bare,
    ...own,
    body,
    deleted: false,
    recallable: mine && isWithinRecallTime(world, message),
    reactions: reactionsFor(reactions, viewerId),
    attachments,
    sticker,
    ai,
    forward,
    location,
    segmentPb: segmentPb && segmentCardNow(world, segmentPb),
    segment: segment && run && stretchNow(world, segment, run),
    statusCard: statusCard && statusCardNow(world, statusCard),
    thought: thought && thoughtCardFor(world, viewerId, thought.thoughtId!),
    activity: activity && runCardFor(world, viewerId, message),
    plan: planId ? planFor(world, viewerId, planId) : undefined,
    inviteAt,
    invitePlace,
    inviteDistanceKm,
    inviteResponse,
  }
}

export const messageFor = (world: World, viewerId: number, message: StoredMessage): DirectMessage => ({
  ...shown(world, viewerId, message),
  replyTo: message.isRecalled ? null : answeredBy(world, viewerId, message),
})

registerForwarding('DIRECT_MESSAGE', (world, userId, messageId) => {
  const message = messageWithId(world, userId, messageId)
  if (!message || message.isRecalled) return null
  const peer = message.from === userId ? message.to : message.from
  return {
    message: messageFor(world, userId, message),
    origin: {
      sourceType: 'DIRECT_MESSAGE',
      sourceMessageId: messageId,
      sourcePeerName: people(world).get(peer)?.nickname ?? null,
    },
  }
})
