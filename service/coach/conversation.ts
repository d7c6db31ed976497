import type {
  CoachContextRef,
  MessageFeedback,
  MessageRecord,
  SourceScope,
  TitleSource,
} from '../../src/lib/api/coach.ts'
import type { DateKey } from '../../src/lib/time.ts'
import { worldPart, type World } from '../world.ts'
import type { ParsedQuestion } from '../figures/parsed-question.ts'
import type { Complaint } from '../figures/complaint.ts'
import type { DeskSource } from './desk/desk.ts'
import type { Exchange } from './exchange.ts'

/** What a question card about the runner's body quotes, and when it was shown */
export interface DangerCard {
  danger: Complaint
  shownAt: number
}

/** A conversation as the service stores it */
export interface Conversation {
  id: number
  userId: number
  title: string
  titleSource: TitleSource
  titleGeneratedAt: string | null
  createdAt: string
  /** The time of the last message, or of the beginning if there is none */
  updatedAt: string
  contextRef: CoachContextRef | null
  messages: MessageRecord[]
  /** The books and passages on its reading desk */
  desk: DeskSource[]
  sourceScope: SourceScope
  /** Whether the coach may look at the runner's records; null if that isn't decided yet */
  mayRead: boolean | null
  /** The coach's question cards by their ids, each with the question that led to it, or the danger that it is about */
  cards: Map<string, { form: string; question: string; about?: DangerCard }>
  /** General advice about a recent topic, which can become a note */
  principle: string | null
  /** What follow-up questions refer to: a question, its script and the answer */
  before: {
    parsed: ParsedQuestion
    script: string
    said: string
    /** Somebody else's danger or dizziness, and the day on which the runner reported it */
    danger?: { script: string; day: DateKey } | null
  } | null
  /** What was left of the last answer if it was stopped */
  unsaid: Exchange | null
  feedback: Map<string, MessageFeedback>
}

const ids = worldPart('coach-ids', () => ({ conversation: 9001, message: 1 }))

export const newMessageId = (world: World) => `coach-${ids(world).message++}`

export function newConversation(
  world: World,
  userId: number,
  given: Partial<Conversation> = {},
): Conversation {
  const now = world.now().toISOString()
  return {
    id: ids(world).conversation++,
    userId,
    title: 'New Conversation',
    titleSource: 'AUTO_PLACEHOLDER',
    titleGeneratedAt: null,
    createdAt: now,
    updatedAt: now,
    contextRef: null,
    messages: [],
    desk: [],
    sourceScope: 'BOOK_AND_TRAINING',
    mayRead: null,
    cards: new Map(),
    principle: null,
    before: null,
    unsaid: null,
    feedback: new Map(),
    ...given,
  }
}
