import type { ChatAttachment, DirectMessage, MessageKind, ReferenceKind } from '../../src/lib/api/talk.ts'
import type { Reactions } from '../talk/reactions.ts'
import { worldPart, type World } from '../world.ts'
import type { Signup } from './signups.ts'

/** What the teams have said to each other */

/** What a message may show besides its words */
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
  /** Whom it calls by name */
  mentions: ReadonlySet<number>
  targetId: number | null
  reactions: Reactions
  signup: Signup | null
  /** The number of its last change, among those of all messages */
  change: number
  /** Of the written talk: its figures are looked up when somebody reads it. False where there is nothing to say. */
  complete?: (message: Message) => boolean
}

export interface Talk {
  /** As they came; ids ascend with time. */
  messages: Message[]
  /** By person, the last message that they have read */
  read: Map<number, number>
}

const book = worldPart('team-discussions', () => ({
  talks: new Map<number, Talk>(),
  uploads: new Map<number, { teamId: number; userId: number; attachment: ChatAttachment }>(),
  nextId: 1,
  changes: 0,
}))

export function talkOf(world: World, teamId: number): Talk {
  const { talks } = book(world)
  let talk = talks.get(teamId)
  if (!talk) talks.set(teamId, (talk = { messages: [], read: new Map() }))
  return talk
}

export const lastChange = (world: World) => book(world).changes
export function touch(world: World, message: Message) {
  message.change = ++book(world).changes
  return message
}

/** What it shows has changed elsewhere; who answers it shows that, too. */
export function touchShown(world: World, message: Message) {
  touch(world, message)
  for (const answer of talkOf(world, message.teamId).messages)
    if (answer.quotedId === message.id) touch(world, answer)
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
    id: book(world).nextId++,
  }
  talkOf(world, given.teamId).messages.push(message)
  return touch(world, message)
}

function isComplete(message: Message): boolean {
  const { complete } = message
  if (!complete) return true
  delete message.complete
  const saysSomething = complete(message)
  if (!saysSomething) message.complete = () => false
  return saysSomething
}

/** The last or the first so many of those that are wanted */
export function take(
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
  const message = talkOf(world, teamId).messages.find((one) => one.id === id)
  return message && isComplete(message) ? message : undefined
}

// ---- Files for the next message ----

export function keepUpload(world: World, teamId: number, userId: number, attachment: ChatAttachment) {
  book(world).uploads.set(attachment.id, { teamId, userId, attachment })
  return { ...attachment, teamId }
}

/** Of whoever sends them, in their order; null if one isn't theirs */
export function uploadsOf(
  world: World,
  teamId: number,
  userId: number,
  ids: readonly unknown[],
): ChatAttachment[] | null {
  const found = ids.map((id) => book(world).uploads.get(id as number))
  return found.every((one) => one?.teamId === teamId && one.userId === userId)
    ? found.map((one) => one!.attachment)
    : null
}
