import { randomUUID } from 'node:crypto'
import type { MessageRecord, ToolCall } from '../../src/lib/api/coach.ts'
import type { ChatTurnRequest } from '../../src/lib/api/coach-stream.ts'
import type { World } from '../world.ts'
import { TELLS_FIGURES } from './after-figures.ts'
import { mayRunAgain } from './after-hurt.ts'
import { answering, type Answering } from './answering.ts'
import { replyTo, type Asked, type Reply } from './answers.ts'
import { questionsNear, scriptFor, scriptsMeant } from './choosing.ts'
import { doctorFirst, wantsPlan } from './doctor-first.ts'
import { draftBefore } from './draft-before.ts'
import { handOverPicture } from './drawing.ts'
import { complaintIn } from './complaint.ts'
import { answersSaid, lastAnswer, newMessageId, nothingTalkedOf, type Conversation } from './conversation.ts'
import { situations } from './figures.ts'
import { activitiesOf, glanceAt, type Glance } from '../figures/glance.ts'
import { manner } from './manner.ts'
import { placesNoted } from './injury-cards.ts'
import { forPersons, personsOf } from './persons.ts'
import { namesTeammate } from './mentions.ts'
import {
  asksAdvice,
  changesWeek,
  draftedWeek,
  FIRST_WEEK,
  forNewcomer,
  isMakingPlan,
  toldAtOnce,
  wantsFormerWeek,
  weekAnswers,
} from './first-week.ts'
import { cardAnswers } from './reading/card-answers.ts'
import { ofWish } from './reading/change.ts'
import { isExpected } from './reading/following.ts'
import { plain } from './reading/plain.ts'
import { withPut } from './reading/repair.ts'
import { readDesk, sayBeside, sayFromDesk, type DeskReading } from './desk-answers.ts'
import { citedIn, sourceOf } from './passages.ts'
import { isSameQuestion, isUrgent, questionForms, scriptWithId, type Script } from './scripts.ts'
import { subjectOf } from './subject.ts'
import { answerOfTeam, ASKS_OF_TEAM } from './teammates.ts'
import { asking, type Read } from './going-on.ts'
import { draftsUnasked, firstOther, otherwise, type Heard, type Plan } from './heard.ts'
import { mendedInjury } from './noted-asked.ts'
import { readingsOf, repairOf } from './repaired.ts'
import { readInDanger, readInTalk } from './talk-so-far.ts'
import { readTools, type Reading } from './tools.ts'
import { wishesAfter } from './wishes.ts'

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

function planFor(conversation: Conversation, request: Request, glance: Glance, side: Answering | null): Plan {
  const { message, formAnswer, skill, routingMode } = request
  const { contextRef } = conversation
  const { question } = glance
  const card = formAnswer && conversation.cards.get(formAnswer.cardId)
  const form = card && questionForms[card.form]
  const told = formAnswer?.answers ?? []
  if (form?.purpose === 'READ_TRAINING') conversation.mayRead = told[0]?.optionIds?.includes('yes') === true

  const isPicture = !question.trim() && Boolean(message.attachments?.length)
  const meant: Answering = isPicture ? { script: scriptWithId('picture') } : (side ?? answering(glance))
  // What goes on from an answer is that, whatever plan it speaks of.
  const own = side && !isMakingPlan(meant.script) ? meant.script : forNewcomer(meant.script, glance)
  const found =
    own === meant.script || isMakingPlan(meant.script) ? { ...meant, script: own } : { script: own }
  const { script } = found
  const waiting =
    form?.then || wantsPlan(conversation, script, glance.spoken)
      ? doctorFirst(conversation, glance.spoken)
      : null
  if (waiting)
    return { script: scriptWithId(waiting.id), question, answers: [{ say: waiting.say }], mayRead: true }
  if (form?.then) {
    const asked = { ...glance, question: card!.question }
    // What is said next is still of that week.
    const own = card!.form === FIRST_WEEK ? scriptWithId(FIRST_WEEK) : script
    return {
      script: own,
      question,
      answers: weekAnswers(form.then, told, asked, !card!.former),
      told,
      mayRead: true,
    }
  }

  const ofTeam = contextRef && ASKS_OF_TEAM.test(question) ? answerOfTeam(glance, contextRef, question) : null
  if (ofTeam) return { script: scriptWithId('not-yours'), question, answers: [ofTeam], mayRead: true }
  const isAboutOthers =
    (contextRef && !subjectOf(glance.world, glance.userId, contextRef).self) ||
    namesTeammate(glance.world, glance.userId, question)
  const onlyKnowledge = routingMode === 'TRAINING_KNOWLEDGE' || skill === ONLY_KNOWLEDGE_SKILL
  const hasRecords = activitiesOf(glance).length > 0
  if (!hasRecords || !readsRecords(script)) return { ...found, question, mayRead: !onlyKnowledge }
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
  return { ...found, question, mayRead: mayRead === true }
}

// ---- What he looks at ----

const newCallId = () => `call-${randomUUID()}`

function lookUp(
  { script, also, mayRead, told }: Plan,
  reading: Omit<Reading, 'purpose'>,
  hasDesk: boolean,
): Step {
  const reads = new Map(
    [...(also?.script.reads ?? []), ...(script.reads ?? [])].map((read) => [read.tool, read]),
  )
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
  const { text, passages } = replyTo({ ...asked, ...also, mayRead, depth: 'brief' })
  return {
    ...reply,
    text: `${reply.text}\n\n${text}`,
    passages: [...reply.passages, ...passages],
    isOfBoth: true,
  }
}

const FRESH_MESSAGES = 40

/** Of sessions, where none is planned */
const leadsNowhere = (question: string, glance: Glance) =>
  !situations.ownPlan!(glance) && scriptFor(question).answers.some(({ when }) => when?.includes('!ownPlan'))

/** Nor do questions lead on that were just asked. */
function nextBlock({ id, next: own = [] }: Script, { messages }: Conversation, glance: Glance): string {
  const next = id === 'fallback' ? questionsNear(glance.question) : own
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

const ASKS_DAYS = /哪几?天|周几|一周(几|多少)[天次]/
const ASKED_FOR_DAYS = /一周哪几天能|说一声哪[几两]天/
/** 周二周四吧, after 哪几天能跑 or where he has just asked for the days, of somebody who has no plan yet */
function daysChosen(conversation: Conversation, text: string): boolean {
  const { asked, messages } = conversation
  const isAsked =
    ASKED_FOR_DAYS.test(lastAnswer(conversation)) && !asksAdvice(text) && !/[吗么？?]$/.test(text)
  if (isAsked && /周[一二三四五六日天末]/.test(text)) return true
  const said = messages.filter(({ role, content }) => role === 'USER' && plain(content ?? '') !== text).at(-1)
  return ASKS_DAYS.test(said?.content ?? asked ?? '') && /^(那|就|要不)*周[一二三四五六日天末]/.test(text)
}

/** What was typed instead of pressed, and what shall be otherwise in the week that was drafted from it */
function typedAnswer(
  conversation: Conversation,
  { message }: Request,
  glance: Glance,
): Request['formAnswer'] {
  const text = plain(message.content ?? '')
  const [first] = scriptsMeant(text)
  if (first && isUrgent(first.of)) return undefined
  const open = openCard(conversation, message.id!)
  // 我一周就跑一次, after why nothing gets easier, is told of that advice and wants no week.
  const topic = conversation.topic ? scriptWithId(conversation.topic) : null
  const isTold = !/排|计划|帮我|给我|想|[换改]/.test(text)
  const isOfAdvice =
    topic !== null &&
    !topic.does &&
    !topic.tells &&
    ((topic.trains === true && isExpected(text, topic)) || isTold)
  const isChosen = daysChosen(conversation, text)
  const atOnce =
    open?.[1].form === FIRST_WEEK || (isOfAdvice && !isChosen)
      ? null
      : toldAtOnce(glance, isChosen ? `${text}，帮我排一周` : text)
  if (atOnce) {
    const cardId = `card-${randomUUID()}`
    conversation.cards.set(cardId, { form: FIRST_WEEK, question: text })
    return { cardId, answers: atOnce }
  }
  // 每天跑行吗 tells no days.
  if (/(每天|天天).{0,4}([吗？?]|行不|可以不)/.test(text) || asksAdvice(text)) return undefined
  const drafted = open || situations.ownPlan!(glance) ? undefined : draftedWeek(conversation, text)
  const [cardId, card] = open ?? drafted ?? []
  if (card?.former && wantsFormerWeek(text)) return { cardId: cardId!, answers: [...card.former] }
  if (!card || (drafted && !changesWeek(text, card.told))) return undefined
  const form = questionForms[card.form]!
  const answers = cardAnswers(form, text, card.told ?? cardAnswers(form, plain(card.question)))
  return answers.length ? { cardId: cardId!, answers } : undefined
}

/** Whoever mustn't run hears it as often as they ask. */
const HOLDS_BACK = /^(一步都|今天)?[先还]?不[跑加排]/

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

/** Further back nobody goes without naming it. */
const MOST_FORMER = 3

/** What is put right counts at once. */
const withMessage = ({ messages }: Conversation, message: Request['message'], now: Date) => ({
  messages: [
    ...messages.filter(({ id }) => id !== message.id),
    { ...message, role: 'USER' as const, createdAt: now.toISOString() },
  ],
})

const PAUSE_MS = 4 * 3_600_000
const SAYS_ALL = 0.5
const LEANS = /^(那|可是?(?!以)|但是?|不过|还是)|呢[？?]*$/
/** Whoever comes back hours later and says all of it begins anew, though the page shows what was talked of before. */
function beginsAnew({ messages }: Conversation, { question }: Glance, now: Date): boolean {
  const last = messages.filter(({ role }) => role === 'ASSISTANT').at(-1)
  const hasPaused = last?.createdAt && now.getTime() - new Date(last.createdAt).getTime() > PAUSE_MS
  const [alone] = hasPaused && !LEANS.test(question) ? scriptsMeant(question) : []
  return alone !== undefined && alone.likelihood > SAYS_ALL
}

/** What is talked of from now on */
function keepTalk(conversation: Conversation, { question, side, wishes, glance, plan, reply }: Heard) {
  const { script } = plan
  // What only leans on a question leaves it as the one that is talked of.
  // What he didn't catch leaves the talk where it was.
  const isAside = (script.isAside || script.id === 'fallback') && conversation.topic
  if (!isAside && !side && !wishes && !question.startsWith(`${conversation.asked} `))
    conversation.asked = question
  if (!isAside && !side) conversation.wishes = wishesAfter(conversation, script, glance)
  // What goes on does so from what was said, and whoever mustn't run was told that.
  const topic = reply.holdsBack ? 'while-stopped' : script.id
  if (!isAside && conversation.topic !== topic) {
    const former = [conversation.topic, ...conversation.formerTopics]
    conversation.formerTopics = former
      .flatMap((one) => (one && one !== topic ? one : []))
      .slice(0, MOST_FORMER)
    conversation.topic = topic
  }
  if (TELLS_FIGURES.has(topic) && conversation.asked)
    conversation.figuresTold = [
      { question: conversation.asked, topic, answer: reply.text },
      ...conversation.figuresTold,
    ].slice(0, MOST_FORMER)
}

export function exchangeFor(
  world: World,
  conversation: Conversation,
  given: Request,
  now = world.now(),
): Exchange {
  const { userId, contextRef, turns, unsaid } = conversation
  const own = glanceAt(world, userId, { question: plain(given.message.content ?? ''), now })
  const isNewTalk = beginsAnew(conversation, own, now)
  if (isNewTalk) Object.assign(conversation, nothingTalkedOf())
  const request = { ...given, formAnswer: given.formAnswer ?? typedAnswer(conversation, given, own) }
  const { message, formAnswer, depth } = request
  if (unsaid && GO_ON.test(message.content?.trim() ?? '')) return unsaid
  const activityId = contextRef?.trainResultId ?? null
  const asked = message.content ?? ''
  // Whoever should see a doctor isn't sent to a book.
  const desk = formAnswer || isUrgent(scriptFor(asked)) ? null : readDesk(conversation, request, asked)
  const fromBooks = desk && sayFromDesk(desk)
  if (fromBooks) return exchangeFromBooks(conversation, desk, fromBooks)
  const cited = citedIn(conversation.messages)
  const card = formAnswer && conversation.cards.get(formAnswer.cardId)
  if (card) [card.former, card.told] = [card.told, formAnswer.answers]
  const waiting = card?.question
  // 不对，是 4 分 belongs to the injury that he has just noted.
  const repair = mendedInjury(conversation, own) ? null : repairOf(conversation, own.question)
  const complaint = complaintIn(
    repair ? withMessage(conversation, message, now) : conversation,
    now,
    own.today,
  )
  const persons = personsOf(conversation, own)
  if (conversation.topic) conversation.topic = forPersons(scriptWithId(conversation.topic), persons).id
  const said = isNewTalk ? [] : answersSaid(conversation)
  const before = isNewTalk ? '' : lastAnswer(conversation)
  const hasDesk = desk !== null
  const drafted = draftBefore(conversation, world)
  const noted = placesNoted(conversation)
  const released = mayRunAgain(conversation, own.question)
  const hear = ({ question, side, wishes, isReadOut }: Read): Heard => {
    const talked = glanceAt(world, userId, {
      question,
      spoken: own.question,
      now,
      activityId,
      cited,
      complaint,
      persons,
      said: before,
      drafted,
      noted,
      mayRunAgain: released,
      wishes,
    })
    const glance = wishes?.length === 1 ? ofWish(talked, wishes[0]!) : talked
    const plan = planFor(conversation, request, glance, side)
    const turn = turns.get(plan.script.id) ?? 0
    const reply = replyToAll(plan, { glance, turn, depth, hasDesk, principle: conversation.principle })
    return { question, side, wishes, isReadOut, glance, plan, reply }
  }
  // 不是跑完，是跑的时候: still a danger
  const whole = repair && withPut(conversation.asked!, repair, own.today)
  const put = repair?.isRepeated ? asked : (repair?.put ?? asked)
  const words = whole && isUrgent(scriptFor(whole)) ? whole : put
  const alone = scriptFor(plain(words))
  const inTalk = () =>
    complaint?.stop && !alone.stopsAll && !isUrgent(alone)
      ? readInDanger(conversation, words, complaint.stop)
      : readInTalk(
          conversation,
          glanceAt(world, userId, { question: words, now, complaint, persons, mayRunAgain: released }),
        )
  const read = waiting ? { question: waiting, side: null } : inTalk()
  // An injury's card with the same words as one that was handed over already says nothing new.
  const isKnownCard = ({ card }: Reply) =>
    card !== null &&
    card.tool.endsWith('MyInjury') &&
    [card.draft()]
      .flat()
      .every(({ changes }: { changes?: unknown }) =>
        conversation.messages.some(
          ({ role, content }) => role === 'TOOL' && content?.includes(JSON.stringify(changes)),
        ),
      )
  // 现在咋办, while his questions wait for answers, isn't answered by asking them again.
  const isKnownForm = ({ card: next }: Reply) =>
    next?.form !== undefined &&
    alone.does !== 'make' &&
    [...conversation.cards.values()].some(({ form }) => form === next.form)
  // Who asks by itself for what he heard a while ago has forgotten it; what goes on asks for something else.
  const goesOn = ({ question, side }: Read) => side !== null || question !== plain(asked)
  const isSaidAgain = (heard: Heard) => {
    const [first] = heard.reply.text.split('\n')
    const isSaid = (one: string) => (heard.side ? one.startsWith(first!) : one.includes(first!))
    return (goesOn(heard) ? said : [before]).some(isSaid) && saysNothingNew(heard)
  }
  const saysNothingNew = ({ reply, plan, isReadOut }: Heard) =>
    !isReadOut &&
    !isSameQuestion(asked, conversation.asked ?? '') &&
    (!reply.card || isKnownCard(reply) || isKnownForm(reply)) &&
    !reply.holdsBack &&
    !HOLDS_BACK.test(reply.text) &&
    // Nor does 那跑 10 公里呢 get another answer than 8 did, or 下周也停 where nothing is planned.
    (!plan.script.does || isKnownForm(reply)) &&
    // After a danger the same is said as often as they ask.
    !complaint?.stop &&
    !isUrgent(plan.script) &&
    !plan.script.stopsAll &&
    // Whoever mustn't run hears it as often as he asks.
    plan.script.id !== complaint?.stop
  const repaired =
    repair && !waiting && !complaint?.stop
      ? firstOther(repair, readingsOf(conversation, repair, { ...own, complaint }), hear, before)
      : null
  const inFull = () => {
    const found = hear(read)
    return !waiting && draftsUnasked(found, plain(words)) ? hear(asking(plain(words))) : found
  }
  const heard = repaired ?? otherwise(inFull(), said, isSaidAgain, hear, plain(words))
  const { question, glance, plan, reply } = heard
  const { script, mayRead } = plan
  keepTalk(conversation, heard)
  turns.set(script.id, (turns.get(script.id) ?? 0) + 1)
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
