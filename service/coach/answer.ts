import { randomUUID } from 'node:crypto'
import type { FormAnswerEntry, MessageRecord } from '../../src/lib/api/coach.ts'
import type { ChatTurnRequest } from '../../src/lib/api/coach-stream.ts'
import { complaintToWarnOf, openComplaints, type Complaint } from '../figures/complaint.ts'
import { activitiesOf, complaints, glanceAt, type Glance, type Readers } from '../figures/glance.ts'
import { EMPTY_QUESTION } from '../figures/parsed-question.ts'
import type { World } from '../world.ts'
import { newMessageId, type Conversation } from './conversation.ts'
import { additionFromDesk, answerFromDesk, readDesk, type DeskReading } from './desk/answers.ts'
import { chapterRefOf, lastShortenedPassage, sourceOf } from './desk/passages.ts'
import { handOverPicture } from './drawing.ts'
import type { Exchange, Step } from './exchange.ts'
import { lookupTools, type ReadContext } from './read-tools.ts'
import { coachBehaviour } from './behaviour.ts'
import { complaintsAfter, complaintsAfterPress, leftAfter } from './complaint.ts'
import { FALLBACK_SCRIPT_ID, meaningOf, type Meaning } from './meaning.ts'
import { knownPeople, teamNames } from './parsing/who.ts'
import { replyTo, type Reply, type ReplyContext } from './reply.ts'
import { withSubject } from './subject.ts'
import {
  isSameQuestion,
  questionForms,
  scriptForExactText,
  scriptWithId,
  type Script,
} from './texts/scripts.ts'
import { dangerIn } from './texts/dangers.ts'
import { typedAnswers } from './texts/typed-answers.ts'
import { visibleIn } from './computed/runs-meant.ts'
import { subjectAnswer } from './computed/subject.ts'

/** What the coach does and says for one message */

export interface CoachRequest extends ChatTurnRequest {
  /** The others in the chat; missing if only the runner reads the answer */
  readers?: Readers | null
}
type Request = Pick<
  CoachRequest,
  'message' | 'formAnswer' | 'skill' | 'depth' | 'routingMode' | 'focusSourceId' | 'readers'
>

// ---- What he may look at ----

const KNOWLEDGE = 'retrieveTrainingKnowledge'
const ONLY_KNOWLEDGE_SKILL = 'library'

const readsRecords = ({ reads = {}, tells }: Script) =>
  tells !== undefined || Object.keys(reads).some((tool) => tool !== KNOWLEDGE)

/** Questions that tell the coach to look at the records: 结合我最近的训练, 按我近六周 */
const INVITES = /结合|按这个跑力|(按|看|查|用|和|对照|比较|分析|总结|找出)(我|近|最近|本周|活动|\d)/

interface Plan extends Pick<ReplyContext, 'script' | 'more' | 'answers' | 'formAnswers' | 'mayRead'> {}

/** Tools that scripts without `tells` may use in front of others: they show neither the body nor the plan. */
const OPEN_TOOLS = new Set(['listTrainingActivities', KNOWLEDGE])

/**
 * In front of others he gives no answers that need private records, change the plan or a race, or lead to running. He uses
 * the runner's records only if all of them may see these anyway, and speaks of a team only in its own discussion.
 */
function planInTheOpen(glance: Glance, { teamId }: Readers, { script, more, parsed }: Meaning): Plan {
  const { tells, runs = script.strains, does, needsRecords, isOfBody } = script
  const reads = Object.keys(script.reads ?? {})
  const isOfTeam = tells?.startsWith('team') === true
  const isOfRuns = !isOfTeam && (tells ?? (reads.length > 0 && reads.every((tool) => OPEN_TOOLS.has(tool))))
  const { training, bestEfforts } = visibleIn(glance, glance.userId)
  const isOfBests = parsed.turn === 'best' || parsed.seconds !== null
  const mayUseRuns = training === 'FULL' && (bestEfforts || !isOfBests)
  const isAboutMates = tells === 'teamHurt' || script.id === 'invited' || parsed.mates.length > 0
  if (isOfTeam && teamId === null) return { script: scriptWithId('ask-in-team'), mayRead: true }
  const isPrivate = runs || does || isAboutMates || (needsRecords && !isOfTeam && !(isOfRuns && mayUseRuns))
  if (isPrivate) return { script: scriptWithId('ask-alone'), mayRead: true }
  return { script, more, mayRead: isOfTeam || (Boolean(isOfRuns) && mayUseRuns && !isOfBody) }
}

function planFor(conversation: Conversation, request: Request, glance: Glance, meant: Meaning): Plan {
  const { message, formAnswer, skill, routingMode, readers } = request
  const { contextRef } = conversation
  const card = formAnswer && conversation.cards.get(formAnswer.cardId)
  const form = card && questionForms[card.form]
  const answers: readonly FormAnswerEntry[] = formAnswer?.answers ?? []
  if (form?.purpose === 'READ_TRAINING')
    conversation.mayRead = answers[0]?.optionIds?.includes('yes') === true
  if (form?.then) return { script: meant.script, answers: form.then, formAnswers: answers, mayRead: true }
  if (!glance.parsed.text.trim() && message.attachments?.length)
    return { script: scriptWithId('picture'), mayRead: false }

  const { script, more } = meant
  if (readers) return planInTheOpen(glance, readers, meant)
  const ofSubject = contextRef && !more && !script.hears ? subjectAnswer(glance, contextRef, script) : null
  // `reads` and `chart` would show the runner's own runs instead of the subject.
  if (ofSubject)
    return {
      script: { ...script, reads: {}, chart: undefined },
      answers: [{ say: ofSubject }],
      mayRead: true,
    }
  const onlyKnowledge = routingMode === 'TRAINING_KNOWLEDGE' || skill === ONLY_KNOWLEDGE_SKILL
  const hasRecords = activitiesOf(glance).length > 0
  if (more || !hasRecords || !readsRecords(script)) return { script, more, mayRead: !onlyKnowledge }
  if (onlyKnowledge)
    return script.needsRecords
      ? { script: scriptWithId('only-knowledge'), mayRead: true }
      : { script, mayRead: false }
  // By asking on the page of a run, for example, the runner lets him look at the records, but not in a
  // conversation about a team's calendar.
  const isInvited =
    (contextRef !== null && contextRef.kind !== 'TEAM') ||
    INVITES.test(glance.parsed.text) ||
    coachBehaviour(glance.world).mayRead
  const mayRead = conversation.mayRead ?? (isInvited || null)
  // A runner who is ill or in danger hears that at once, before the coach asks for permission.
  if (mayRead === null && script.leadsOut && complaintToWarnOf(glance)) return { script, mayRead: false }
  if (mayRead === null && !script.hears)
    return { script: scriptWithId('may-i-look'), formAnswers: answers, mayRead: true }
  if (!mayRead && script.needsRecords)
    return { script: scriptWithId('did-not-look'), formAnswers: answers, mayRead: true }
  return { script, mayRead: mayRead === true }
}

// ---- What he looks at, hands over and draws ----

const newCallId = () => `call-${randomUUID()}`

function lookUp(
  { script, mayRead, formAnswers }: Plan,
  reading: Omit<ReadContext, 'purpose'>,
  hasDesk: boolean,
): Step {
  const wanted = formAnswers
    ? []
    : Object.entries(script.reads ?? {}).filter(([tool]) => (tool === KNOWLEDGE ? !hasDesk : mayRead))
  const aims: string[] = []
  const calls = wanted.flatMap(([name, purpose]) => {
    const tool = lookupTools[name]
    const own = { ...reading, purpose }
    const found = tool?.find(own)
    if (!tool || found === undefined) return []
    aims.push(purpose || tool.aim)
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

const handedOver = (name: string, results: readonly object[]): Step['calls'] =>
  results.map((result) => ({
    id: newCallId(),
    name,
    arguments: '{}',
    result: JSON.stringify(result),
    expert: '',
    progress: [],
  }))

const handOver = ({ card, questions }: Reply, question: string, { cards }: Conversation): Step[] =>
  [card, questions].flatMap((one) => {
    if (!one) return []
    const results = [one.draft()].flat()
    const [{ cardId }] = results as [{ cardId?: string }]
    if (one.form && cardId) cards.set(cardId, { form: one.form, question, about: one.about })
    return { thought: '', calls: handedOver(one.tool, results) }
  })

function draw({ mayRead }: Plan, { script, card, questions }: Reply, glance: Glance): Step[] {
  const picture = mayRead && !card?.form && !questions ? handOverPicture(glance, script) : null
  return picture ? [{ thought: '画出来更清楚。', calls: handedOver(picture.tool, [picture.result]) }] : []
}

// ---- What may be asked next ----

const FRESH_MESSAGES = 40

/** Leaves out what was asked recently, and questions that would now get another script's answer, such as a warning. */
function nextBlock({ next = [] }: Script, { messages }: Conversation, replying: ReplyContext): string {
  const asked = messages
    .slice(-FRESH_MESSAGES)
    .flatMap(({ role, content }) => (role === 'USER' && content ? [content] : []))
  const isAnswered = (script: Script | null) =>
    !script || replyTo({ ...replying, script, more: undefined, answers: undefined }).script === script
  const open = next.filter(
    (question) =>
      !asked.some((one) => isSameQuestion(one, question)) && isAnswered(scriptForExactText(question)),
  )
  return open.length ? `\n\n可以接着问\n${open.map((question) => `- ${question}`).join('\n')}` : ''
}

// ---- Question cards ----

/** A question card that he sent after the runner's previous message */
function openCard({ messages, cards }: Conversation, messageId: string) {
  const before = messages.filter(({ id }) => id !== messageId)
  const since = before.slice(before.map(({ role }) => role).lastIndexOf('USER') + 1)
  return [...cards].find(([cardId]) =>
    since.some(({ role, content }) => role === 'TOOL' && content?.includes(cardId)),
  )
}

/** 走路疼 may answer a question card, 胸口疼 doesn't. */
const reportsDanger = (said: string): boolean => (dangerIn(said)?.stops ?? 'while-lame') !== 'while-lame'

/** Reads a typed message as the answer to the open question card, unless it reports a danger that he didn't ask about. */
function typedAnswer(conversation: Conversation, request: Request): Request['formAnswer'] {
  const { message, formAnswer, readers } = request
  const [cardId, card] = (!formAnswer && !readers && openCard(conversation, message.id!)) || []
  const said = message.content ?? ''
  const answers = card && !reportsDanger(said) ? typedAnswers(questionForms[card.form]!, said) : []
  return answers.length ? { cardId: cardId!, answers } : formAnswer
}

/** A danger that the runner has typed into a question card counts as a message. */
function reportOnCard({ message, formAnswer }: Request): Partial<Request> {
  const said = (formAnswer?.answers ?? []).flatMap(({ other, text }) => other ?? text ?? []).join('，')
  return reportsDanger(said) ? { message: { ...message, content: said }, formAnswer: undefined } : {}
}

// ---- The whole exchange ----

/**
 * Adds whom to call, once in each answer about the body: the coach can't tell a pulled muscle from appendicitis. What he
 * didn't understand may be somebody else's emergency, and a warning only says when the runner should call.
 */
const withWhomToCall = (text: string, { id, isOfBody }: Script): string =>
  isOfBody && (id === FALLBACK_SCRIPT_ID || !text.includes('打 120'))
    ? [text, ...scriptWithId('whom-to-call').answers[0]!.say].join('\n\n')
    : text

const lastAnswers = ({ messages }: Conversation, count: number): string =>
  messages
    .flatMap(({ role, content }) => (role === 'ASSISTANT' && content ? content : []))
    .slice(-count)
    .join('\n')

/** The first thing to do about other dangers in the same message. Only 现在就打 120 stands alone. */
const alsoReported = (glance: Glance, { script }: Reply): string[] =>
  openComplaints(glance)
    .filter(({ at, script: id }) => at === glance.now.getTime() && id !== script.id)
    .filter(
      ({ trouble }) =>
        script.stops === 'until-seen' && (trouble === 'until-seen' || trouble === 'while-lame'),
    )
    .map(({ script: id, said }) => `\n\n还有「${said}」：${scriptWithId(id).answers.at(-1)!.say[0]!}`)

const GO_ON = /^(请)?(继续|接着)(说|讲|回答)?[。！!]?$/

/** An answer that uses nothing but the books on the desk */
function exchangeFromBooks(conversation: Conversation, desk: DeskReading, text: string): Exchange {
  conversation.principle = desk.passages[0]?.text.split('。')[0] ?? conversation.principle
  return { steps: [], text, passages: desk.passages, isLarge: false, desk }
}

const ONE_AT_A_TIME = '\n\n一次改一处，这份点了，再说下一处。'

/** In characters. For longer questions, several experts may look at the records. */
const LARGE = 40

/** The runner's message, and what it means */
interface Heard {
  question: string
  meant: Meaning
  /** An answer on a card about the runner's body, which is the id of a script */
  answer?: string
  /** What the runner complains of after it */
  complained: readonly Complaint[]
}

function hear(conversation: Conversation, { message, formAnswer }: Request, before: Glance): Heard {
  const { world, userId, today } = before
  const card = formAnswer && conversation.cards.get(formAnswer.cardId)
  const question = card?.question ?? message.content ?? ''
  const [answer] = (card?.about && formAnswer?.answers[0]?.optionIds) || []
  if (answer)
    return {
      question,
      answer,
      meant: { parsed: EMPTY_QUESTION, script: scriptWithId(answer) },
      complained: complaintsAfterPress(before, card!.about!, answer),
    }
  const asker = { today, known: knownPeople(world, userId), teams: teamNames(world, userId) }
  const meant = meaningOf(question, asker, conversation.before)
  return { question, meant, complained: complaintsAfter(before, meant, question) }
}

/** All that he says in one answer */
function textOf(
  { meant, answer }: Heard,
  reply: Reply,
  conversation: Conversation,
  { desk, ...replying }: ReplyContext & { desk: DeskReading | null },
): string {
  const { glance, depth, answers } = replying
  const { script, hasMore, more } = meant
  const said = [
    answer && reply.script !== script
      ? `${script.answers[0]!.say[0]!.split('。')[0]}。不过还有一件事。\n\n`
      : '',
    reply.text,
    ...alsoReported(glance, reply),
    hasMore ? ONE_AT_A_TIME : '',
    desk ? additionFromDesk(desk) : '',
  ].join('')
  const { course, measure } = glance.parsed
  const isWell = course === 'better' || course === 'healed'
  const isFigure = answers && script.id === FALLBACK_SCRIPT_ID && measure
  const isKnownWarning = reply.script.id === 'until-seen' && script.id !== FALLBACK_SCRIPT_ID
  const saysWhereToGo = isKnownWarning || (reply.script.hears && said.includes('急诊'))
  const asks = reply.card?.form ?? reply.questions
  return (
    (isFigure || isWell || saysWhereToGo ? said : withWhomToCall(said, script)) +
    (asks || depth === 'brief' || more ? '' : nextBlock(reply.script, conversation, replying))
  )
}

/**
 * A question in front of others may belong to a conversation that the runner went on with alone. What is open there, an
 * interrupted answer, a question card or the books on the desk, isn't for the others.
 */
export function exchangeFor(
  world: World,
  conversation: Conversation,
  given: Request,
  now = world.now(),
): Exchange {
  const { userId, contextRef, unsaid } = conversation
  const request = { ...given, formAnswer: typedAnswer(conversation, given), ...reportOnCard(given) }
  const { message, formAnswer, depth, readers } = request
  if (unsaid && !readers && GO_ON.test(message.content?.trim() ?? '')) return unsaid

  const before = glanceAt(world, userId, { now })
  const heard = hear(conversation, request, before)
  const { question, answer, meant, complained } = heard
  const { script } = meant
  complaints(world).set(userId, complained)
  const cited = lastShortenedPassage(conversation.messages)
  // 分析活动 ID 7 means that run, even if the question also names a time or a kind of run.
  const [, activityId] = /活动 ID (\d+)/.exec(question) ?? []
  const glance = glanceAt(world, userId, {
    parsed: activityId
      ? { ...meant.parsed, past: [], kind: null }
      : withSubject(world, userId, contextRef, meant.parsed),
    now,
    activityId: Number(activityId) || (contextRef?.trainResultId ?? null),
    teamId: contextRef?.teamId ?? null,
    readers,
    cited: cited && { text: cited.text, place: chapterRefOf(cited) },
  })

  // Runners who should see a doctor aren't sent to a book.
  const desk = readers || formAnswer || script.hears ? null : readDesk(conversation, request, question)
  const left = answer && leftAfter(glance, answer)
  const next = left ? { ...meant, script: scriptWithId(left) } : meant
  const plan = planFor(conversation, request, glance, next)
  const hasDesk = desk !== null
  const recent = lastAnswers(conversation, 2)
  const replying = { ...plan, glance, depth, hasDesk, recent, principle: conversation.principle }
  const first = replyTo(replying)
  // No book knows that this runner should rest, so the coach says it even if he may only quote books.
  const mustRest = complained.length > before.complaints.length || first.script !== plan.script
  const fromBooks = desk && answerFromDesk(mustRest ? { ...desk, isStrict: false } : desk)
  if (fromBooks) return exchangeFromBooks(conversation, desk, withWhomToCall(fromBooks, script))

  // If a follow-up question would get the same answer again, it wasn't understood.
  const isSaidAgain = meant.goesOn && lastAnswers(conversation, 1).startsWith(first.text)
  const reply = isSaidAgain ? replyTo({ ...replying, script: scriptWithId(FALLBACK_SCRIPT_ID) }) : first

  if (script.id !== FALLBACK_SCRIPT_ID)
    conversation.before = { parsed: meant.parsed, script: script.id, said: reply.text, danger: meant.danger }
  const [principle] = reply.script.answers.at(-1)!.say
  if (reply.script.next) conversation.principle = principle!

  const passages = [...reply.passages, ...(desk?.passages ?? [])]
  const look = lookUp({ ...plan, script: reply.script }, { glance, run: reply.run, passages }, hasDesk)
  const understood = isSaidAgain ? { ...heard, meant: { ...meant, script: reply.script } } : heard
  return {
    steps: [
      ...(look.calls.length ? [look] : []),
      ...draw(plan, reply, glance),
      ...handOver(reply, question, conversation),
    ],
    text: textOf(understood, reply, conversation, { ...replying, desk }),
    passages,
    isLarge: question.length > LARGE && plan.mayRead && look.calls.length > 1,
    desk,
  }
}

// ---- What is stored ----

/** A step as messages: the calls of its tools, and their results */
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

export const recordOfReply = (
  world: World,
  { passages, text }: Exchange,
  createdAt: string,
): MessageRecord => ({
  id: newMessageId(world),
  role: 'ASSISTANT',
  content: text,
  createdAt,
  sources: passages.map(sourceOf),
  replyChips: [],
})
