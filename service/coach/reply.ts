import type { FormAnswerEntry } from '../../src/lib/api/coach.ts'
import type { AnswerDepth } from '../../src/lib/api/coach-stream.ts'
import { bodySituations, mayRun } from '../figures/body.ts'
import type { Glance, Run } from '../figures/glance.ts'
import { adjustedOn, unfinishedOn } from '../figures/plan.ts'
import { lastRace, lastReps, lastRun, sameRouteRuns } from '../figures/which-run.ts'
import { draftCard } from './cards/cards.ts'
import { asksOther } from './changes/wanted-session.ts'
import { markerOf, passageAt, type Passage } from './desk/passages.ts'
import { pictureFor } from './drawing.ts'
import type { Meant } from './meaning.ts'
import { isOfOthers } from './parsing/body.ts'
import { scriptWithId, type Answer, type Script } from './texts/scripts.ts'
import { figure, situations } from './computed/figures.ts'
import { tellFor } from './computed/tellers.ts'

/** From a script to what the coach says to this runner */

export interface Replying extends Pick<Meant, 'script' | 'more'> {
  glance: Glance
  /** The answers among which he chooses; the script's own, or those that meet a question card */
  answers?: readonly Answer[]
  /** The runner's answers to a question card */
  told?: readonly FormAnswerEntry[]
  /** He may look at the runner's records. */
  mayRead: boolean
  /** How often this script has answered in the conversation */
  turn?: number
  /** What he said last that holds for everybody */
  principle?: string | null
  depth?: AnswerDepth
  /** Other books lie before him, so he quotes none of his own. */
  hasDesk?: boolean
}

export interface Reply {
  script: Script
  text: string
  passages: Passage[]
  card: ReturnType<typeof draftCard>
  /** Which run he is talking about */
  run: Run | undefined
}

// ---- Does it fit? ----

/** hurt=walking and pain>3 of a question card */
function isTold(word: string, told: readonly FormAnswerEntry[]): boolean {
  const [, id, sign, wanted] = /^(\w+)([=>])(.+)$/.exec(word)!
  const entry = told.find(({ questionId }) => questionId === id)
  return sign === '>' ? (entry?.value ?? 0) > Number(wanted) : entry?.optionIds?.includes(wanted!) === true
}

function holds(word: string, { glance, script, told = [] }: Replying): boolean {
  if (/[=>]/.test(word)) return isTold(word, told)
  if (word === 'chart') return pictureFor(glance, script) !== null
  return situations[word.replace('!', '')]!(glance) !== word.startsWith('!')
}

const FIGURE = /\{(?!book:)([^}]+)\}/g
const figuresIn = (say: readonly string[]) => [...say.join('\n').matchAll(FIGURE)].map(([, name]) => name!)

const fits = ({ when = [], say }: Answer, asked: Replying) =>
  when.every((word) => holds(word, asked)) &&
  figuresIn(say).every((name) => figure(asked.glance, name) !== null)

function choose(asked: Replying): { answer: Answer; card: Reply['card'] } {
  const { glance, script, answers = script.answers, mayRead, turn = 0, principle = null, told = [] } = asked
  const last = answers.at(-1)!
  const possible: ReturnType<typeof choose>[] = []
  for (const answer of mayRead ? answers : [last]) {
    // The last one says nothing of the runner, so it always holds.
    if (answer !== last && !fits(answer, asked)) continue
    const card = answer.card ? draftCard(answer.card, { glance, principle, told }) : null
    if (answer !== last && answer.card && !card) continue
    possible.push({ answer, card })
    // Only where answers take turns do the others matter.
    if (!script.inTurn) break
  }
  return possible[turn % possible.length]!
}

/** What is reckoned comes before the texts. */
function reckoned({ script, glance, mayRead, answers }: Replying): Answer | null {
  const say = script.tells && mayRead && !answers ? tellFor(script.tells, glance) : null
  return say && { say }
}

// ---- Who mustn't run ----

/** What is said of a danger or an illness in place of all that may lead out */
const heldBy = ({ complaint }: Glance): string | null =>
  complaint?.danger ?? (complaint?.isIll ? 'while-ill' : null)

const NEEDS_A_DOCTOR = new Set(['until-seen', 'until-emergency', 'danger-life'])

/** Null where nothing keeps the runner from it, or the answer reckons with that already */
function instead(
  { script, more, glance, mayRead, answers, told }: Replying,
  { answer: { when = [] }, card }: ReturnType<typeof choose>,
): Script | null {
  // What he says of a mate's run leads nowhere; what meets a question card may.
  if (answers && !told) return null
  const held = heldBy(glance)
  // Who is ill is answered what he tells of it, and wants because of it.
  const isTold =
    !script.runs && (script.isOfBody || script.does) && (glance.parsed.isIll ?? glance.parsed.course)
  // What only has somebody rest, or see a doctor this week, never takes the place of one today.
  const canWait = script.hears
    ? script.stops === 'while-lame' && !isOfOthers(glance.parsed)
    : script.stops === 'for-today'
  if (held && NEEDS_A_DOCTOR.has(held) && canWait) return scriptWithId(held)
  if (held && script.leadsOut && script.id !== held && !(isTold && held === 'while-ill'))
    return scriptWithId(held)
  const isMore = script.does?.some((does) => ['add', 'more', 'make'].includes(does))
  if (more || !(script.runs || script.strains || isMore)) return null
  if (mayRun(glance))
    return script.strains && mayRead && bodySituations.injured(glance) ? scriptWithId('while-hurting') : null
  const reckonsWithIt =
    when.some((word) => /^(stopped|pain|hurt)/.test(word)) ||
    card?.form === 'return-week' ||
    asksOther(glance)
  return mayRead && bodySituations.stopped(glance) && !reckonsWithIt ? scriptWithId('while-stopped') : null
}

// ---- In words ----

const HAN = /\p{Script=Han}/u
const LATIN = /[\da-z]/i

/** Between Chinese and a digit or a letter stands a space, and none between anything else; a list keeps its own. */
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

/** What leads to a run names the one that the day asks for, where that is less than was planned. */
function isEased({ script, glance, mayRead, answers }: Replying, { when = [], say }: Answer): boolean {
  const [planned] = unfinishedOn(glance, glance.today)
  const [session] = adjustedOn(glance, glance.today)
  const isSaid = when.includes('injured') || figuresIn(say).some((name) => OF_PLAN.test(name))
  const leadsOut = script.runs && !script.isOfBody && !script.tells && mayRead && !answers
  return Boolean(leadsOut && session?.isRun) && session !== planned && !isSaid
}

function paragraphsOf(answer: Answer, given: Replying): string[] {
  const { script, depth, glance, mayRead } = given
  const { say } = answer
  const isOfOtherDay = script.ofRun && mayRead && figuresIn(say).length > 0 && figure(glance, 'asked.day')
  const isShort = depth === 'brief' && !script.hears
  // To whom mustn't run he tells what was, without what follows from it.
  const isOnlyTold = heldBy(glance) && script.reads && !script.isOfBody && !script.tells
  return [
    ...(isEased(given, answer) ? scriptWithId('while-eased').answers[0]!.say : []),
    ...(isOfOtherDay ? scriptWithId('no-records-of-day').answers[0]!.say : []),
    ...say.filter(
      (text, place) =>
        !place || (isOnlyTold ? /\.table\}|^!\[/.test(text) : !isShort || MUST_BE_SAID.test(text)),
    ),
  ]
}

/** He talks of the run whose figures he names, or that he draws. */
function runOf(say: readonly string[], { glance, script }: Replying): Run | undefined {
  const groups = figuresIn(say).map((name) => name.split('.')[0])
  if (groups.includes('reps')) return lastReps(glance)
  if (groups.includes('same')) return sameRouteRuns(glance)?.run
  if (groups.includes('lastRace')) return lastRace(glance)
  return pictureFor(glance, script)?.run ?? lastRun(glance)
}

export function replyTo(given: Replying): Reply {
  const told = given.more ?? reckoned(given)
  const chosen = told ? { answer: told as Answer, card: null } : choose(given)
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
  return { script: given.script, text, passages, card, run: runOf(answer.say, given) }
}
