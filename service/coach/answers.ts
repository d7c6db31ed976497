import type { FormAnswerEntry } from '../../src/lib/api/coach.ts'
import type { AnswerDepth } from '../../src/lib/api/coach-stream.ts'
import { draftCard, isKnown } from './cards.ts'
import { driveLeftOut } from './drive-home.ts'
import { pictureFor } from './drawing.ts'
import { figure, situations } from './figures.ts'
import { asksToGo, hardWhileHurt, isOfNow, stopInWords, verdictOn, type Leaves } from './own-day.ts'
import { isOfOther } from './told/who.ts'
import { NAMED } from './reading/body.ts'
import { lastRace, lastReps, lastRun, sameWay } from '../figures/which-run.ts'
import type { Glance, Run } from '../figures/glance.ts'
import { markerOf, passageAt, type Passage } from './passages.ts'
import {
  asksForPicture,
  dayWithoutRun,
  scriptWithId,
  tooFewForPicture,
  type Answer,
  type Script,
} from './scripts.ts'
import { besideMate, suited } from './suited.ts'

/** From a script to what the coach says to this runner */

export interface Asked {
  glance: Glance
  script: Script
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
  text: string
  passages: Passage[]
  card: ReturnType<typeof draftCard>
  /** Which run he is talking about */
  run: Run | undefined
  /** It keeps somebody from running, and is said again as often as they ask. */
  holdsBack?: boolean
  /** It answers two questions. */
  isOfBoth?: boolean
}

// ---- Does it fit? ----

/** hurt=walking and pain>3 of a question card; can=changeMyPlan of himself */
function isTold(word: string, told: readonly FormAnswerEntry[]): boolean {
  const [, id, sign, wanted] = /^(\w+)([=>])(.+)$/.exec(word)!
  if (id === 'can') return isKnown(wanted!)
  const entry = told.find(({ questionId }) => questionId === id)
  return sign === '>' ? (entry?.value ?? 0) > Number(wanted) : entry?.optionIds?.includes(wanted!) === true
}

function holds(word: string, { glance, told = [] }: Asked): boolean {
  if (/[=>]/.test(word)) return isTold(word, told)
  const name = word.replace('!', '')
  return situations[name]!(glance) !== word.startsWith('!')
}

const FIGURE = /\{(?!book:)([^}]+)\}/g
const figuresIn = ({ say }: Answer) => [...say.join('\n').matchAll(FIGURE)].map(([, name]) => name!)

const fits = (answer: Answer, asked: Asked) =>
  (answer.when ?? []).every((word) => holds(word, asked)) &&
  figuresIn(answer).every((name) => figure(asked.glance, name) !== null)

function choose(asked: Asked) {
  const { glance, script, answers = script.answers, mayRead, turn = 0, principle = null, told = [] } = asked
  const last = answers.at(-1)!
  const possible: { answer: Answer; card: Reply['card'] }[] = []
  for (const answer of mayRead ? answers : [last]) {
    // The last one says nothing of the runner, so it always holds.
    if (answer !== last && !fits(answer, asked)) continue
    const card = answer.card ? draftCard(answer.card, { glance, principle, told, say: answer.say }) : null
    if (answer !== last && answer.card && !card) continue
    possible.push({ answer, card })
    // Only where answers take turns do the others matter.
    if (!script.inTurn) break
  }
  return possible[turn % possible.length]!
}

/** Half of it is for what has hurt for some time; a place that is new rests first. */
function leftBy({ leaves }: Answer, script: Script, glance: Glance): Leaves | undefined {
  const left = leaves ?? script.leaves
  return left === 'half' && situations.hurtsElsewhere!(glance) ? 'nothing' : left
}

/** Nothing but what holds for everybody fits. */
export const isGeneral = (glance: Glance, script: Script): boolean =>
  choose({ glance, script, mayRead: true }).answer === script.answers.at(-1)

/** How much running the answer to this question leaves */
export const leavesOf = (glance: Glance, script: Script): Leaves | undefined =>
  leftBy(choose({ glance, script, mayRead: true }).answer, script, glance)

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

/** Whoever asks whether to run hears first what becomes of that very day. */
function ofOwnDay(answer: Answer, { script, answers, glance }: Asked): string[] | null {
  const { say, when = [] } = answer
  const left = leftBy(answer, script, glance)
  if (!left || answers || when.includes('stopped')) return null
  const isStopped = situations.stopped!(glance)
  const isOfRunning = isOfNow(glance) || NAMED.asksHard.test(glance.question)
  if (isStopped && (left === 'nothing' || !asksToGo(glance) || !isOfRunning)) return null
  const ofHard = when.includes('injured') ? null : hardWhileHurt(glance, left)
  const verdict = isStopped ? stopInWords(glance) : (verdictOn(glance, left) ?? ofHard)
  return verdict ? [verdict, ...say.slice(1).filter((text) => !/\[做：[^\]]*跑/.test(text))] : null
}

/** 每坐一小时起来走两分钟 leaves it open whether to run, 先歇几天 and 跑着不疼就行 don't. */
const OF_RUNNING = /跑(?!完|了|前|步的人|快，|鞋|团)|歇|停|不(做|上|去|练)|照(练|上|常)|能[上去练]/

/** What he would say before anything is added */
export const adviceFor = (glance: Glance, script: Script): readonly string[] =>
  choose({ glance, script, mayRead: true }).answer.say

/** Whether the answer begins with that where somebody asks whether to run */
export function saysWhether(glance: Glance, script: Script): boolean {
  const asked = { glance, script, mayRead: true }
  const { answer } = choose(asked)
  return ofOwnDay(answer, asked) !== null || OF_RUNNING.test(answer.say[0]!)
}

function paragraphsFor(answer: Answer, asked: Asked): string[] {
  const { script, answers, depth, glance, mayRead } = asked
  const isOwn = mayRead && !isOfOther(glance)
  const ofDay = isOwn ? ofOwnDay(answer, asked) : null
  const isShort = depth === 'brief' && !script.id.startsWith('danger-')
  const advice = ofDay ?? answer.say
  const { when = [] } = answer
  const told = {
    script,
    isForStopped: when.includes('stopped'),
    isForHurt: when.includes('injured') || when.includes('stopped'),
    isKnown: answers !== undefined || ofDay !== null,
  }
  const say = (
    isOwn ? suited(advice, told, glance) : mayRead ? besideMate(advice, script, glance) : advice
  ).filter((text, place) => !isShort || !place || MUST_BE_SAID.test(text))
  const isOfOtherDay = script.ofRun && figuresIn(answer).length > 0 && figure(glance, 'asked.day')
  const lacksPicture =
    script.chart && mayRead && asksForPicture(glance.question) && !situations.chart!(glance)
  return [...(isOfOtherDay ? [dayWithoutRun] : []), ...say, ...(lacksPicture ? [tooFewForPicture] : [])]
}

/** He talks of the run whose figures he names, or that he draws. */
function runOf(answer: Answer, glance: Glance): Run | undefined {
  const groups = figuresIn(answer).map((name) => name.split('.')[0])
  if (groups.includes('reps')) return lastReps(glance)
  if (groups.includes('same')) return sameWay(glance)?.run
  if (groups.includes('lastRace')) return lastRace(glance)
  return pictureFor(glance)?.run ?? lastRun(glance)
}

/** 我想跑，就三公里; 比赛还能去吗 */
const WANTS_OUT =
  /(?<!不)(还?能|可以|要不要|就|想)(不能)?(去|再|先|出去|慢慢?|就|开始|马上|[今明]天|[这下]周)*[跑练参去][^\s，。]{0,4}([吗不]|一下|[两三五\d]|$)|能不能(先|再|去)?跑|还[跑练去]吗|(?<goes>[跑练去])不\k<goes>|跑(?!鞋)[^\s，。]{0,6}[行成][吗不吧]/

/** 我现在 5 公里能跑多少 wishes for no run. */
const ASKS_RESULT = /(\d公里|[半全]马|马拉松).{0,4}(能|会)跑(多少|多快|几|[进到出])/

/** 能练上半身吗 */
const SPARES_LEGS = /上半身|上肢|核心|骑|游泳|椭圆|瑜伽|拉伸|普拉提|划船|走/

/** 只是鼻塞，可以慢跑 is for whoever has no injury. */
const INVITES = /^可以，|能跑|(可以|照常?)慢?跑/

/** 要练，深蹲、提踵 */
const LOADS_LEGS = /深蹲|提踵|硬拉|弓步|分腿蹲/
const JUMPS = /跳[绳箱跃]|跳起|弹跳/

/** What whoever mustn't run hears in place of it: a little of it, or half of it, is for who may run at all. */
function insteadWhileStopped(
  { when = [], say, card }: Answer,
  { glance, script, answers, mayRead }: Asked,
): string | null {
  if (!mayRead || answers || typeof card === 'object' || !situations.stopped!(glance)) return null
  // It is written for whoever mustn't run; only how far isn't for them to ask.
  if (when.includes('stopped') && !/公里/.test(glance.question)) return null
  // 走路不疼就能带 is for whoever leads a team.
  const isOfLeading = script.id.startsWith('lead-') && !situations.leadsTeam!(glance)
  // The day is spoken of before its advice.
  if (script.leaves && !isOfLeading) return null
  // 周三想骑车，加上
  if (script.does && situations.asksOther!(glance)) return null
  if (!script.does && SPARES_LEGS.test(glance.question)) return null
  const invites = INVITES.test(say[0]!)
  const isForNow = script.trains || isOfNow(glance)
  const wantsOut =
    !script.does &&
    (!script.isOfBody || invites || isOfLeading) &&
    isForNow &&
    WANTS_OUT.test(glance.question) &&
    !ASKS_RESULT.test(glance.question)
  const isOfLegs = !script.does && !script.isOfBody
  if (wantsOut || (script.trains === true && when.includes('injured'))) return 'while-stopped'
  if (isOfLegs && JUMPS.test(say[0]!)) return 'while-stopped'
  return isOfLegs && LOADS_LEGS.test(say[0]!) ? 'strength-while-stopped' : null
}

export function replyTo(given: Asked): Reply {
  const instead = insteadWhileStopped(choose(given).answer, given)
  const asked = instead ? { ...given, script: scriptWithId(instead), answers: undefined } : given
  const { answer, card } = choose(asked)
  const passages: Passage[] = []
  const text = paragraphsFor(answer, asked)
    .map((paragraph) => filled(paragraph, asked.glance))
    .join('\n\n')
    .replaceAll(/\{book:([^}]+)\}/g, (_, place: string) => {
      if (asked.hasDesk) return ''
      const passage = passageAt(place)
      passages.push(passage)
      return markerOf(passage)
    })
  const drive = asked.mayRead && !isOfOther(asked.glance) ? driveLeftOut(asked.glance, text) : null
  return {
    text: drive ? `${text}\n\n${drive}` : text,
    passages,
    card,
    run: runOf(answer, asked.glance),
    holdsBack: instead !== null,
  }
}
