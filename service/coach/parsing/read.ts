import type { DateKey } from '../../../src/lib/time.ts'
import { EMPTY_QUESTION, type ParsedQuestion } from '../../figures/parsed-question.ts'
import { periodsIn, withoutPeriods } from '../../figures/periods.ts'
import { nameQuoted, paceNamed, timeNamed } from '../../figures/question.ts'
import { courseOf, painScoreOf, siteNamed, speaksOfIllness } from './body.ts'
import { distanceIn, kindIn, measureIn, requestedFigureIn, sportIn, unitIn } from './named.ts'
import { normalizeQuestion } from './plain.ts'
import { wordsOfNow } from './reported.ts'
import { shapeOf } from './shape.ts'
import { peopleNamedIn, type KnownPerson } from './who.ts'
import { ownWords, perhapsOwnWords } from './whose.ts'
import { SHIFTED_BY_DAYS, splitAtNewDay } from './wish.ts'

/** Turns the words of a question into a `ParsedQuestion`. */

const WRONG_HEART = /心率.{0,8}(不准|不对|错|乱|假|偏|丢)|(修|改|校).{0,4}心率/
const WRONG_LAPS =
  /(圈|分段|距离|GPS|轨迹).{0,8}(不准|不对|错|短|长了|漂|少了|多了)|(改|校正|修).{0,4}(圈|距离)|记成|量成/i

/** Removed before looking for a time, because a pace isn't one */
const PACE = /配速\s*\d[:：分]\d*|\d\s*[:：分]\s*(\d\d|半)?\s*的?配速?/g

/** How the plan's page words a change: 帮我调整这份课表本周：本周跑量降 10%。请直接给我… */
const FRAME = /^帮我调整这份课表.{1,8}：(.+?)。请直接给我.*$/
export const withoutPlanPageFrame = (question: string): string => question.replace(FRAME, '$1')

export interface Asker {
  today: DateKey
  /** The runner's teammates and friends */
  known?: readonly KnownPerson[]
  /** The names of the runner's teams */
  teams?: readonly string[]
}

/** Leaves `wish` null: `wishIn` reads it once a script shows what the runner wants to change. */
export function readQuestion(question: string, { today, known = [], teams = [] }: Asker): ParsedQuestion {
  const text = normalizeQuestion(question)
  const [stands] = splitAtNewDay(text.replace(SHIFTED_BY_DAYS, ''))
  const rest = withoutPeriods(text, today)
  const who = peopleNamedIn(text, known, teams)
  const names = known.flatMap(({ id, names: own }) => (who.mates.includes(id) ? own : []))
  const own = ownWords(text, names)
  const ofBody = own || text
  const ofNow = wordsOfNow(ofBody)
  const course = courseOf(ofNow)
  const yes = (words: RegExp, said = rest) => words.test(said) || null
  return {
    ...EMPTY_QUESTION,
    text,
    typed: question,
    own,
    perhapsOwn: perhapsOwnWords(text, names),
    shape: shapeOf(question, today, names),
    past: periodsIn(text, today).filter(({ from }) => from <= today),
    ahead: periodsIn(stands, today, 'future'),
    ...who,
    name: nameQuoted(text),
    sport: sportIn(rest),
    kind: kindIn(rest),
    km: distanceIn(rest),
    seconds: timeNamed(rest.replaceAll(PACE, '')),
    pace: paceNamed(rest),
    turn: requestedFigureIn(rest),
    measure: measureIn(rest),
    unit: unitIn(rest),
    isLeast: yes(/最([短少慢低小])|没(怎么|有)?[跑练动]/),
    isAll: yes(/历年|历史|历次|每次|所有|都|全部?|列|哪些/),
    isAtLeast: yes(/公里(以上|\+|多的)|超过\d|过\d+公里/),
    last: Number(/最近(\d+)(?:次|场|个)/.exec(text)?.[1]) || null,
    wrong: WRONG_HEART.test(text) ? 'heart' : WRONG_LAPS.test(text) ? 'laps' : null,
    site: siteNamed(ofBody),
    course,
    isIll: (speaksOfIllness(ofNow) && course !== 'better' && course !== 'healed') || null,
    painScore: painScoreOf(ofBody),
  }
}

// ---- Follow-up questions ----

/** A follow-up question never takes these fields from the question before it, even if they are null. */
const OWN: readonly (keyof ParsedQuestion)[] = ['text', 'own', 'perhapsOwn', 'shape', 'wish']

const isLeftOut = (value: unknown) => value === null || (Array.isArray(value) && !value.length)

/** Completes a follow-up question such as 那上周呢 from the previous question. */
export function fillFromPrevious(before: ParsedQuestion, named: ParsedQuestion): ParsedQuestion {
  const said = Object.entries(named).filter(
    ([key, value]) => OWN.includes(key as keyof ParsedQuestion) || !isLeftOut(value),
  )
  return { ...before, ...Object.fromEntries(said) }
}

const OPENING = /^(那么?|还是|然后|还有|哦+|嗯+|好的?|行|所以|对了|另外|哎)[，,。\s]*/
/** The placeholders of a shape, and words that ask for nothing by themselves */
const EMPTY =
  /[\s，,。？?！!~～DFKSRTNP]|呢|吗|啊|呀|吧|嘛|的|了|话|是|那|也|又|再|全|场|次|个|我|他|她|跑|练|怎么样|如何|多少|半|前|后|一/g

/** With these words a question asks for advice, not for a figure: 一周跑多少合适 */
const COUNSEL =
  /合适|应该|该|怎么(?!样)|如何|要不要|能|可以|要(休息|歇|停)|建议|正常|标准|够|为什么|影响|才|目标|想/
const OF_ALL = new Set<ParsedQuestion['turn']>(['best', 'most', 'top', 'first', 'last', 'streak', 'rest'])

/** Whether a question asks for a figure from the records */
export const asksFigure = ({ text, turn, past, ahead, measure }: ParsedQuestion): boolean =>
  turn !== null &&
  !COUNSEL.test(text) &&
  (past.length > 0 || OF_ALL.has(turn) || ((turn === 'each' || measure === 'km') && !ahead.length))

const DONE = /了|过|[上那]次|刚|昨|前天|去年|以来|最/
const OF_PLAN = /(计划|课表)(里|中|上|跑?(多少|几))/
/** 周日跑多少 is about the next Sunday, 周日跑了多少 about the last one. 下周 and 计划里最长的 are about the plan. */
export const isAboutPlan = ({ text, past, ahead }: ParsedQuestion, today: DateKey): boolean =>
  OF_PLAN.test(text) ||
  ahead.some(({ from, of }) => from > today && (!past.length || (of === 'day' && !DONE.test(text))))

/** Whether a question can ask for another figure from the same records or plan as the previous one: 哪次最累, 比 11 月多吗 */
export function asksAnotherFigure({
  text,
  turn,
  measure,
  past,
  ahead,
  mates,
  isOfTeam,
  kind,
  km,
}: ParsedQuestion): boolean {
  if (COUNSEL.test(text)) return false
  if (turn === 'compare') return text.startsWith('比') && past.length === 1
  const isOfItself = past.length || ahead.length || mates.length || isOfTeam || kind || km
  return !isOfItself && (turn ?? measure) !== null && !/^我|过|要|算/.test(text)
}

/** 那半马呢 only names a distance; 我12月跑了多少 is a whole question. */
export const isFragment = ({ text, shape }: ParsedQuestion): boolean =>
  !/^我.*(多少|几)|跑了?(多少|几)/.test(text) &&
  /[DFKSRTP]/.test(shape) &&
  !shape.replace(OPENING, '').replaceAll(EMPTY, '')
