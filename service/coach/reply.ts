import type { FormAnswerEntry } from '../../src/lib/api/coach.ts'
import type { AnswerDepth } from '../../src/lib/api/coach-stream.ts'
import { bodySituations } from '../figures/body.ts'
import { limitSituations, mayRun } from '../figures/limits.ts'
import type { Glance, Run } from '../figures/glance.ts'
import type { WishAction } from '../figures/parsed-question.ts'
import { adjustedOn, unfinishedOn } from '../figures/plan.ts'
import { lastRace, lastReps, runInQuestion, sameRouteRuns } from '../figures/which-run.ts'
import { draftCard } from './cards/cards.ts'
import { hasLittleTime } from './cards/plans.ts'
import { CARD_OF } from './complaint.ts'
import { wantsOtherSport } from './changes/wanted-session.ts'
import { markerOf, passageAt, type Passage } from './desk/passages.ts'
import { pictureFor } from './drawing.ts'
import type { DangerCard } from './conversation.ts'
import type { Meaning } from './meaning.ts'
import { isAboutOthers } from './parsing/whose.ts'
import { ownDangersIn } from './texts/dangers.ts'
import { scriptWithId, type Answer, type Script } from './texts/scripts.ts'
import { dangerMeant, figure, situations } from './computed/figures.ts'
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

export interface Reply {
  script: Script
  text: string
  passages: Passage[]
  card: (ReturnType<typeof draftCard> & { about?: DangerCard }) | null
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
const NEED_NO_RECORDS = ['fresh', 'inTheOpen']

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

/** The id of the script that warns a runner who is in danger or ill */
const warningFor = ({ complaint }: Glance): string | null => complaint.dangers[0]?.stops ?? null

/** The card that ends a danger. It comes with each warning, and with the first answer unless that says 现在就打 120. */
function cardAboutDanger({ script, more, glance }: ReplyContext): Reply['card'] {
  const danger = dangerMeant(glance)
  const questions = danger && CARD_OF[danger.stops]
  const shownAt = glance.now.getTime()
  const isFirst = danger?.at === shownAt && danger.stops !== 'until-emergency'
  if (!questions || more || !(isFirst || script.id === danger.stops)) return null
  const card = draftCard({ tool: 'askAthlete', questions }, { glance, principle: null, formAnswers: [] })
  return card && { ...card, about: { danger, shownAt } }
}

/** After the other changes, there may still be a run: fewer repetitions, or the same on another day. */
const LEAVE_NO_RUN: readonly WishAction[] = ['free', 'race', 'keep', 'goal', 'enter']

/** The script to use instead if the runner mustn't run, or mustn't run hard; null if the answer can be given as it is */
function instead(
  { script, more, glance, mayRead, answers, formAnswers }: ReplyContext,
  { answer: { when = [] }, card }: ReturnType<typeof choose>,
): Script | null {
  // Answers about a conversation's subject never lead to running, but those after a question card may.
  if (answers && !formAnswers) return null
  const warning = warningFor(glance)
  if (!warning && card?.tool === 'generateTrainingPlan' && hasLittleTime(glance))
    return scriptWithId('short-time')
  // Ill runners still get an answer about their illness, and the changes that they want because of it.
  const isAboutIllness =
    !script.runs && (script.isOfBody || script.does) && (glance.parsed.isIll ?? glance.parsed.course)
  // 胸口不疼了 after 胸口疼 reports nothing new.
  const isKnown =
    script.hears &&
    script.id !== warning &&
    !glance.complaint.dangers.some(({ at }) => at === glance.now.getTime()) &&
    ownDangersIn(glance.parsed.own).length > 0
  // Advice that can wait never replaces an urgent warning.
  const canWait = script.hears
    ? ['while-lame', 'doctor-said'].includes(script.stops!) && !isAboutOthers(glance.parsed)
    : script.stops === 'for-today'
  if (warning && CARD_OF[warning] && (isKnown || (canWait && warning !== script.stops)))
    return scriptWithId(warning)
  if (warning && script.leadsOut && script.id !== warning && !(isAboutIllness && warning === 'while-ill'))
    return scriptWithId(warning)
  const asksForRuns = script.does?.some((does) => !LEAVE_NO_RUN.includes(does))
  if (more || !(script.runs || script.strains || asksForRuns)) return null
  if (mayRun(glance)) {
    if (!script.strains || !mayRead) return null
    if (bodySituations.injured(glance)) return scriptWithId('while-hurting')
    return limitSituations.returning(glance) ? scriptWithId('while-returning') : null
  }
  const reckonsWithIt =
    when.some((word) => /^(stopped|pain|hurt)/.test(word)) ||
    card?.form === 'return-week' ||
    // Such a draft has no runs that the runner mustn't do.
    card?.tool === 'changeMyPlan' ||
    wantsOtherSport(glance)
  return mayRead && limitSituations.stopped(glance) && !reckonsWithIt ? scriptWithId('while-stopped') : null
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
  const hasOnlyFigures = warningFor(glance) && script.reads && !script.isOfBody && !script.tells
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
    card: card ?? cardAboutDanger(given),
    run: runOf(answer.say, given),
  }
}
