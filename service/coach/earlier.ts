import type { MessageRecord } from '../../src/lib/api/chat.ts'
import { momentMillis } from '../../src/lib/time.ts'
import { sampleId } from '../people.ts'
import { parseDurationSeconds } from '../../src/lib/durations.ts'
import type { World } from '../world.ts'
import { newConversation, newMessageId, type Conversation } from './conversation.ts'
import { exchangeFor, recordOfReply, recordsOfStep } from './exchange.ts'
import { isRace, repsOf } from '../figures/which-run.ts'
import { glanceAt, latestRun, runsOfDays, type Run } from '../figures/glance.ts'
import { scriptWithId, titleFor } from './scripts.ts'

/** What the sample runners had asked before this world began. The coach answers from what he could see then. */

export interface Asked {
  at: number
  question: string
}

const MINUTE = 60_000

/** Some time after a run had ended */
const after = ({ activity }: Run, minutes: number) => {
  const { trainResult, summary } = activity.item
  return momentMillis(trainResult.date) + parseDurationSeconds(summary?.totalTime) * 1000 + minutes * MINUTE
}

/** Old answers know what they quoted by its name; the words are looked up when somebody wants them. */
const withoutDigests = ({ sources = [], ...message }: MessageRecord): MessageRecord => ({
  ...message,
  sources: sources!.map((source) => ({ ...source, digest: null })),
})

/** Everything that came of these questions, as it would have then */
export function conversationOf(world: World, userId: number, asked: readonly Asked[]): Conversation {
  const [first] = asked as [Asked]
  const iso = (at: number) => new Date(at).toISOString()
  const conversation = newConversation(world, userId, {
    title: titleFor(first.question),
    titleSource: 'AUTO_GENERATED',
    titleGeneratedAt: iso(first.at),
    createdAt: iso(first.at),
    updatedAt: iso(asked.at(-1)!.at),
    mayRead: true,
  })
  for (const { at, question } of asked) {
    const createdAt = iso(at)
    const message = { id: newMessageId(world), role: 'USER' as const, content: question, createdAt }
    const exchange = exchangeFor(world, conversation, { message }, new Date(at))
    conversation.messages.push(
      message,
      ...exchange.steps.flatMap((step) => recordsOfStep(world, step, createdAt)),
      withoutDigests(recordOfReply(world, exchange, createdAt)),
    )
  }
  return conversation
}

// ---- The runner: a few, each with an occasion ----

function fewConversations(world: World, userId: number): Conversation[] {
  const glance = glanceAt(world, userId)
  const race = latestRun(glance, isRace)
  const reps = latestRun(glance, (run) => repsOf(run).length > 0 && run.day < glance.today)
  const easy = latestRun(glance, (run) => run.entry.intensity === 'aerobic' && run.day < (race?.day ?? ''))
  const about = (run: Run | undefined, ...questions: string[]) =>
    run ? [questions.map((question, place) => ({ at: after(run, 50 + 7 * place), question }))] : []
  return [
    ...about(reps, '上次间歇跑得怎么样', '组间歇多久'),
    ...about(race, '这场比赛跑得怎么样、从哪公里开始掉', '赛后怎么恢复'),
    ...about(easy, '轻松跑多慢才对', '心率区间怎么看', '现在能跑多快'),
  ].map((asked) => conversationOf(world, userId, asked))
}

// ---- The veteran: one that never ended ----

const MANY = 300

/** What he asks on other days than that it went so and so */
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
].map((id) => scriptWithId(id).examples[0]!)

function questionAfter(run: Run, place: number): string {
  if (isRace(run)) return '上场比赛复盘'
  if (repsOf(run).length) return '上次间歇跑得怎么样'
  return place % 2 ? smallTalk[(place >> 1) % smallTalk.length]! : '今天跑得怎么样'
}

function longConversation(world: World, userId: number): Conversation {
  const runs = runsOfDays(glanceAt(world, userId), 500).slice(-MANY)
  const asked = runs.map((run, place) => ({ at: after(run, 40), question: questionAfter(run, place) }))
  return { ...conversationOf(world, userId, asked), title: '跑完聊几句', titleSource: 'MANUAL' }
}

export function earlierConversations(world: World, userId: number): Conversation[] {
  if (userId === sampleId.runner) return fewConversations(world, userId)
  return userId === sampleId.veteran ? [longConversation(world, userId)] : []
}
