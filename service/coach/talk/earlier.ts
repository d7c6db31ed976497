import { setImmediate as othersTurn } from 'node:timers/promises'
import type { MessageRecord } from '../../../src/lib/api/coach.ts'
import { momentMillis } from '../../../src/lib/time.ts'
import { sampleId } from '../../people.ts'
import { parseDurationSeconds } from '../../../src/lib/durations.ts'
import type { Activity } from '../../runs/activity.ts'
import { diaryOf, prepareHistory } from '../../training/diary.ts'
import { createWorld, type World } from '../../world.ts'
import { newConversation, newMessageId, type Conversation } from '../conversation.ts'
import { exchangeFor, recordOfReply, recordsOfStep } from '../answer.ts'
import type { Exchange } from '../exchange.ts'
import { isRace, repsOf } from '../../figures/which-run.ts'
import { glanceAt, latestRun, runsOfDays, type Run } from '../../figures/glance.ts'
import { scriptWithId, titleFor } from '../texts/scripts.ts'

/** What some sample runners asked the coach before this world began. He answers from what he could see then. */

export interface EarlierQuestion {
  at: number
  question: string
}

const MINUTE = 60_000

/** The time `minutes` after a run ended, in milliseconds since 1970 */
const after = ({ activity }: Run, minutes: number) => {
  const { trainResult, summary } = activity.item
  return momentMillis(trainResult.date) + parseDurationSeconds(summary?.totalTime) * 1000 + minutes * MINUTE
}

/** Old answers store their sources without the quotes, which are looked up on request. */
const withoutDigests = ({ sources = [], ...message }: MessageRecord): MessageRecord => ({
  ...message,
  sources: sources!.map((source) => ({ ...source, digest: null })),
})

const iso = (at: number) => new Date(at).toISOString()

function beginConversation(world: World, userId: number, asked: readonly EarlierQuestion[]): Conversation {
  const [first] = asked as [EarlierQuestion]
  return newConversation(world, userId, {
    title: titleFor(first.question),
    titleSource: 'AUTO_GENERATED',
    titleGeneratedAt: iso(first.at),
    createdAt: iso(first.at),
    updatedAt: iso(asked.at(-1)!.at),
    mayRead: true,
  })
}

/** Answers a question as the coach would have done at that moment, and stores both. */
export function addEarlierExchange(
  world: World,
  conversation: Conversation,
  { at, question }: EarlierQuestion,
): Exchange {
  const createdAt = iso(at)
  const message = { id: newMessageId(world), role: 'USER' as const, content: question, createdAt }
  const exchange = exchangeFor(world, conversation, { message }, new Date(at))
  conversation.messages.push(
    message,
    ...exchange.steps.flatMap((step) => recordsOfStep(world, step, createdAt)),
    withoutDigests(recordOfReply(world, exchange, createdAt)),
  )
  return exchange
}

export function createEarlierConversation(
  world: World,
  userId: number,
  asked: readonly EarlierQuestion[],
): Conversation {
  const conversation = beginConversation(world, userId, asked)
  for (const one of asked) addEarlierExchange(world, conversation, one)
  return conversation
}

// ---- `runner`: a few conversations, each after a certain run ----

function fewTalks(world: World, userId: number): Talk[] {
  const glance = glanceAt(world, userId)
  const race = latestRun(glance, isRace)
  const reps = latestRun(glance, (run) => repsOf(run).length > 0 && run.day < glance.today)
  const easy = latestRun(glance, (run) => run.entry.intensity === 'aerobic' && run.day < (race?.day ?? ''))
  const about = (run: Run | undefined, ...questions: string[]) =>
    run ? [{ asked: questions.map((question, place) => ({ at: after(run, 50 + 7 * place), question })) }] : []
  return [
    ...about(reps, '上次间歇跑得怎么样', '组间歇多久'),
    ...about(race, '这场比赛跑得怎么样、从哪公里开始掉', '赛后怎么恢复'),
    ...about(easy, '轻松跑多慢才对', '心率区间怎么看', '现在能跑多快'),
  ]
}

// ---- `veteran`: a single long one ----

const MANY = 300

/** What `veteran` often asks instead of 今天跑得怎么样 */
const smallTalk = [
  'sore',
  'compare',
  'spacing',
  'sleep',
  'progress',
  'strength',
  'load',
  'shoes-worn',
  'this-week',
  'easy-pace',
  'long-run',
  'cadence',
  'next-session',
].map((id) => scriptWithId(id).asked[0]!)

function questionAfter(run: Run, place: number): string {
  if (isRace(run)) return '上场比赛复盘'
  if (repsOf(run).length) return '上次间歇跑得怎么样'
  return place % 2 ? smallTalk[(place >> 1) % smallTalk.length]! : '今天跑得怎么样'
}

function longTalk(world: World, userId: number): Talk[] {
  const runs = runsOfDays(glanceAt(world, userId), 500).slice(-MANY)
  const asked = runs.map((run, place) => ({ at: after(run, 40), question: questionAfter(run, place) }))
  return [{ asked, title: '跑完聊几句', titleSource: 'MANUAL' }]
}

// ---- Shared by all worlds ----

interface Talk extends Partial<Pick<Conversation, 'title' | 'titleSource'>> {
  asked: EarlierQuestion[]
}

const talksOf = new Map([
  [sampleId.runner, fewTalks],
  [sampleId.veteran, longTalk],
])

interface Earlier {
  conversations: Conversation[]
  /** Generates the missing answers while it is iterated, one at a time */
  rest: Iterable<void>
}

function* makeUp(world: World, userId: number, conversations: Conversation[]) {
  for (const { asked, ...titled } of talksOf.get(userId)?.(world, userId) ?? []) {
    const conversation = { ...beginConversation(world, userId, asked), ...titled }
    conversations.push(conversation)
    for (const one of asked) yield void addEarlierExchange(world, conversation, one)
  }
}

/** By the activities with which a runner's diary begins; worlds may share them. */
const known = new WeakMap<readonly Activity[], Earlier>()

/** Generated in a separate world, because the coach couldn't know then what has happened in this one since. */
function earlierOf(world: World, userId: number): Earlier {
  const { given, begunAt } = diaryOf(world, userId)
  let earlier = known.get(given)
  if (!earlier) {
    const untouched = createWorld()
    untouched.clockOffset = begunAt - Date.now()
    const conversations: Conversation[] = []
    known.set(given, (earlier = { conversations, rest: makeUp(untouched, userId, conversations) }))
  }
  return earlier
}

export function earlierConversations(world: World, userId: number): Conversation[] {
  const { conversations, rest } = earlierOf(world, userId)
  for (const _ of rest);
  return conversations.map(({ id: _, messages, cards, ...conversation }) => ({
    ...newConversation(world, userId, conversation),
    messages: messages.map((message) => ({ ...message, id: newMessageId(world) })),
    cards: new Map(cards),
    desk: [],
    feedback: new Map(),
  }))
}

/** Hundreds of answers take a while to generate; meanwhile the service answers other requests. */
export async function prepareEarlierConversations(world: World, userId: number) {
  await prepareHistory(world, userId)
  // oxlint-disable-next-line no-await-in-loop -- that is what it is for
  for (const _ of earlierOf(world, userId).rest) await othersTurn()
}
