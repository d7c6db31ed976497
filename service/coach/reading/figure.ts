import type { DateKey } from '../../../src/lib/time.ts'
import { paceNamed, timeNamed } from '../../figures/question.ts'
import { periodsIn, withoutPeriods, type Period } from '../../figures/periods.ts'
import { numberIn } from '../../figures/words.ts'
import wordings from '../data/figures.json'
import { learner, type Meant } from './examples.ts'
import { besideIt } from './follow-up.ts'
import { counted, plain } from './plain.ts'
import { dense, signsOf } from './signs.ts'

/** Which of somebody's figures a question is after: of what time, of which training, and what of it */

/** What can be asked of records; how runners word each stands in `data/figures.json`. */
export type Turn = Exclude<keyof typeof wordings, 'none'>

export type Measure = 'km' | 'time' | 'pace' | 'heart' | 'climb' | 'energy' | 'cadence' | 'steps'
export type Sport = 'RUN' | 'RIDE' | 'SWIM' | 'STRENGTH'
export type Kind = 'race' | 'trail' | 'reps' | 'long' | 'easy' | 'tempo' | 'hills' | 'hard'
export type Unit = 'day' | 'week' | 'month' | 'year'

export interface FigureAsked {
  turn: Turn
  /** Those of the past that it names */
  periods: Period[]
  sport: Sport
  kind: Kind | null
  /** Kilometres of a distance, or the least of them */
  km: number | null
  isAtLeast: boolean
  measure: Measure
  /** 破三, 40 分钟以内 */
  seconds: number | null
  /** 破 5 分配速: only those that were faster, in seconds per kilometre */
  fasterThan: number | null
  unit: Unit | null
  /** 最少, 最短, 最慢 */
  isLeast: boolean
  /** 历年, 都: each of them, not only the last */
  isAll: boolean
  /** 最近 10 场 */
  last: number | null
  /** Only those on the treadmill */
  isIndoor: boolean
  /** 心率超过 160: only those whose mean was higher */
  heartOver: number | null
  /** 五分四的慢跑: only those near this pace, in seconds per kilometre */
  near: number | null
  /** Only those that began between these hours */
  hours: readonly [from: number, to: number] | null
  /** Only those of these days of the week, Monday first */
  weekdays: readonly number[] | null
  /** 操场, 绿道: only those there */
  place: string | null
  /** Only those after the last race */
  isSinceRace: boolean
  /** Of a day's runs the one that counts, without the way there */
  isMain: boolean
  /** 这次, 那次: the one that is talked of */
  isThis: boolean
  /** 高不高, 算多吗: the figure, and what it is beside what is usual */
  isJudged: boolean
  text: string
}

/** What a question is after that names nothing else */
export const ALL_RUNS: FigureAsked = {
  turn: 'sum',
  periods: [],
  sport: 'RUN',
  kind: null,
  km: null,
  isAtLeast: false,
  measure: 'km',
  seconds: null,
  fasterThan: null,
  near: null,
  heartOver: null,
  unit: null,
  isLeast: false,
  isAll: false,
  last: null,
  isIndoor: false,
  hours: null,
  weekdays: null,
  place: null,
  isSinceRace: false,
  isMain: false,
  isThis: false,
  isJudged: false,
  text: '',
}

/** 上次, 最近一次: one of them */
export const MEANS_LAST = /上一?次|最[近后]一次|那一?次/

/** What the time is called that ends with the run that was told */
export const BEFORE = '再往前'
/** And that begins after it */
export const AFTER = '那以后'

// ---- What of a text asks ----

const ASKS =
  /[吗呢几哪啥咋谁差]|[不没][?？]*$|多[少久远长快高大]|什么|怎么|如何|是不是|有没有|([\p{Script=Han}])不\1|最[好快长多远久]|看看|统计|列|还是/u
/** 拿心率说话, 不是公里是时间: how the question is meant */
const TELLS_HOW = /^(看|拿|按|用|不是|是|算上?|不算|只)/
const COMPARES = /比(?!赛)|[跟和与]|哪|差/
const SHORT = 4

const partsOf = (text: string) =>
  text.split(/[，,。！!？?；;\n]+|(?<=\p{Script=Han})\s+(?=\p{Script=Han})/u).filter(Boolean)

/** 我想看看够没, 队里要统计 say what for. */
const SAYS_WHY = /^我?(就|也)?想(看|跟|发|给|让|要|知道)|要(统计|填|报|用|看|发)/
const isAsking = (part: string) => ASKS.test(part.replaceAll(/[没不]怎么/g, '')) && !SAYS_WHY.test(part)

/** 上周跑了几次 有没有强度: both of them, where each asks for a figure */
export function twoAsked(text: string, today: DateKey): [string, string] | null {
  const [first, second, ...more] = partsOf(text).filter(isAsking)
  if (!first || !second || more.length) return null
  const isFigure = (part: string) => turnsMeant(withoutPeriods(part, today))[0]!.of !== 'none'
  return isFigure(first) && (isFigure(second) || second.endsWith('呢')) ? [first, second] : null
}

/** 我 10 公里最快多少 想跟他吹一下: what only stands beside the question has no say in it. */
export function askingIn(text: string, today: DateKey): string {
  const parts = partsOf(text)
  const first = parts.findIndex(isAsking)
  if (parts.length < 2 || first < 0) return text
  const hasTime = (part: string) => periodsIn(part, today).length > 0
  const asking = parts.filter(isAsking)
  const isWhole = !asking.some(hasTime) || asking.some((part) => COMPARES.test(part))
  const isAhead = (part: string) => periodsIn(part, today).some(({ from }) => from > today)
  return parts
    .filter((part, place) => {
      if (isAsking(part)) return asking.length === 1 || !isAhead(part)
      if (place < first) return isWhole && !/^今天|^明天/.test(part)
      return TELLS_HOW.test(part) || part.length <= SHORT
    })
    .join(' ')
}

// ---- What is done with them: learned ----

/** As questions come to it: without times and numbers */
const ANY_DAY = '2026-01-01'
const bare = (text: string) => text.replaceAll(/\d+([.:：]\d+)?/g, '0')

const examples = Object.entries(wordings).flatMap(([turn, texts]) =>
  texts.map((text) => ({ text: bare(withoutPeriods(plain(text), ANY_DAY)), of: turn as Turn | 'none' })),
)

const turns = learner(() => examples, signsOf)

/** Word for word one of the examples, which short ones often are */
const known = new Map(examples.map(({ text, of }) => [dense(text), of]))

const knownAs = (text: string) => {
  const own = dense(bare(text))
  return known.get(own) ?? known.get(own.replace(/^我(自己)?/, ''))
}

/** It asks for a figure and can't mean anything else after one. */
export const isKnownWording = (text: string): boolean => (knownAs(text) ?? 'none') !== 'none'

/** The likeliest first; of a text without its times */
export function turnsMeant(text: string): Meant<Turn | 'none'>[] {
  const of = knownAs(text)
  return of ? [{ of, likelihood: 1 }] : turns.meaningOf(bare(text))
}

// ---- Of which training, and what of it ----

const SPORTS: [RegExp, Sport][] = [
  [/骑(?!马)|单车/, 'RIDE'],
  [/游泳|游了|游过/, 'SWIM'],
  [/力量|举铁|健身|撸铁/, 'STRENGTH'],
]
const KINDS: [RegExp, Kind][] = [
  [/越野/, 'trail'],
  [
    /比赛|赛(?!段|道)|马拉松|(?<!练|跑量|[前后上下])半马|全马|比了.{0,3}场|(多少|[几哪那这])场|破[2-4二三四](?!分)/,
    'race',
  ],
  [/间歇|重复跑|\d+\s*个\s*\d{3,4}|那[几次堂]个?\s*[2-9]00(?!\d|公)/, 'reps'],
  [/[跑次个练]长的(?!是)|长距离(?<!最长距离)|(?<!最)长跑|拉练/, 'long'],
  [/节奏跑|阈值跑/, 'tempo'],
  [/轻松跑|慢跑|恢复跑|有氧跑/, 'easy'],
  [/坡跑|上坡|爬坡|跑坡/, 'hills'],
  [/强度/, 'hard'],
]
const MEASURES: [RegExp, Measure][] = [
  [/爬升|爬了|海拔|累计上升/, 'climb'],
  [/步频/, 'cadence'],
  [/多少步(?!行)|几步|步数/, 'steps'],
  [/心率|心跳|最高到|[冲飙]到(?!终点)|最(累|狠|猛|辛苦|费劲|吃力)|累不累|累吗|强度大/, 'heart'],
  [
    /配速|每公里|(?<!最)多快|速度|快不快|慢不慢|几分配|跑[得的]?(太|有点|比.{0,4})?[快慢](?![跑的])|算.{0,2}[快慢]/,
    'pace',
  ],
  [/多久(?!没)|多长时间|时长|多少(个)?(小时|分钟|时间)|几个?(小时|分钟)|用时/, 'time'],
  [/卡路里|热量|大卡|消耗/, 'energy'],
  [/公里|多远|跑量|里程/, 'km'],
]
const HOURS: [RegExp, readonly [number, number]][] = [
  [/早上|早晨|晨跑|清晨|上午/, [0, 11]],
  [/中午|午休/, [11, 14]],
  [/下午/, [13, 18]],
  [/晚上|夜跑|傍晚/, [17, 24]],
]
const UNITS: Record<string, Unit> = { 天: 'day', 次: 'day', 周: 'week', 月: 'month', 年: 'year' }

const HALF = 21.0975
const MARATHON = 42.195

/** Kilometres in 半马, 10公里, 5000米 and 破三 */
export function distanceIn(text: string): number | null {
  if (/(?<![前后上下])半马|21公里/.test(text)) return HALF
  if (/(?<!最后|第|那|哪)一公里/.test(text)) return 1
  const [, km] = /(?<!第|后面?|前面?|头|\d|\.)(\d+(?:\.\d+)?)\s*公里(?!(?:以|之)?后)/.exec(text) ?? []
  if (km) return Number(km) === 42 ? MARATHON : Number(km)
  const [, metres] = /(\d{3,5})\s*米/.exec(text) ?? []
  if (metres) return Number(metres) / 1000
  return /马拉松|全马|破[三四](?!分)|破[34](?![\d:：分])/.test(text) ? MARATHON : null
}

/** 上次半马以后, 比赛到现在 */
const SINCE_RACE =
  /(上次|上场|这次|那场|从)?(比完?赛|半马|全马|马拉松|赛)(完了?)?(以来|之后|以后|过后|后(?![半程面])|到现在|到今天)/

const find = <T>(table: readonly [RegExp, T][], text: string) =>
  table.find(([named]) => named.test(text))?.[1]

/** 破四分配速 */
function wholePaceIn(text: string): number | null {
  const [, minutes, half] = /[破进]了?([三四五六七])分(半)?(?!钟)/.exec(text) ?? []
  return minutes ? numberIn(minutes) * 60 + (half ? 30 : 0) : null
}

/** 五分四 and 5 分 40 */
function nearIn(text: string): number | null {
  const [, minutes, rest] = /([3-9三四五六七八])分([半\d一二三四五]\d?)(?!钟)/.exec(text) ?? []
  if (!minutes || /破|[跑进]进|以内|低于|快过/.test(text)) return null
  const digit = numberIn(rest)
  const seconds = rest === '半' ? 30 : digit < 6 && rest!.length === 1 ? digit * 10 : digit
  return numberIn(minutes) * 60 + seconds
}

const JUDGES =
  /([高低多少快慢大好])不\1|[那这]么[高低快慢]|算(是)?(不算)?[高低多少快慢大]|[高低多少快慢大]吗|(好像|感觉).{0,6}[高低多少快慢]了|正常(吗|不)|够吗|是不是.{0,4}[高低多少快慢大]了?/

/** 破 20 of 5 km, 破 130 of a half: minutes, or hours and minutes */
function limitIn(given: string): number | null {
  // 进过四十没
  const text = given.replace(/(?<=[破进]过?了?)[一二三四五]?十[一二三四五六七八九]?(?![天公个次])/, counted)
  const [, hours, minutes] = /[破进]过?了?\s*([1-5]?)(\d\d)(?![\d:：公])/.exec(text) ?? []
  if (minutes) return Number(hours) * 3600 + Number(minutes) * 60
  return /破|以内|[进跑]到|进过/.test(text)
    ? timeNamed(text.replace(/(?<=\d)分(?!钟|半|配|\d)/, '分钟'))
    : null
}

/** 30 公里, but no half marathon */
const isLongWay = (km: number) => km >= 15 && km < 100 && km !== HALF && km !== MARATHON

/** Only what the text names */
export function partsIn(text: string, today: DateKey): Partial<FigureAsked> {
  const rest = withoutPeriods(text, today)
  const [, amounts, unit = amounts] =
    /([周月年])跑量|(?:哪一?|每一?|各|平均一?|一般一?|单|合?一|(?=.均))个?([天周月年])(?![一二三四五六日末])/.exec(
      rest,
    ) ?? []
  // 28 公里还是 30 公里来着 knows neither.
  const km = /公里还是\d/.test(rest) ? null : distanceIn(rest)
  const [, topped] = /最.{1,3}那一?个?([周月年])/.exec(rest) ?? []
  const named: { [part in keyof FigureAsked]?: FigureAsked[part] | null | false } = {
    sport: find(SPORTS, rest),
    kind: find(KINDS, rest),
    km,
    // Whoever has run 30 km three times counts the marathon among them.
    isAtLeast:
      (km !== null && isLongWay(km) && /几次|多少次|几回|[跑练]过|上一?[次回]|最[近后]一[次回]/.test(rest)) ||
      (km !== null && /公里(以上|\+|多的)|超过\d|过\d+公里/.test(rest)),
    measure: find(MEASURES, rest),
    seconds: limitIn(rest),
    fasterThan: /破|[跑]?进|以内|低于|快过/.test(rest) ? (paceNamed(rest) ?? wholePaceIn(rest)) : null,
    heartOver:
      Number(/(?:心率|心跳).{0,4}(?:超过|高于|[过上到破])了?\s*(1\d\d|20\d)(?!\d)/.exec(rest)?.[1]) || null,
    near: /心率|心跳/.test(rest) ? nearIn(rest) : null,
    unit: unit ? UNITS[unit] : topped ? UNITS[topped] : null,
    isLeast: /最([短少慢低小懒差])|没怎么[跑练]/.test(rest),
    isAll: /历年|历史成绩|历次|每[次场]|所有|都|全部|列|哪些|汇总/.test(rest),
    last: numberIn(/最近(\d+|[两三四五六七八九十])(?:次|场|个(?!月|周))/.exec(text)?.[1]) || null,
    isIndoor: /跑步机|室内/.test(rest),
    hours: find(HOURS, rest),
    place: /操场|田径场|体育场|绿道|环湖|公园|北山|[两四]桥|北岸|城南/.exec(rest)?.[0],
    isSinceRace: SINCE_RACE.test(rest),
    isJudged: JUDGES.test(rest),
  }
  return Object.fromEntries(Object.entries(named).filter(([, value]) => value))
}

// ---- All of it ----

/** 我周日的长距离一般多少: each of them, not only the last */
function weekdaysMeant(text: string): number[] | null {
  if (!/一般|平时|通常|每[次到逢]|平均(一?次|跑|多远|多久|多少公里)/.test(text)) return null
  if (/(?<![上这本下]个?)周末/.test(text)) return [5, 6]
  if (/周一到周五|工作日/.test(text)) return [0, 1, 2, 3, 4]
  const [, name] = /(?<![上这本下]个?)周([一二三四五六日天])/.exec(text) ?? []
  return name ? ['一二三四五六日'.indexOf(name === '天' ? '日' : name)] : null
}

/** 有没有哪周上过 60 */
export const OF_WEEKS =
  /(哪|几|多少|有|(?=[周月]跑量.{0,3}[上超破到]过))个?[周月](?!几).{0,5}(上|超|过|破|到|满)过?了?\s*(\d{2,3}|[一两二三四五六七八九]百)(?![\d:：号月])/

const AMOUNTS = new Set<Turn>(['sum', 'count', 'judge', 'top', 'each'])

/** What the other parts make of what was learned */
function turnOf(
  own: Turn,
  text: string,
  { periods, km, kind, sport, unit, measure, last, fasterThan, heartOver, isSinceRace }: FigureAsked,
): Turn {
  const isOfTwo = periods.length === 2 && /超过|超了|赶上|比(?!赛)|哪[个年月周次场天]|还是|差/.test(text)
  // 5000 米跑了多少 is a race over them.
  if (own === 'sets' && km !== null && km >= 3 && kind !== 'reps') return 'best'
  if (
    own === 'sets' &&
    measure === 'heart' &&
    /最高/.test(text) &&
    !/[组趟个]/.test(text.replace('那个', ''))
  )
    return 'sum'
  // 刚入坑那会儿我 10 公里多少
  if (own === 'each' && km !== null && !kind && !unit && !/次|一般|平时|通常|平均|心率|配速/.test(text))
    return 'best'
  // 前 10 公里什么配速 is a part of one run.
  if (AMOUNTS.has(own) && km === null && /([前头]面?|后面?|最后|第)\d+公里|\d+公里(以|之)后/.test(text))
    return 'splits'
  if (own === 'sum' && unit && /平均/.test(text)) return 'each'
  // 加起来有 1000 公里吗
  if (own === 'sum' && km !== null && km > 45 && /[有到够满过]了?\d+公里了?(以上)?[吗没不吧]/.test(text))
    return 'reach'
  if ((own === 'sum' || own === 'count' || own === 'did') && !unit && /最[长远久]/.test(text)) return 'most'
  if (kind === 'reps' && /每[个组趟]|一[个组趟](多少|几)/.test(text)) return 'sets'
  if ((own === 'race' || own === 'sum') && /[前后上下]半[程段]/.test(text)) return 'splits'
  if ((own === 'race' || own === 'best') && periods.length === 1 && km !== null && /比(?!赛)/.test(text))
    return 'progress'
  // 半马之后跑过 10 公里没
  if (own === 'reach' && km !== null && km <= MARATHON && /[跑练]过/.test(text)) return 'did'
  if (/(同样?|一样|相同|同个)的?(\d+的?)?(心率|配速|速度)/.test(text) && own !== 'judge') return 'alike'
  // 10 公里最近跑了多少 is a whole run.
  if (own === 'splits' && km !== null && kind !== 'race' && !/每公里|半|[掉后前头匀崩漂飘第慢]/.test(text))
    return 'last'
  if (isOfTwo && kind === 'reps') return 'sets'
  if (isOfTwo && own === 'former') return 'faster'
  // 这周跑几次了
  if (own === 'first' && /[几多少]+[次回趟]/.test(text) && !/第一|首次/.test(text)) return 'count'
  // 跑了多少个 10 公里以上的
  if (own === 'last' && /[几多少]+[次回趟个]/.test(text) && !/上一?[次回]|最[近后]/.test(text)) return 'count'
  // 这个月能不能到 200
  if (own === 'sum' && /能(不能)?(跑|凑)?[到上满够破]\s*(\d{2,}|[一两二三四五六七八九]?[百千万])/.test(text))
    return 'reach'
  // 哪年没怎么跑
  if (own === 'why' && /哪一?个?[年月周]/.test(text)) return 'top'
  // 这周跑够了没
  if (own === 'did' && /够了?[没吗不]/.test(text)) return 'judge'
  // 刚开始跑步那会儿我配速多少
  if (own === 'first' && (measure === 'pace' || measure === 'heart') && /那(会|时|阵)/.test(text))
    return 'sum'
  // 从 3 月到现在跑了多少
  if (own === 'first' && periods.length && /多少|几公里|多远/.test(text) && !/第一|首次/.test(text))
    return 'sum'
  // 最近半年几场比赛
  if (own === 'race' && /(?<![哪那])(几|多少)场/.test(text) && !/成绩|最/.test(text)) return 'count'
  // 这两个月哪个月多
  if (own === 'compare' && periods.length === 1 && periods[0]!.of === 'days' && unit && /哪/.test(text))
    return 'top'
  // 上个月有没有超过 300 公里
  if (own === 'compare' && km !== null && /(超过|过了?)\d+公里/.test(text)) return km > 45 ? 'reach' : 'did'
  // 坡跑平均多少秒
  if (own === 'each' && /多少秒/.test(text)) return 'sets'
  // 一般周几跑长距离
  if (own === 'each' && /(?<![一每])周几(?![次天回趟])/.test(text)) return 'top'
  if (own === 'sum' && /[跑练]了(多少|几)天/.test(text)) return 'count'
  // 上回间歇比上上回快吗: set by set
  if (own === 'former' && kind === 'reps') return 'sets'
  // 还没跑到 250 吧
  if (own === 'did' && /[到够满]\s*(\d{3,}|[一二两三四五六七八九]?[百千万])/.test(text)) return 'reach'
  // 跑够 200 了吗
  if (own === 'judge' && /[够到满过]了?\s*(\d{2,}|[一二两三四五六七八九]?[百千万])/.test(text)) return 'reach'
  // 周三间歇平均多少
  if (own === 'each' && kind === 'reps' && periods.length === 1 && periods[0]!.of === 'day') return 'sets'
  // 有没有哪次心率特别高
  if (measure === 'heart' && !isOfTwo && /哪[次天回趟].{0,6}(特别|异常|偏|太|很)高/.test(text)) return 'most'
  // 哪天最累
  if (own === 'top' && measure === 'heart' && (!unit || unit === 'day')) return 'most'
  // 这周哪天跑得最快, 跑步机上最快配速
  if (own === 'best' && km === null && !kind && /最[快慢]/.test(text) && /哪[天次趟]|跑步机/.test(text))
    return 'most'
  // 我上一个 5 公里多少分钟
  if (own === 'best' && km !== null && /上一?[个次回趟]/.test(text) && !/最|破|进/.test(text)) return 'last'
  // 长跑最快什么配速
  if (own === 'best' && km === null && kind && kind !== 'race' && kind !== 'trail' && /最[快慢]/.test(text))
    return 'most'
  // 上次半马心率多少
  if (own === 'splits' && measure === 'heart' && !/[前后上下]半|前|后|公里|漂|飘|每|匀|掉|稳/.test(text))
    return 'last'
  // 晚上跑的什么
  if (own === 'clock' && /[跑练]的?(是)?什么(?!时)/.test(text)) return 'what'
  // 最快那公里
  const isOfEver = km === 1 && !periods.length && /最快的?一公里/.test(text)
  if (isOfEver) return 'best'
  if ((own === 'best' || own === 'most') && /最[快慢]的?[那哪]?一?个?公里/.test(text)) return 'splits'
  // 早上那种慢跑我心率一般多少
  if (own === 'clock' && /[几多少]+[次回趟]/.test(text)) return 'count'
  if (own === 'best' && /每公里|分段/.test(text) && !/最快/.test(text)) return 'splits'
  if (own === 'clock' && (measure === 'heart' || measure === 'pace') && !/[早晨].*晚|晚.*[早晨]/.test(text))
    return 'each'
  if (own === 'best' && km !== null && /最[差慢]/.test(text)) return 'race'
  // 去年跟今年半马差几分钟 asks for the best of each.
  if (isOfTwo && kind === 'race' && km !== null && own !== 'count') return 'best'
  // 11 月跑量比 10 月多吗
  if (isOfTwo && kind && kind !== 'race' && /[快慢]/.test(text)) return 'faster'
  if (isOfTwo && /[天个次]跑?得?[远多长久]/.test(text) && own !== 'count') return 'compare'
  if (isOfTwo && (AMOUNTS.has(own) || own === 'most' || kind === 'race')) return 'compare'
  // 半马比去年快了没
  if (own === 'compare' && kind === 'race' && km !== null) return 'progress'
  const [period] = periods
  if (OF_WEEKS.test(text)) return 'count'
  if (/越跑越[快慢]/.test(text)) return period?.of === 'day' ? 'splits' : 'progress'
  if (/[退进]步/.test(text)) return 'progress'
  if (last !== null && (own === 'last' || own === 'most' || own === 'when')) return 'what'
  if (km !== null && km > 150 && (own === 'did' || own === 'count') && !/[月周]/.test(text)) return 'reach'
  if (own === 'count' && /每[年月周]/.test(text)) return 'each'
  if (
    kind === 'reps' &&
    km === null &&
    AMOUNTS.has(own) &&
    /[2-9]00|000|每[个组趟]|[最前]后?.{0,2}组/.test(text)
  )
    return 'sets'
  if (/平均[一每]次|[一每]次平均/.test(text)) return 'each'
  // Of one day it is how high the heart went.
  if (own === 'most' && measure === 'heart' && period?.of === 'day') return 'sum'
  // 最猛的一周 is a week, and no run.
  if (own === 'most' && unit && unit !== 'day' && /最.{0,5}[周月年]/.test(text)) return 'top'
  if (own === 'reach' && sport !== 'RUN') return 'count'
  // 有几次跑进 5 分配速
  if ((fasterThan || heartOver) && /[几多少]+[次回趟]/.test(text)) return 'count'
  if (fasterThan && own === 'best') return /第一次|首次/.test(text) ? 'first' : 'last'
  // 跑量破 2500 is no best time, and 第 3000 公里 no part of one run.
  if (own === 'best' && km === null && /跑量|里程|破\s*(\d{4,}|千)/.test(text)) return 'reach'
  if (own === 'splits' && /第\d{3,}公里/.test(text)) return 'reach'
  if (own === 'most' && km !== null && /最快/.test(text)) return 'best'
  if (own !== 'sum' || periods.length || isSinceRace) return own
  if (/平时|平常|一般|通常/.test(text)) return 'each'
  return MEANS_LAST.test(text) || /那[天堂节趟]/.test(text) ? 'last' : own
}

/** 那几个 1000 米每个多少秒: nobody goes out to run one kilometre. */
function inReps(parts: Partial<FigureAsked>, text: string): Partial<FigureAsked> {
  const isShort = parts.km !== undefined && parts.km !== null && parts.km < 3
  if (!isShort || /最[快好]|PB|纪录|破|[跑进]进/.test(text) || !/[2-9]00|000/.test(text)) return parts
  return { ...parts, km: null, kind: 'reps' }
}

/** As a question of figures, whatever it is; null where all of it lies ahead */
export function figureIn(given: string, today: DateKey): FigureAsked | null {
  // 再上周 is the one before the last.
  const text = askingIn(
    given.replaceAll(/再上(?=一?个?[周月])/g, '上上').replace(/破的(?=[二三四\d])/, '破'),
    today,
  )
  const named = periodsIn(text, today)
  // 上周比前一周多吗: the one before that week, and not these days
  const beside = named[0] && besideIt(text.slice(named[0].end), named[0], today)
  if (named.length === 2 && beside && /[比跟和]前一个?[周月年]/.test(text) && !beside.includes('前一'))
    return figureIn(text.slice(0, named[0]!.end) + beside, today)
  // 上次长跑到今天几天了 is of no day.
  const isUntilToday = /到今天(有|已经)?(几|多少)天/.test(text)
  const periods = named.filter(({ from }) => from <= today && !(isUntilToday && from === today))
  if (named.length && !periods.length && !isUntilToday) return null
  const rest = withoutPeriods(text, today)
  const weekdays = periods.length === 1 ? weekdaysMeant(text) : null
  const parts = inReps(partsIn(text, today), rest)
  const learned = turnsMeant(rest.replace(SINCE_RACE, '')).find(({ of }) => of !== 'none' && of !== 'when')
  const turn = turnOf((learned?.of ?? 'sum') as Turn, rest, { ...ALL_RUNS, ...parts, periods })
  // 怎么才 200 公里: nobody runs that at once.
  const isSum =
    turn === 'why' || /[就才只]([跑有]|跑了)\d+公里/.test(rest) || ((parts.km ?? 0) > 100 && turn !== 'count')
  // 最近四周分别多少
  const [, inUnit] = /([周月年])$/.exec(periods[0]?.of === 'days' ? periods[0].name : '') ?? []
  if (turn === 'sum' && inUnit && !parts.kind && /分别|各/.test(rest))
    return { ...ALL_RUNS, ...parts, turn: 'each', unit: UNITS[inUnit]!, periods, text }
  return {
    ...ALL_RUNS,
    ...parts,
    ...(isSum && { km: null, isAtLeast: false }),
    turn,
    periods: weekdays ? [] : periods,
    weekdays,
    isThis: !periods.length && !parts.km && !rest.includes('最') && /[这那]一?次|刚才|刚刚/.test(rest),
    text,
  }
}

/** Null where it wants advice, tells something, or speaks of what is planned */
export function figureAsked(text: string, today: DateKey): FigureAsked | null {
  // 周三跑多少 may ask of the next one.
  const isAhead =
    periodsIn(text, today, 'future').some(({ from }) => from > today) && !/了|过|上次/.test(text)
  const [likeliest] = turnsMeant(withoutPeriods(text, today))
  return likeliest!.of === 'none' || (isAhead && !periodsIn(text, today).some(({ to }) => to < today))
    ? null
    : figureIn(text, today)
}
