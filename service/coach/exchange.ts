import { randomUUID } from 'node:crypto'
import type { FormAnswerEntry, MessageRecord, ToolCall } from '../../src/lib/api/coach.ts'
import type { ChatTurnRequest } from '../../src/lib/api/coach-stream.ts'
import type { World } from '../world.ts'
import { replyTo, type Asked, type Reply } from './answers.ts'
import { handOverPicture } from './drawing.ts'
import { newMessageId, type Conversation } from './conversation.ts'
import { situations } from './figures.ts'
import { activitiesOf, glanceAt, type Glance } from '../figures/glance.ts'
import { todayOf } from '../people.ts'
import { manner } from './manner.ts'
import { namesTeammate } from './mentions.ts'
import { courseOf, isIll } from './reading/body.ts'
import { cardAnswers } from './reading/card-answers.ts'
import { inFull } from './reading/follow-up.ts'
import { figureSaid } from './reading/one-figure.ts'
import { plain } from './reading/plain.ts'
import { readDesk, sayBeside, sayFromDesk, type DeskReading } from './desk-answers.ts'
import { citedIn, sourceOf } from './passages.ts'
import {
  isSameQuestion,
  isSure,
  isUrgent,
  knownByHeart,
  questionForms,
  questionsIn,
  scriptFor,
  scriptsFor,
  scriptWithId,
  type Answer,
  type Script,
} from './scripts.ts'
import { subjectOf } from './subject.ts'
import { answerOfTeam, ASKS_OF_TEAM } from './teammates.ts'
import { complaintIn, lastAnswer, questionInFull } from './talk-so-far.ts'
import { toldFor } from './told/index.ts'
import { readTools, type Reading } from './tools.ts'

/** What the coach does and says for one question */

export interface Step {
  thought: string
  calls: (ToolCall & { result: string; expert: string; progress: string[] })[]
}

export interface Exchange {
  /** What he looks at, then what he hands over */
  steps: Step[]
  reply: Reply
  /** All of the text */
  text: string
  /** A large question, at which he doesn't look alone */
  isLarge: boolean
  /** The books that lay before him */
  desk: DeskReading | null
}

// ---- Which script, and what he may look at ----

type Request = Pick<
  ChatTurnRequest,
  'message' | 'formAnswer' | 'skill' | 'depth' | 'routingMode' | 'focusSourceId'
>

const KNOWLEDGE = 'retrieveTrainingKnowledge'
const ONLY_KNOWLEDGE_SKILL = 'library'

const readsRecords = ({ reads = [] }: Script) => reads.some(({ tool }) => tool !== KNOWLEDGE)
/** Who should see a doctor isn't kept waiting by a question. */
const cannotWait = ({ answers }: Script) => /医生|医院|急诊|\b120\b/.test(answers.at(-1)!.say.join())

/** A question that says what he is to go by, as those of the app's own buttons do: 结合我最近的训练, 按我近六周 */
const INVITES = /结合|按这个跑力|(按|看|查|用|和|对照|比较|分析|总结|找出)(我|近|最近|本周|活动|\d)/

interface Plan {
  script: Script
  /** Answers another question that was asked with it */
  also?: Script
  question: string
  answers?: readonly Answer[]
  told?: readonly FormAnswerEntry[]
  mayRead: boolean
}

/** Who says that it hurts or that he is ill hears of that, before any figure or plan. */
const isAboutBody = (question: string) =>
  isIll(question) || ['hurts', 'returns'].includes(courseOf(question) ?? '')

/** 那周末还能去吗, 就慢慢跑两公里: whoever mustn't run asks whether it may be a little. */
const ASKS_WHETHER =
  /(比赛|马拉松|半马|全马).{0,4}怎么办|退赛|(还?能|可以|要不要|该不该|行|敢|想|就|那).{0,10}(跑|练|去|比赛|参加|上课|动)|[跑练去]不[跑练去]|(跑|练|去)(一下|一点|两|慢|短)|没事(吧|了|的)|不去(医院|看)|(要|用)(去|看)(医|大夫)/
/** After a danger nothing that has to do with running, and no other ailment's advice */
const leadsOut = (script: Script, question: string) =>
  !frees(script) &&
  (script.isFirm || script.id === 'fallback' || /跑(?!鞋)|练|赛|课|马拉松|半马|运动|健身/.test(question))
const frees = ({ does = [] }: Script) => does.includes('free') || does.includes('keep')

/** 配速是什么，6 分半算快吗: what is reckoned or looked up answers the first, and the other gets a sentence too. */
function withSecond(
  glance: Glance,
  plan: Pick<Plan, 'script' | 'answers'>,
): Pick<Plan, 'script' | 'also' | 'answers'> {
  const [first, second, ...more] = questionsIn(glance.question).map((part) => part.trim())
  const isPlain = first && second && !more.length && plan.script.id !== 'of-others'
  // Whoever complains of something gets no other advice beside it.
  if (!isPlain || glance.complaint) return plan
  const [say] = plan.answers!.map((answer) => answer.say)
  const isOfFirst = inFull(second, { question: first, answer: '' }, glance.today) !== second
  if (isOfFirst) return plan
  const told = toldFor({ ...glance, question: second })
  if (told)
    return say!.includes(told.say[0]!) ? plan : { ...plan, answers: [{ say: [...say!, told.say[0]!] }] }
  const also = scriptFor(second)
  const isOther = isSure(second, also) && !also.ofRun && !also.answers.some(({ card }) => card)
  return isOther && also.id !== 'fallback' ? { ...plan, also } : plan
}

/** What answers a question: what is known by heart, what can be reckoned or looked up, else a text of his own */
function answering(glance: Glance): Pick<Plan, 'script' | 'also' | 'answers'> {
  const { question, complaint } = glance
  const found = scriptsFor(question)
  if (isUrgent(found.script)) return found
  const told = knownByHeart(question) ? null : toldFor(glance)
  const comesFirst = found.script.isFirm || isAboutBody(question)
  const isHeard = told && !(comesFirst && scriptWithId(told.script).yieldsToBody)
  const plan = isHeard ? { script: scriptWithId(told.script), answers: [{ say: told.say }] } : found
  const both = isHeard ? withSecond(glance, plan) : plan
  const isTooSoon =
    plan.script.trains ||
    (complaint?.stop && !isHeard && leadsOut(plan.script, question)) ||
    (!isHeard && ASKS_WHETHER.test(question) && !frees(plan.script))
  if (complaint?.stop && isTooSoon) return { script: scriptWithId(complaint.stop) }
  return complaint?.isIll && isTooSoon ? { script: scriptWithId('while-ill') } : both
}

function planFor(conversation: Conversation, request: Request, glance: Glance): Plan {
  const { message, formAnswer, skill, routingMode } = request
  const { contextRef } = conversation
  const { question } = glance
  const card = formAnswer && conversation.cards.get(formAnswer.cardId)
  const form = card && questionForms[card.form]
  const told = formAnswer?.answers ?? []
  if (form?.purpose === 'READ_TRAINING') conversation.mayRead = told[0]?.optionIds?.includes('yes') === true

  const isPicture = !question.trim() && Boolean(message.attachments?.length)
  const { script, also, answers } = isPicture ? { script: scriptWithId('picture') } : answering(glance)
  if (form?.then) return { script, question, answers: form.then, told, mayRead: true }

  const ofTeam = contextRef && ASKS_OF_TEAM.test(question) ? answerOfTeam(glance, contextRef, question) : null
  if (ofTeam) return { script: scriptWithId('not-yours'), question, answers: [ofTeam], mayRead: true }
  const isAboutOthers =
    (contextRef && !subjectOf(glance.world, glance.userId, contextRef).self) ||
    namesTeammate(glance.world, glance.userId, question)
  const onlyKnowledge = routingMode === 'TRAINING_KNOWLEDGE' || skill === ONLY_KNOWLEDGE_SKILL
  const hasRecords = activitiesOf(glance).length > 0
  if (!hasRecords || !readsRecords(script))
    return { script, also, answers, question, mayRead: !onlyKnowledge }
  const instead = (id: string) => ({ script: scriptWithId(id), question, told, mayRead: true })
  if (onlyKnowledge || isAboutOthers) {
    if (!script.needsRecords) return { script, question, mayRead: false }
    return instead(isAboutOthers ? 'not-yours' : 'only-knowledge')
  }
  // Whoever asks on a run's page wants him to look at it.
  const isInvited = contextRef || INVITES.test(question) || manner(glance.world).mayRead
  const mayRead = conversation.mayRead ?? (isInvited ? true : null)
  if (mayRead === null && !cannotWait(script)) return instead('may-i-look')
  if (!mayRead && script.needsRecords) return instead('did-not-look')
  return { script, also, answers, question, mayRead: mayRead === true }
}

// ---- What he looks at ----

const newCallId = () => `call-${randomUUID()}`

function lookUp(
  { script, also, mayRead, told }: Plan,
  reading: Omit<Reading, 'purpose'>,
  hasDesk: boolean,
): Step {
  const reads = new Map([...(also?.reads ?? []), ...(script.reads ?? [])].map((read) => [read.tool, read]))
  const isWanted = ({ tool }: { tool: string }) => (tool === KNOWLEDGE ? !hasDesk : mayRead)
  const wanted = told ? [] : [...reads.values()].filter(isWanted)
  const aims: string[] = []
  const calls = wanted.flatMap(({ tool: name, purpose }) => {
    const tool = readTools[name]
    const own = { ...reading, purpose: purpose ?? '' }
    const found = tool?.find(own)
    if (!tool || found === undefined) return []
    aims.push(purpose ?? tool.aim)
    return {
      id: newCallId(),
      name,
      arguments: JSON.stringify({ ...tool.settings?.(own), ...(purpose && { purpose }) }),
      result: JSON.stringify(found),
      expert: tool.expert,
      progress: tool.progress?.(own) ?? [],
    }
  })
  return { thought: aims.length ? `先看${aims.join('，再看')}。` : '', calls }
}

function handOver({ card }: Reply, question: string, conversation: Conversation): Step[] {
  if (!card) return []
  const results = [card.draft()].flat()
  const [{ cardId }] = results as [{ cardId?: string }]
  if (card.form && cardId) conversation.cards.set(cardId, { form: card.form, question })
  const calls = results.map((result) => ({
    id: newCallId(),
    name: card.tool,
    arguments: '{}',
    result: JSON.stringify(result),
    expert: '',
    progress: [],
  }))
  return [{ thought: '', calls }]
}

function draw({ script, mayRead }: Plan, { card }: Reply, glance: Glance): Step[] {
  const picture = script.chart && mayRead && !card?.form ? handOverPicture(glance) : null
  if (!picture) return []
  const { tool: name, result } = picture
  const call = { id: newCallId(), name, arguments: '{}', result: JSON.stringify(result) }
  return [{ thought: '画出来更清楚。', calls: [{ ...call, expert: '', progress: [] }] }]
}

// ---- All of it ----

/** Another question gets a sentence, and of the runner's own what he has looked at for the first. */
function replyToAll({ also, ...plan }: Plan, asked: Omit<Asked, 'script' | 'mayRead'>): Reply {
  const reply = replyTo({ ...plan, ...asked })
  if (!also) return reply
  const mayRead = plan.mayRead && readsRecords(plan.script)
  const { text, passages } = replyTo({ ...asked, script: also, mayRead, depth: 'brief' })
  return { ...reply, text: `${reply.text}\n\n${text}`, passages: [...reply.passages, ...passages] }
}

const FRESH_MESSAGES = 40

/** Of sessions, where none is planned */
const leadsNowhere = (question: string, glance: Glance) =>
  !situations.ownPlan!(glance) && scriptFor(question).answers.some(({ when }) => when?.includes('!ownPlan'))

/** Nor do questions lead on that were just asked. */
function nextBlock({ next = [] }: Script, { messages }: Conversation, glance: Glance): string {
  const asked = messages
    .slice(-FRESH_MESSAGES)
    .flatMap(({ role, content }) => (role === 'USER' && content ? [content] : []))
  const open = next.filter(
    (question) => !asked.some((one) => isSameQuestion(one, question)) && !leadsNowhere(question, glance),
  )
  return open.length ? `\n\n可以接着问\n${open.map((question) => `- ${question}`).join('\n')}` : ''
}

/** The question card that was the last thing he handed over */
function openCard({ messages, cards }: Conversation, messageId: string) {
  const before = messages.filter(({ id }) => id !== messageId)
  const since = before.slice(before.map(({ role }) => role).lastIndexOf('USER') + 1)
  return [...cards].find(([cardId]) =>
    since.some(({ role, content }) => role === 'TOOL' && content?.includes(cardId)),
  )
}

/** What was typed instead of pressed */
function typedAnswer(conversation: Conversation, { message, formAnswer }: Request): Request['formAnswer'] {
  const [cardId, card] = (!formAnswer && openCard(conversation, message.id!)) || []
  const answers = card ? cardAnswers(questionForms[card.form]!, plain(message.content ?? '')) : []
  return answers.length ? { cardId: cardId!, answers } : formAnswer
}

const GO_ON = /^(请)?(继续|接着)(说|讲|回答)?[。！!]?$/

/** From the paragraph on in which he was stopped, so that no table or sentence begins in its middle */
export const restOf = (exchange: Exchange, stepsDone: number, said: string): Exchange => ({
  ...exchange,
  steps: exchange.steps.slice(stepsDone),
  text: exchange.text.slice(said.lastIndexOf('\n\n') + 1).trimStart(),
})

/** He looks at nothing but the desk. */
function exchangeFromBooks(conversation: Conversation, desk: DeskReading, text: string): Exchange {
  const passages = [...desk.passages]
  conversation.principle = passages[0]?.text.split('。')[0] ?? conversation.principle
  return { steps: [], reply: { text, passages, card: null, run: undefined }, text, isLarge: false, desk }
}

export function exchangeFor(
  world: World,
  conversation: Conversation,
  given: Request,
  now = world.now(),
): Exchange {
  const { userId, contextRef, turns, unsaid } = conversation
  const request = { ...given, formAnswer: typedAnswer(conversation, given) }
  const { message, formAnswer, depth } = request
  if (unsaid && GO_ON.test(message.content?.trim() ?? '')) return unsaid
  const activityId = contextRef?.trainResultId ?? null
  const asked = message.content ?? ''
  // Whoever should see a doctor isn't sent to a book.
  const desk = formAnswer || isUrgent(scriptFor(asked)) ? null : readDesk(conversation, request, asked)
  const fromBooks = desk && sayFromDesk(desk)
  if (fromBooks) return exchangeFromBooks(conversation, desk, fromBooks)
  const cited = citedIn(conversation.messages)
  const waiting = formAnswer && conversation.cards.get(formAnswer.cardId)?.question
  const complaint = complaintIn(conversation, now)
  // What follows a danger is heard by itself: read with it, it would get the alarm again.
  const question =
    waiting ?? (complaint?.stop ? plain(asked) : questionInFull(conversation, asked, todayOf(world, userId)))
  const glance = glanceAt(world, userId, { question, now, activityId, cited, complaint })
  const plan = planFor(conversation, request, glance)
  const { script, mayRead } = plan
  // What only leans on a question leaves it as the one that is talked of.
  if (!question.startsWith(`${conversation.asked} `)) conversation.asked = question

  const turn = turns.get(script.id) ?? 0
  turns.set(script.id, turn + 1)
  const hasDesk = desk !== null
  const reply = replyToAll(plan, { glance, turn, depth, hasDesk, principle: conversation.principle })
  const before = lastAnswer(conversation)
  const isSaidAgain =
    before.startsWith(reply.text.split('\n')[0]!) && !isSameQuestion(asked, conversation.asked ?? '')
  const oneFigure = isSaidAgain && !reply.card ? figureSaid(reply.text, asked) : null
  if (oneFigure) Object.assign(reply, { text: oneFigure, passages: [] })
  else if (
    isSaidAgain &&
    before.startsWith(reply.text) &&
    !reply.card &&
    !reply.holdsBack &&
    question !== plain(asked) &&
    !isUrgent(script) &&
    !script.stopsAll
  )
    Object.assign(reply, replyTo({ glance, script: scriptWithId('not-caught'), mayRead: false }), {
      card: null,
    })
  if (desk) reply.passages.push(...desk.passages)
  const [principle] = script.answers.at(-1)!.say
  if (script.next && !script.inTurn) conversation.principle = principle!

  const look = lookUp({ ...plan, mayRead }, { glance, run: reply.run, passages: reply.passages }, hasDesk)
  const next = reply.card?.form || depth === 'brief' ? '' : nextBlock(script, conversation, glance)
  return {
    steps: [
      ...(look.calls.length ? [look] : []),
      ...draw(plan, reply, glance),
      ...handOver(reply, question, conversation),
    ],
    reply,
    text: reply.text + (desk ? sayBeside(desk) : '') + next,
    isLarge: !script.asks && Boolean(script.reads) && mayRead,
    desk,
  }
}

// ---- As it is kept ----

/** The calls of a step and what came of them */
export const recordsOfStep = (world: World, { calls }: Step, createdAt: string): MessageRecord[] => [
  {
    id: newMessageId(world),
    role: 'ASSISTANT',
    content: '',
    createdAt,
    toolCalls: calls.map(({ id, name, arguments: settings }) => ({ id, name, arguments: settings })),
  },
  ...calls.map(({ id, name, result }): MessageRecord => ({
    id: newMessageId(world),
    role: 'TOOL',
    content: result,
    createdAt,
    toolCallId: id,
    toolName: name,
  })),
]

export const recordOfReply = (world: World, { reply, text }: Exchange, createdAt: string): MessageRecord => ({
  id: newMessageId(world),
  role: 'ASSISTANT',
  content: text,
  createdAt,
  sources: reply.passages.map(sourceOf),
  replyChips: [],
})
