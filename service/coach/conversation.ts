import type {
  CoachContextRef,
  FormAnswerEntry,
  MessageFeedback,
  MessageRecord,
  SourceScope,
  TitleSource,
} from '../../src/lib/api/coach.ts'
import { worldPart, type World } from '../world.ts'
import type { DeskSource } from './desk.ts'
import type { Exchange } from './exchange.ts'
import type { Period } from '../figures/periods.ts'
import type { Wish } from './reading/change.ts'
import type { FigureAsked } from './reading/figure-asked.ts'
import { scriptWithId } from './scripts.ts'

/** A conversation as the service keeps it */
export interface Conversation {
  id: number
  userId: number
  title: string
  titleSource: TitleSource
  titleGeneratedAt: string | null
  createdAt: string
  /** Of the last message */
  updatedAt: string
  contextRef: CoachContextRef | null
  messages: MessageRecord[]
  /** What lies on the reading desk */
  desk: DeskSource[]
  sourceScope: SourceScope
  /** Whether the coach may look at the runner's records; null before he has asked */
  mayRead: boolean | null
  /** How often each script has answered */
  turns: Map<string, number>
  /** The question cards that he handed over, by their ids, each with the question that led to it, what was answered, and what before that */
  cards: Map<
    string,
    {
      form: string
      question: string
      told?: readonly FormAnswerEntry[]
      former?: readonly FormAnswerEntry[]
    }
  >
  /** What he said last that holds for everybody */
  principle: string | null
  /** The question that is talked of, in full */
  asked: string | null
  /** The figure that was asked for last, where what followed changed it, with the question that it began from */
  figure: { from: string; asked: FigureAsked; whole: FigureAsked; former: Period | null } | null
  /** The answers that told of a run or of a time, the latest first: 那时候心率多少 may go back to them. */
  figuresTold: readonly { question: string; topic: string; answer: string }[]
  /** What was wanted of the plan last */
  wishes: readonly Wish[]
  /** The script that answered last */
  topic: string | null
  /** Those that answered before it, the latest first: 要酸几天 may go back to them. */
  formerTopics: string[]
  /** What he was still going to do and say when he was last stopped */
  unsaid: Exchange | null
  feedback: Map<string, MessageFeedback>
}

/** All that he has said, the latest first */
export const answersSaid = ({ messages }: Pick<Conversation, 'messages'>): string[] =>
  messages.flatMap(({ role, content }) => (role === 'ASSISTANT' && content ? content : [])).reverse()

const [notCaught] = scriptWithId('not-caught').answers[0]!.say

/** What goes on does so from the last thing that was told, and not from 这句我没接住. */
export const lastAnswer = (conversation: Pick<Conversation, 'messages'>): string =>
  answersSaid(conversation).find((one) => !one.startsWith(notCaught!)) ?? ''

type TalkedOf = Pick<Conversation, 'asked' | 'figure' | 'figuresTold' | 'wishes' | 'topic' | 'formerTopics'>
export const nothingTalkedOf = (): TalkedOf => ({
  asked: null,
  figure: null,
  figuresTold: [],
  wishes: [],
  topic: null,
  formerTopics: [],
})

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
    turns: new Map(),
    cards: new Map(),
    principle: null,
    ...nothingTalkedOf(),
    unsaid: null,
    feedback: new Map(),
    ...given,
  }
}
