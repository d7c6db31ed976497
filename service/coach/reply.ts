import type { FormAnswerEntry } from '../../src/lib/api/coach.ts'
import type { AnswerDepth } from '../../src/lib/api/coach-stream.ts'
import { allowsRuns } from '../../src/training/body/injury.ts'
import { bodySituations } from '../figures/body.ts'
import {
  complaintMeant,
  complaintToWarnOf,
  isTrouble,
  openComplaints,
  TROUBLES,
  type Complaint,
} from '../figures/complaint.ts'
import { limitSituations, limitsOn, mayRun } from '../figures/limits.ts'
import type { Glance, Run } from '../figures/glance.ts'
import type { WishAction } from '../figures/parsed-question.ts'
import { adjustedOn, unfinishedOn } from '../figures/plan.ts'
import { lastRace, lastReps, runInQuestion, sameRouteRuns } from '../figures/which-run.ts'
import { draftCard } from './cards/cards.ts'
import { hasLittleTime } from './cards/plans.ts'
import { planChanges } from './changes/plan-changes.ts'
import { wantsOtherSport } from './changes/wanted-session.ts'
import { markerOf, passageAt, type Passage } from './desk/passages.ts'
import { pictureFor } from './drawing.ts'
import type { DangerCard } from './conversation.ts'
import { FALLBACK_SCRIPT_ID, type Meaning } from './meaning.ts'
import { scriptWithId, type Answer, type Script } from './texts/scripts.ts'
import { figure, situations } from './computed/figures.ts'
import { computedAnswerFor } from './computed/answers.ts'

/** Turns a script into what the coach says to this runner. */

export interface ReplyContext extends Pick<Meaning, 'script' | 'more'> {
  glance: Glance
  /** Used instead of the script's own answers, after a question card or for the subject of the conversation */
  answers?: readonly Answer[]
  /** The runner's answers to a question card */
  formAnswers?: readonly FormAnswerEntry[]
  /** The answer may use the runner's records. */
  mayRead: boolean
  /** General advice about a recent topic, for a note */
  principle?: string | null
  depth?: AnswerDepth
  /** His last answers */
  recent?: string
  /** There are books on the desk, so he quotes no others. */
  hasDesk?: boolean
}

type ReplyCard = NonNullable<ReturnType<typeof draftCard>> & { about?: DangerCard }

export interface Reply {
  script: Script
  text: string
  passages: Passage[]
  card: ReplyCard | null
  /** The question card about what the runner complains of */
  questions: ReplyCard | null
  /** The run that he looks up for the answer */
  run: Run | undefined
}

// ---- Choosing an answer ----

/** Whether the answers to a question card fulfil a condition such as hurt=walking or pain>3 */
function isChosen(word: string, answers: readonly FormAnswerEntry[]): boolean {
  const [, id, sign, wanted] = /^(\w+)([=>])(.+)$/.exec(word)!
  const entry = answers.find(({ questionId }) => questionId === id)
  return sign === '>' ? (entry?.value ?? 0) > Number(wanted) : entry?.optionIds?.includes(wanted!) === true
}

function holds(word: string, { glance, script, formAnswers = [] }: ReplyContext): boolean {
  if (/[=>]/.test(word)) return isChosen(word, formAnswers)
  if (word === 'chart') return pictureFor(glance, script) !== null
  return situations[word.replace('!', '')]!(glance) !== word.startsWith('!')
}

const FIGURE = /\{(?!book:)([^}]+)\}/g
const figuresIn = (say: readonly string[]) => [...say.join('\n').matchAll(FIGURE)].map(([, name]) => name!)

/** `fresh` avoids that he says the same several times in a row. */
const fits = ({ when = [], say }: Answer, given: ReplyContext) =>
  when.every((word) =>
    word === 'fresh' ? !given.recent?.includes(filled(say[0]!, given.glance)) : holds(word, given),
  ) && figuresIn(say).every((name) => figure(given.glance, name) !== null)

/** Without permission to read the records, only answers with one of these conditions can be chosen before the last. */
const NEED_NO_RECORDS = ['fresh', 'inTheOpen', 'asksAboutBody']

/** The first answer that fits. The last one is the fallback, so its conditions aren't checked. */
function choose(given: ReplyContext): { answer: Answer; card: Reply['card'] } {
  const { glance, script, answers = script.answers, mayRead, principle = null, formAnswers = [] } = given
  const cardOf = ({ card }: Answer) => (card ? draftCard(card, { glance, principle, formAnswers }) : null)
  for (const answer of answers.slice(0, -1)) {
    const mayChoose = mayRead || answer.when?.some((word) => NEED_NO_RECORDS.includes(word))
    if (!mayChoose || !fits(answer, given)) continue
    const card = cardOf(answer)
    if (card || !answer.card) return { answer, card }
  }
  const last = answers.at(-1)!
  return { answer: last, card: cardOf(last) }
}

/** Calculated answers come before the written ones. */
function computedAnswer({ script, glance, mayRead, answers }: ReplyContext): Answer | null {
  const say = script.tells && mayRead && !answers ? computedAnswerFor(script.tells, glance) : null
  return say && { say }
}

// ---- Who mustn't run ----

/**
 * The question card about what the runner complains of. It comes with the first answer and other advice about it, unless
 * that says 现在就打 120, and with each warning.
 */
function cardAboutBody({ script, more, glance }: ReplyContext): ReplyCard | null {
  const shownAt = glance.now.getTime()
  const reported = openComplaints(glance).find((one) => one.at === shownAt && one.script === script.id)
  const danger = reported ?? complaintMeant(glance)
  if (!danger || more) return null
  const isAdvice =
    (danger.at === shownAt || danger.script === script.id) && danger.trouble !== 'until-emergency'
  if (!isAdvice && !isTrouble(script.id) && script.id !== 'while-returning') return null
  const questions = TROUBLES[danger.trouble].card
  const card = draftCard({ tool: 'askAthlete', questions }, { glance, principle: null, formAnswers: [] })
  return card && { ...card, about: { danger, shownAt } }
}

/** After the other changes, there may still be a run: fewer repetitions, or the same on another day. */
const LEAVE_NO_RUN: readonly WishAction[] = ['goal', 'enter']

/** With 停练, 周五的课挪到周六 would plan a run for tomorrow. */
const movesRunTooSoon = (glance: Glance): boolean =>
  planChanges(glance)!.some(
    ({ date, before, after }) =>
      !allowsRuns(limitsOn(glance, date).allowed) &&
      after.some((details) => details.activityType === 'RUN' && !before.includes(details)),
  )

/** Whether he speaks of what the runner complains of, and not of what they ask */
function complaintComesFirst(meant: Complaint, { script, glance }: ReplyContext): boolean {
  if (script.id === meant.trouble) return false
  const open = openComplaints(glance)
  const isReport = open.some(({ at }) => at === glance.now.getTime())
  // Words end nothing, so he shows the card that does.
  if (bodySituations.feelsBetter(glance) && !isReport) return true
  // 又犯了 has no answer of its own.
  if (isReport && script.id === FALLBACK_SCRIPT_ID) return true
  // Only a cold or a fever leaves room for advice about something else.
  const advised = meant.trouble === 'while-ill' ? open : [meant]
  return complaintToWarnOf(glance) !== undefined && !advised.some((one) => one.script === script.id)
}

/**
 * The gate that every answer passes: if it may lead to running, and the runner mustn't run, or mustn't run hard, another
 * script is used instead.
 */
function instead(
  given: ReplyContext,
  { answer: { when = [] }, card }: ReturnType<typeof choose>,
): Script | null {
  const { script, more, glance, mayRead, answers, formAnswers } = given
  const emergency = openComplaints(glance).find(({ trouble }) => trouble === 'until-emergency')
  // Only first aid comes before it. A press on a card asks nothing.
  if (emergency && glance.parsed.text && !script.hears)
    return script.id === emergency.trouble ? null : scriptWithId(emergency.trouble)
  // Answers about a conversation's subject never lead to running, but those after a question card may.
  if (!script.leadsOut || (answers && !formAnswers)) return null
  const meant = complaintMeant(glance)
  if (meant && complaintComesFirst(meant, given)) return scriptWithId(meant.trouble)
  if (card?.tool === 'generateTrainingPlan' && hasLittleTime(glance)) return scriptWithId('short-time')
  const asksForRuns = !more && script.does?.some((does) => !LEAVE_NO_RUN.includes(does))
  // Without permission to look at the records, he only reckons with what the runner has told him.
  if (!(mayRead || meant) || !(script.runs || script.strains || asksForRuns)) return null
  if (mayRun(glance)) {
    if (!script.strains) return null
    if (meant?.wayBack === 'onlyEasy') return scriptWithId(meant.trouble)
    if (bodySituations.injured(glance)) return scriptWithId('while-hurting')
    return limitSituations.returning(glance) ? scriptWithId('while-returning') : null
  }
  const reckonsWithIt =
    when.some((word) => /^(stopped|pain|hurt)/.test(word)) ||
    card?.form === 'return-week' ||
    (card?.tool === 'changeMyPlan' && !movesRunTooSoon(glance)) ||
    // Written answers about other sports also speak of running.
    ((script.does ?? script.tells) && wantsOtherSport(glance))
  return reckonsWithIt ? null : scriptWithId('while-stopped')
}

// ---- In words ----

const HAN = /\p{Script=Han}/u
const LATIN = /[\da-z]/i

/** Joins two texts, with a space only between Chinese and a digit or letter, or after a list mark */
function joined(before: string, after: string): string {
  const [left, right] = [before.replace(/(?<!^|\n|-) +$/, ''), after.replace(/^ +/, '')]
  const [last = '', first = ''] = [left.at(-1), right[0]]
  const isSeam = (HAN.test(last) && LATIN.test(first)) || (LATIN.test(last) && HAN.test(first))
  return left + (isSeam ? ' ' : '') + right
}

const filled = (text: string, glance: Glance): string =>
  text
    .split(FIGURE)
    .reduce((said, piece, place) => joined(said, place % 2 ? (figure(glance, piece) ?? '') : piece))

/** What a short answer may not leave out */
const MUST_BE_SAID = /\[[做停]：|医生|医院|急诊|\b1[12]0\b/

const OF_PLAN = /^(today|day|next\w*|ahead|asked)\./

/** Whether to add that today's run is easier than planned: answers that lead to running must mention it. */
function isEased({ script, glance, mayRead, answers }: ReplyContext, { when = [], say }: Answer): boolean {
  const [planned] = unfinishedOn(glance, glance.today)
  const [session] = adjustedOn(glance, glance.today)
  const isSaid = when.includes('injured') || figuresIn(say).some((name) => OF_PLAN.test(name))
  const leadsOut = script.runs && !script.isOfBody && !script.tells && mayRead && !answers
  return Boolean(leadsOut && session?.isRun) && session !== planned && !isSaid
}

/** The answer was written for somebody who is hurt. */
const isForInjured = ({ when = [] }: Answer): boolean =>
  when.some((word) => /^(injured|stopped|pain|hurt)/.test(word))

/** A sentence with a button that leads to running; 跑鞋 doesn't, nor does 打开那次跑步 */
const SENDS_RUNNING = /[^。]*\[做：(?![^\]]*(打开|填|说一句|告诉|问))[^\]]*跑(?!鞋|完)[^\]]*\][^。]*。/g

function paragraphsOf(answer: Answer, given: ReplyContext): string[] {
  const { script, depth, glance, mayRead } = given
  const { say } = answer
  const isOfOtherDay = script.ofRun && mayRead && figuresIn(say).length > 0 && figure(glance, 'asked.day')
  const isShort = depth === 'brief' && !script.hears
  // Runners who are ill or in danger get the figures, without the advice that follows from them.
  const hasOnlyFigures = complaintToWarnOf(glance) && script.reads && !script.isOfBody && !script.tells
  const isSpared = !script.isOfBody && !isForInjured(answer) && !mayRun(glance)
  return [
    ...(isEased(given, answer) ? scriptWithId('while-eased').answers[0]!.say : []),
    ...(isOfOtherDay ? scriptWithId('no-records-of-day').answers[0]!.say : []),
    ...say
      .filter(
        (text, place) =>
          !place || (hasOnlyFigures ? /\.table\}|^!\[/.test(text) : !isShort || MUST_BE_SAID.test(text)),
      )
      .flatMap((text) => (isSpared ? text.replaceAll(SENDS_RUNNING, '') || [] : text)),
  ]
}

function runOf(say: readonly string[], { glance, script }: ReplyContext): Run | undefined {
  const groups = figuresIn(say).map((name) => name.split('.')[0])
  if (groups.includes('reps')) return lastReps(glance)
  if (groups.includes('same')) return sameRouteRuns(glance)?.run
  if (groups.includes('lastRace')) return lastRace(glance)
  return pictureFor(glance, script)?.run ?? runInQuestion(glance)
}

export function replyTo(given: ReplyContext): Reply {
  const fixed = given.more ?? computedAnswer(given)
  const chosen = fixed ? { answer: fixed as Answer, card: null } : choose(given)
  const script = instead(given, chosen)
  if (script) return replyTo({ ...given, script, more: undefined, answers: undefined })
  const { answer, card } = chosen
  const passages: Passage[] = []
  const text = paragraphsOf(answer, given)
    .map((paragraph) => filled(paragraph, given.glance))
    .join('\n\n')
    .replaceAll(/\{book:([^}]+)\}/g, (_, place: string) => {
      if (given.hasDesk) return ''
      const passage = passageAt(place)
      passages.push(passage)
      return markerOf(passage)
    })
  return {
    script: given.script,
    text,
    passages,
    card,
    questions: card?.form ? null : cardAboutBody(given),
    run: runOf(answer.say, given),
  }
}
