import type { ChatAttachment, DirectMessage, MessageKind, ReferenceKind } from '../../src/lib/api/talk.ts'
import type { Reactions } from '../talk/reactions.ts'
import { worldPart, type World } from '../world.ts'
import type { Signup } from './signups.ts'

/** The messages in the teams' discussions */

/** Cards that a message may show besides its words */
const CARDS = [
  'ai',
  'sticker',
  'location',
  'segmentPb',
  'segment',
  'statusCard',
  'forward',
  'thought',
] as const
type Cards = Partial<Pick<DirectMessage, (typeof CARDS)[number]>>
export const cardsOf = (message: Cards) =>
  Object.fromEntries(CARDS.map((card) => [card, message[card]])) as Cards

export interface Message extends Cards {
  id: number
  teamId: number
  authorId: number
  kind: MessageKind
  body: string | null
  createdAt: string
  editedAt: string | null
  deletedAt: string | null
  pinnedAt: string | null
  clientRequestId: string | null
  attachments: readonly ChatAttachment[]
  reference: { kind: ReferenceKind; id: number } | null
  quotedId: number | null
  /** The people whom it mentions */
  mentions: ReadonlySet<number>
  targetId: number | null
  reactions: Reactions
  signup: Signup | null
  /** The number of its last change; the changes of all messages are counted together. */
  change: number
  /**
   * Only in sample messages: adds figures and cards when somebody first reads the message. Returns false if there is
   * nothing to say, so that the message isn't shown.
   */
  complete?: (message: Message) => boolean
}

export interface TeamDiscussion {
  /** In the order in which they were added, with ascending ids */
  messages: Message[]
  /** By person, the id of the last message that they have read */
  read: Map<number, number>
}

const store = worldPart('team-discussions', () => ({
  talks: new Map<number, TeamDiscussion>(),
  uploads: new Map<number, { teamId: number; userId: number; attachment: ChatAttachment }>(),
  nextId: 1,
  changes: 0,
}))

export function discussionOf(world: World, teamId: number): TeamDiscussion {
  const { talks } = store(world)
  let talk = talks.get(teamId)
  if (!talk) talks.set(teamId, (talk = { messages: [], read: new Map() }))
  return talk
}

export const lastChange = (world: World) => store(world).changes
export function markMessageChanged(world: World, message: Message) {
  message.change = ++store(world).changes
  return message
}

/** Marks a message as changed, and all that quote it, because something that it shows was changed elsewhere. */
export function markMessageAndQuotesChanged(world: World, message: Message) {
  markMessageChanged(world, message)
  for (const answer of discussionOf(world, message.teamId).messages)
    if (answer.quotedId === message.id) markMessageChanged(world, answer)
}

export type NewMessage = Pick<Message, 'teamId' | 'authorId' | 'createdAt'> & Partial<Message>

export function addMessage(world: World, given: NewMessage): Message {
  const message: Message = {
    kind: 'TEXT',
    body: null,
    editedAt: null,
    deletedAt: null,
    pinnedAt: null,
    clientRequestId: null,
    attachments: [],
    reference: null,
    quotedId: null,
    mentions: new Set(),
    targetId: null,
    reactions: new Map(),
    signup: null,
    change: 0,
    ...given,
    id: store(world).nextId++,
  }
  discussionOf(world, given.teamId).messages.push(message)
  return markMessageChanged(world, message)
}

function isComplete(message: Message): boolean {
  const { complete } = message
  if (!complete) return true
  delete message.complete
  const saysSomething = complete(message)
  if (!saysSomething) message.complete = () => false
  return saysSomething
}

/** The first or last messages that are wanted, at most `limit` */
export function firstOrLastMessages(
  messages: readonly Message[],
  limit: number,
  from: 'start' | 'end',
  isWanted: (message: Message) => boolean = () => true,
): Message[] {
  const taken: Message[] = []
  const step = from === 'end' ? -1 : 1
  for (let at = from === 'end' ? messages.length - 1 : 0; messages[at] && taken.length < limit; at += step)
    if (isWanted(messages[at]!) && isComplete(messages[at]!)) taken.push(messages[at]!)
  return from === 'end' ? taken.reverse() : taken
}

export function messageIn(world: World, teamId: number, id: unknown): Message | undefined {
  const message = discussionOf(world, teamId).messages.find((one) => one.id === id)
  return message && isComplete(message) ? message : undefined
}

// ---- Files for the next message ----

export function saveDiscussionUpload(
  world: World,
  teamId: number,
  userId: number,
  attachment: ChatAttachment,
) {
  store(world).uploads.set(attachment.id, { teamId, userId, attachment })
  return { ...attachment, teamId }
}

/** The files that the sender uploaded for this team, in the order of `ids`; null if an id isn't one of theirs */
export function uploadsOf(
  world: World,
  teamId: number,
  userId: number,
  ids: readonly unknown[],
): ChatAttachment[] | null {
  const found = ids.map((id) => store(world).uploads.get(id as number))
  return found.every((one) => one?.teamId === teamId && one.userId === userId)
    ? found.map((one) => one!.attachment)
    : null
}
