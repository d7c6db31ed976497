import { shiftDateKey, type DateKey } from '../../../src/lib/time.ts'
import { paceNamed, timeNamed } from '../../figures/question.ts'
import { inNamedYear, lengthOf, periodsIn, withoutPeriods, type Period } from '../../figures/periods.ts'
import { numberIn } from '../../figures/words.ts'
import wordings from '../data/figures.json'
import { learner, type Meant } from './examples.ts'
import { BACK_THEN, besideIt, OPENING } from './follow-up.ts'
import { counted, plain } from './plain.ts'
import { dense, signsOf } from './signs.ts'

/** Which of somebody's figures a question is after: of what time, of which training, and what of it */

/** What can be asked of records; how runners word each stands in `data/figures.json`. */
export type Turn = Exclude<keyof typeof wordings, 'none'>

export type Measure = 'km' | 'time' | 'pace' | 'heart' | 'climb' | 'energy' | 'cadence' | 'steps'
export type Sport = 'RUN' | 'RIDE' | 'SWIM' | 'STRENGTH' | 'WALK'
export type Kind = 'race' | 'trail' | 'reps' | 'long' | 'easy' | 'tempo' | 'hills' | 'hard'
export type Unit = 'day' | 'week' | 'month' | 'year'

export interface FigureAsked {
  turn: Turn
  /** Those of the past that it names */
  periods: Period[]
  sport: Sport
  /** 骑车加跑步: all that are to be taken together, where there are several */
  sports: readonly Sport[]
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
  /** 第二多, 第三长: which of them, in their order */
  rank: number
  /** 一般几月份: the months of all years together */
  isOfSeason: boolean
  /** 历年, 都: each of them, not only the last */
  isAll: boolean
  /** 最近 10 场 */
  last: number | null
  /** Only those on the treadmill */
  isIndoor: boolean
  /** 心率超过 160: only those whose mean was higher */
  heartOver: number | null
  /** 心率 150 以下: only those whose mean was lower */
  heartUnder: number | null
  /** 超过两个半小时的: only those that took as long, in seconds */
  longerThan: number | null
  /** 不算比赛 */
  isWithoutRaces: boolean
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
  sports: [],
  kind: null,
  km: null,
  isAtLeast: false,
  measure: 'km',
  seconds: null,
  fasterThan: null,
  near: null,
  heartOver: null,
  heartUnder: null,
  longerThan: null,
  isWithoutRaces: false,
  unit: null,
  isLeast: false,
  rank: 1,
  isOfSeason: false,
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

const NOTHING =
  /[\s，,。？?！!～~、]|呢|吗|啊|呀|吧|嘛|的话?|那|也|又|还有|次|个|我|自己|是|多少|怎么样|如何|换成?|改成?|现在|看看|说说|一下|具体|分别|各|只算|只看|光算|光看|单看|单算|什么|啥|几/g
/** What can stand for a part of a figure */
const PARTS =
  /半马|全马|马拉松|一公里|\d+(\.\d+)?(公里|米)|骑车|骑行|游泳|力量|跑步|间歇|长距离|长跑|节奏跑|轻松跑|慢跑|恢复跑|比赛|越野|强度课?|坡跑|最大心率|平均心率|平均配速|配速|心率|心跳|爬升|步频|跑量|里程|公里数?|时长|用时|时间|热量|卡路里|大卡|消耗|早上|晚上|夜跑|晨跑|跑步机|平均/g

/** What is said besides a time and the parts of a figure */
export const wordsLeft = (rest: string): string =>
  rest.replace(BACK_THEN, '').replaceAll(PARTS, '').replaceAll(NOTHING, '')

const ASKS =
  /[吗呢几哪啥咋谁差]|[不没][?？]*$|多[少久远长快高大]|什么|怎么|如何|是不是|有没有|([\p{Script=Han}])不\1|最([好快长远久]|多(?![\d一两三四五六七八九十]))|看看|统计|列|还是/u
/** 拿心率说话, 不是公里是时间: how the question is meant */
const TELLS_HOW = /^(看|拿|按|用|就(?!想|是想)|不是|是|算上?|不算|只)|都?算(上|进去)?$/
const COMPARES = /比(?!赛)|[跟和与]|哪|差/
const SHORT = 4

const partsOf = (text: string) =>
  text.split(/[，,。！!？?；;\n]+|(?<=\p{Script=Han})\s+(?=\p{Script=Han})/u).filter(Boolean)

/** 我想看看够没, 队里要统计 say what for. */
const SAYS_WHY = /^我?(就|也)?想(看|跟|发|给|让|要|知道)|要(统计|填|报|用|看|发)/
const isAsking = (part: string) => ASKS.test(part.replaceAll(/[没不]怎么/g, '')) && !SAYS_WHY.test(part)

/** 上周跑了几次 有没有强度: both of them, where each asks for a figure */
export function twoAsked(text: string, today: DateKey): [string, string] | null {
  // 列一下 says how the first is to be told.
  const [first, second, ...more] = partsOf(text).filter(
    (part) => isAsking(part) && !/^(给我|帮我|我)?(列|看|说|算|统计)(一?下|看|个表)?(吧|呗|啊)?$/.test(part),
  )
  // 三年前要多久 现在要多久 is one question.
  if (!first || !second || more.length || second.startsWith('现在') || knowsNoKind(second)) return null
  // 分别多远 多快
  if (/分别|各/.test(first) && second.length < SHORT) return null
  const isFigure = (part: string) => turnsMeant(withoutPeriods(part, today))[0]!.of !== 'none'
  return isFigure(first) && (isFigure(second) || second.endsWith('呢')) ? [first, second] : null
}

/** 一月份那个半马 去年跑了多久: it only says of what */
function isTopic(part: string, today: DateKey): boolean {
  const rest = withoutPeriods(part, today)
  return (
    /[马跑赛骑泳]|间歇|距离|力量|公里/.test(rest) &&
    !wordsLeft(rest.replaceAll(/^就|上一?[次场]|最近一?[次场]/g, ''))
  )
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
      if (isTopic(part, today)) return true
      if (place < first) return isWhole && !/^今天|^明天/.test(part)
      return TELLS_HOW.test(part) || part.length <= SHORT
    })
    .join(' ')
}

/** 才这么点？上周呢: what is only said to the last answer asks for nothing. */
export function askedNext(text: string, today: DateKey): string {
  const parts = partsOf(text)
  const asking = parts.filter(isAsking)
  if (!asking.length || asking.length === parts.length) return text
  const hasTime = (part: string) => periodsIn(part, today).length > 0
  const isOpen = !asking.some(hasTime)
  return parts.filter((part) => isAsking(part) || TELLS_HOW.test(part) || (isOpen && hasTime(part))).join(' ')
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
  [/走路|散步|健走|徒步/, 'WALK'],
]
const KINDS: [RegExp, Kind][] = [
  [/测了?(?=\d+公里|\d{4}米|半马)/, 'race'],
  [/越野/, 'trail'],
  [
    /比赛|(?<!备)赛(?!段|道)|马拉松|跑马(?!路|甲|灯)|(?<!练|跑量|[前后上下])半马|全马|比了.{0,3}场|(多少|[几哪那这]|[上前近后]一)场|破[2-4二三四](?!分)/,
    'race',
  ],
  [/间歇|重复跑|\d+\s*个\s*\d{3,4}|那[几次堂]个?\s*[2-9]00(?!\d|公)/, 'reps'],
  [/[跑次个练]长的(?!是)|长距离(?<!最长距离)|(?<!最)长跑|拉练/, 'long'],
  [/节奏跑|阈值跑/, 'tempo'],
  [/轻松跑|慢跑|恢复跑|有氧跑/, 'easy'],
  [/坡跑|上坡|爬坡(?!最)|跑坡/, 'hills'],
  [/强度/, 'hard'],
]
const MEASURES: [RegExp, Measure][] = [
  [/爬升|爬了|海拔|累计上升|爬坡最[多大狠]|爬得最/, 'climb'],
  [/步频/, 'cadence'],
  [/多少步(?!行)|几步|步数/, 'steps'],
  [/心率|心跳|最高到|[冲飙]到(?!终点)|最(累|狠|猛|辛苦|费劲|吃力)|累不累|累吗|强度大/, 'heart'],
  [
    /配速|每公里|(?<!最)多快|速度|快不快|慢不慢|几分配|跑[得的]?(太|有点|比.{0,4})?[快慢](?![跑的])|算.{0,2}[快慢]|比[^赛]{0,4}[快慢](了|[好很]多|一?[点些]|多少)?/,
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

export const DAYS_IN: Record<Unit, number> = { day: 1, week: 7, month: 30, year: 365 }

/** 晚上九点以后, 早上六点前 */
function hoursIn(text: string): readonly [number, number] | null {
  const part = find(HOURS, text) ?? null
  const [, hour, side] =
    /(\d+|[一两二三四五六七八九十]{1,2})点(?:钟|半)?(以前|之前|前|以后|之后|后)/.exec(text) ?? []
  if (!hour) return part
  const named = Number(counted(hour)) || numberIn(hour)
  const clock = named < 12 && part && part[0] > 11 ? named + 12 : named
  return side!.endsWith('前') ? [0, clock] : [clock, 24]
}

const HALF = 21.0975
const MARATHON = 42.195

/** Kilometres in 半马, 10公里, 5000米 and 破三 */
export function distanceIn(text: string): number | null {
  if (/(?<![前后上下])半马|21公里/.test(text)) return HALF
  if (/(?<!最后|第|那|哪)一公里/.test(text)) return 1
  const [, km] = /(?<!第|后面?|(?<!以)前面?|头|\d|\.)(\d+(?:\.\d+)?)\s*公里(?!(?:以|之)?后)/.exec(text) ?? []
  if (km) return Number(km) === 42 ? MARATHON : Number(km)
  // 跑了 30 以上的
  const [, far] = /(?<![\d:：心率过])([1-9]\d)(?=以上|\+)/.exec(text) ?? []
  if (far && /跑|次|趟/.test(text)) return Number(far)
  const [, metres] = /(\d{3,5})\s*米/.exec(text) ?? []
  if (metres) return Number(metres) / 1000
  return /马拉松|全马|跑马(?!路|甲|灯)|破[三四](?!分)|破[34](?![\d:：分])/.test(text) ? MARATHON : null
}

/** 上次半马以后, 比赛到现在 */
const SINCE_RACE =
  /(上次|上场|这次|那场|从)?(比完?赛|(?<!备|开始备)半马|全马|马拉松|赛)(完了?)?(以来|之后|以后|过后|后(?![半程面])|到现在|到今天)/

const find = <T>(table: readonly [RegExp, T][], text: string) =>
  table.find(([named]) => named.test(text))?.[1]

/** 破四分配速, 跑进 4 分配 */
function wholePaceIn(text: string): number | null {
  const [, minutes, half] = /[破进]过?了?([三四五六七]|[3-7](?=分半?配))分(半)?(?!钟)/.exec(text) ?? []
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

/** 超过两个半小时, 90 分钟以上 */
function longerThanIn(text: string): number | null {
  const [, hours, half, minutes] =
    /(?:超过|过了?|满|跑够|(?=.{2,9}以上))(?:(\d+|[一两二三四五六])个?(半)?小时|(\d{2,3})分钟)/.exec(text) ??
    []
  if (minutes) return Number(minutes) * 60
  return hours ? numberIn(hours) * 3600 + (half ? 1800 : 0) : null
}

const JUDGES =
  /([高低多少快慢大好])不\1|[那这]么[高低快慢]|算(是)?(不算)?[高低多少快慢大]|[高低多少快慢大]吗|(好像|感觉).{0,6}[高低多少快慢]了|正常(吗|不)|够吗|是不是.{0,4}[高低多少快慢大]了?/

/** 破 20 of 5 km, 破 130 of a half: minutes, or hours and minutes */
function limitIn(given: string): number | null {
  // 进过四十没
  const text = given.replace(/(?<=[破进]过?了?)[一二三四五]?十[一二三四五六七八九]?(?![天公个次])/, counted)
  const [, hours, minutes] = /[破进]过?了?\s*([1-5]?)(?:小时|[:：])?(\d\d)(?![\d:：公])/.exec(text) ?? []
  if (minutes) return Number(hours) * 3600 + Number(minutes) * 60
  return /破|以内|[进跑]到|进过/.test(text)
    ? timeNamed(text.replace(/(?<=\d)分(?!钟|半|配|\d)/, '分钟'))
    : null
}

/** 第二多, 第三长的; 第二公里 and 第二周 are no such order. */
export const RANK = /第([二三四五2-5])(?=[多少长短远近快慢高低大小好久狠]|名|的|呢|$)|其次/

function rankIn(text: string): number | null {
  const [whole, number] = RANK.exec(text) ?? []
  return whole ? numberIn(number) || 2 : null
}

const SEASON = /几月份?|哪一?个?月/
const USUALLY = /一般|通常|平时|往年|每年|历年|年年|往往/

/** 30 公里, but no half marathon */
const isLongWay = (km: number) => km >= 15 && km < 100 && km !== HALF && km !== MARATHON

const TAKES_TOGETHER = /加|[和跟、]|一共|总共|都算|算上|包括|包含|连|拢共/

/** 跑步力量都算上, 包括力量; null where it is one of them */
function sportsIn(text: string): Sport[] | null {
  const others = SPORTS.filter(([named]) => named.test(text)).map(([, sport]) => sport)
  if (!others.length || !TAKES_TOGETHER.test(text) || /比|哪|还是/.test(text)) return null
  const isWithRuns = /跑步/.test(text) || /(包括|包含|算上|加上|连).{0,2}(力量|骑|游|走)/.test(text)
  const all: Sport[] = isWithRuns ? ['RUN', ...others] : others
  return all.length > 1 ? all : null
}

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
    sports: sportsIn(rest),
    kind: find(KINDS, rest),
    km,
    // Whoever has run 30 km three times counts the marathon among them.
    isAtLeast:
      (km !== null &&
        isLongWay(km) &&
        /几次|多少次|几回|第一次|首次|[跑练]过|上一?[次回]|最[近后]一[次回]/.test(rest)) ||
      (km !== null && /(公里|\d\d)(以上|\+|多的)|超过\d|过\d+公里/.test(rest)),
    measure: find(MEASURES, rest),
    seconds: limitIn(rest),
    fasterThan: /破|[跑]?进|以内|低于|快过/.test(rest) ? (paceNamed(rest) ?? wholePaceIn(rest)) : null,
    heartOver:
      Number(/(?:心率|心跳).{0,4}(?:超过|高于|[过上到破])了?\s*(1\d\d|20\d)(?!\d)/.exec(rest)?.[1]) || null,
    heartUnder:
      Number(/(?:心率|心跳).{0,4}?(1\d\d)(?!\d)(?:以下|以内)/.exec(rest)?.[1]) ||
      Number(/(?:心率|心跳).{0,4}?(?:低于|不到|不超过|没过)(1\d\d)(?!\d)/.exec(rest)?.[1]) ||
      null,
    longerThan: longerThanIn(rest),
    isWithoutRaces: /(不算|除了|除去|去掉|不含)比赛/.test(rest),
    near: /心率|心跳/.test(rest) ? nearIn(rest) : null,
    unit: unit ? UNITS[unit] : topped ? UNITS[topped] : null,
    isLeast: /最([短少慢低小懒差])|第[二三四五2-5][短少慢低小差]|没怎么[跑练]/.test(rest),
    rank: rankIn(rest),
    isOfSeason: SEASON.test(rest) && USUALLY.test(rest),
    isAll: /历年|历史成绩|历次|每[次场]|所有|都|全部|列|哪些|汇总/.test(rest),
    last: numberIn(/最近(\d+|[两三四五六七八九十])(?:次|场|个(?!月|周))/.exec(text)?.[1]) || null,
    isIndoor: /跑步机|室内/.test(rest),
    hours: hoursIn(rest),
    place:
      /操场|田径场|体育场|绿道|环湖|公园|北山|[两四]桥|北岸|城南/.exec(rest)?.[0] ??
      /(?<!\p{Script=Han})(?!我)\p{Script=Han}{2}(?=那边|那条路)/u.exec(rest)?.[0],
    isSinceRace: SINCE_RACE.test(rest),
    isJudged: JUDGES.test(rest),
  }
  return Object.fromEntries(Object.entries(named).filter(([, value]) => value))
}

// ---- All of it ----

/** 我周日的长距离一般多少: each of them, not only the last */
function weekdaysMeant(text: string): number[] | null {
  if (!/一般|平时|通常|每[次到逢]|(一到|老是|总是)(?=周)|平均(一?次|跑|多远|多久|多少公里)/.test(text))
    return null
  if (/(?<![上这本下]个?)周末/.test(text)) return [5, 6]
  if (/周一到周五|工作日/.test(text)) return [0, 1, 2, 3, 4]
  const [, name] = /(?<![上这本下]个?)周([一二三四五六日天])/.exec(text) ?? []
  return name ? ['一二三四五六日'.indexOf(name === '天' ? '日' : name)] : null
}

/** 周末跑得多还是平时跑得多 */
const WEEKEND_OR_NOT = /周末.*(平时|平日|工作日|周中|周一到周五)|(平时|平日|工作日|周中|周一到周五).*周末/

/** 有没有哪周上过 60 */
export const OF_WEEKS =
  /(哪|几|多少|有|(?=[周月]跑量.{0,3}[上超破到]过))个?[周月](?!几).{0,5}(上|超|过|破|到|满)过?了?\s*(\d{2,3}|[一两二三四五六七八九]百)(?![\d:：号月])/

/** 每次, 平均一天 are of less than a week. */
const isLongUnit = (text: string) => /次|趟|天|平均(?!一?周)/.test(text)

const AMOUNTS = new Set<Turn>(['sum', 'count', 'judge', 'top', 'each'])

/** What the other parts make of what was learned */
function turnOf(
  own: Turn,
  text: string,
  { periods, km, kind, sport, unit, measure, last, fasterThan, heartOver, isSinceRace }: FigureAsked,
): Turn {
  // 跟 10 月比 我间歇快了吗
  const isOfTime = periods.length === 1 && periods[0]!.of !== 'day'
  if (kind === 'reps' && isOfTime && /比(?!赛)|[跟和与]/.test(text) && /[快慢高低]/.test(text))
    return 'compare'
  // 去年快还是今年快 is of all runs, not of two.
  if (own === 'faster' && periods.length === 2 && kind !== 'race' && periods.some(({ of }) => of !== 'day'))
    return 'compare'
  // 昨天的和上周五的比 哪个跑得好
  if (periods.length === 2 && periods.every(({ of }) => of === 'day') && /[跑练]得?(更|比较)?好/.test(text))
    return 'faster'
  const isOfTwo = periods.length === 2 && /超过|超了|赶上|比(?!赛)|哪[个年月周次场天]|还是|差/.test(text)
  // 那场比赛我排第几, 上次 30 公里补了几次胶
  if (/排(名|第几)|第几名|名次|(?<!塑)胶/.test(text) && !/队|群/.test(text)) return 'weather'
  // 上周日的长距离比再上一次快吗
  if (own === 'last' && /比再?[上前]一?[次场趟]/.test(text)) return 'former'
  // 昨天跟前天加起来跑了多少
  if (periods.length > 1 && /加起来|合计|加一起|加在一起/.test(text)) return 'sum'
  // 风大那次掉了多少, 最开心的是哪次: no record says which
  if (
    /(风大|下雨|雨天|下雪|大热天|雾霾|最(开心|爽|难受|痛苦)|说(很|好)?累).{0,4}([那哪]|的一)[次天趟场回]/.test(
      text,
    )
  )
    return 'weather'
  // 上周六早上我跑了没
  if (own === 'clock' && /[跑练]了?(没|吗)|有没有[跑练]/.test(text)) return 'did'
  // 最近一次长跑心率后面飘了没有
  if ((own === 'last' || own === 'sum' || own === 'did') && /[飘漂]了/.test(text)) return 'splits'
  // 最多那周是多少公里
  if (own !== 'why' && /最[多少大高低狠猛]的?那一?个?[周月年]/.test(text)) return 'top'
  // 我在团里这一年跑了多少 asks of nobody else.
  if (own === 'mates' && /[跑练]了(多少|几)/.test(text) && !/[跟和陪谁]|一起|团课|一个人|独自/.test(text))
    return 'sum'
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
  const [span] = periods
  // 上周跑量给我说下: a week has no weekly mean.
  if (own === 'each' && span?.of === (unit ?? 'week') && !isLongUnit(text)) return 'sum'
  if (own === 'sum' && unit && /平均/.test(text)) return 'each'
  // 2019 年我一个月能跑多少
  const isOfEach = unit && unit !== 'day' && (!span || lengthOf(span) > 1.5 * DAYS_IN[unit])
  if (own === 'sum' && isOfEach && /(?<![这那上下最近前后两三四])一个?[周月年](?!来)/.test(text))
    return 'each'
  // 上周日跑的什么配速
  if (own === 'what' && /什么(配速|心率)/.test(text)) return 'sum'
  // 国庆那几天我跑了多少
  if (
    (own === 'what' || own === 'last') &&
    span &&
    /[跑骑游]了(多少|几公里|多远)/.test(text) &&
    !MEANS_LAST.test(text)
  )
    return 'sum'
  // 三年前跑 10 公里要多久
  if (own === 'sum' && km !== null && km <= MARATHON && measure === 'time' && span && span.of !== 'day')
    return 'best'
  // 同样跑 10 公里 三年前要多久 现在要多久
  if (own === 'alike' && km !== null && !/心率|心跳|配速|速度/.test(text)) return 'best'
  // 半马 PB 是哪场
  if (own === 'race' && km !== null && !periods.length && /PB|纪录/i.test(text) && !/比(?!赛)/.test(text))
    return 'best'
  // 全马跑过几个了
  if (own === 'race' && /[几多少]+[个次回]/.test(text) && !/成绩|最|哪|[几多]少?[个]?(小时|分)/.test(text))
    return 'count'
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
  if (isOfTwo && kind && kind !== 'race' && /[快慢]/.test(text))
    return periods.every(({ of }) => of === 'day') ? 'faster' : 'compare'
  if (isOfTwo && /[天个次]跑?得?[远多长久]/.test(text) && own !== 'count') return 'compare'
  if (isOfTwo && (AMOUNTS.has(own) || own === 'most' || kind === 'race')) return 'compare'
  // 半马比去年快了没
  if (own === 'compare' && kind === 'race' && km !== null) return 'progress'
  const [period] = periods
  if (OF_WEEKS.test(text) || /一?周[跑练]了?满?(\d+|[两三四五六七八])次.{0,4}[几多]少?个?周/.test(text))
    return 'count'
  if (/越跑越[快慢]/.test(text)) return period?.of === 'day' ? 'splits' : 'progress'
  if (/[退进]步/.test(text)) return 'progress'
  if (last !== null && (own === 'last' || own === 'most' || own === 'when' || /分别|各/.test(text)))
    return 'what'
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
  if (own === 'most' && unit && unit !== 'day' && /最.{0,5}[周月年]|哪一?个?[周月年].*最/.test(text))
    return 'top'
  if (own === 'reach' && sport !== 'RUN') return 'count'
  // 有几次跑进 5 分配速
  if ((fasterThan || heartOver) && /[几多少]+([次回趟]|公里)/.test(text)) return 'count'
  if (fasterThan && own === 'best') return /第一次|首次/.test(text) ? 'first' : 'last'
  // 跑量破 2500 is no best time, and 第 3000 公里 no part of one run.
  if (own === 'best' && km === null && /跑量|里程|破\s*(\d{4,}|千)/.test(text)) return 'reach'
  if (own === 'splits' && /第\d{3,}公里/.test(text)) return 'reach'
  if (own === 'most' && km !== null && /最快/.test(text)) return 'best'
  if (own !== 'sum' || periods.length || isSinceRace) return own
  if (/平时|平常|一般|通常/.test(text)) return 'each'
  return MEANS_LAST.test(text) || /那[天堂节趟]/.test(text) ? 'last' : own
}

/** 间歇还是长的 asks which of them. */
const knowsNoKind = (text: string) =>
  KINDS.filter(([named]) => named.test(text)).length > 1 && /还是/.test(text)

/** 那几个 1000 米每个多少秒: nobody goes out to run one kilometre. */
function inReps(parts: Partial<FigureAsked>, text: string): Partial<FigureAsked> {
  const isShort = parts.km !== undefined && parts.km !== null && parts.km < 3
  if (isShort && /间歇|[一每几]组/.test(text)) return { ...parts, km: null, kind: 'reps' }
  if (!isShort || /最[快好]|PB|纪录|破|[跑进]进/.test(text) || !/[2-9]00|000/.test(text)) return parts
  return { ...parts, km: null, kind: 'reps' }
}

/** What compares says so. */
const SETS_BESIDE =
  /比|差|[跟和与]|还是|哪|百分|几成|超|赶上|同期|[多少快慢高低升降掉涨长短]了|[多少快慢]多少/
export const isLikely = (turn: Turn | 'none', text: string) => turn !== 'compare' || SETS_BESIDE.test(text)

const UNSURE = 0.25

/** Where nothing that was learned is like it, what it counts or measures */
function plainTurn(text: string): Turn | null {
  if (/[几多少]+[次趟回场]/.test(text)) return 'count'
  if (/哪一?个?[年月周].*最|最.*哪一?个?[年月周]/.test(text)) return 'top'
  if (/最[长远久累快慢高]/.test(text)) return 'most'
  return /多少|几公里|多远|多久/.test(text) ? 'sum' : null
}

/** 跑量我已经不低了呀 asks for nothing. */
export const isStatement = (text: string, today: DateKey): boolean =>
  !partsOf(text).some(isAsking) &&
  !/[?？]|没有$|干嘛|给我|记录|数据|比(?!赛)|[加差列再]|算上|第/.test(text) &&
  wordsLeft(withoutPeriods(text.replace(OPENING, ''), today)).length > 2

/** 下次再长两公里行不行 wants advice, whatever it follows. */
export function wantsNoFigure(text: string, today: DateKey): boolean {
  const [likeliest] = turnsMeant(withoutPeriods(askedNext(text, today), today).replace(OPENING, ''))
  return (likeliest?.of === 'none' && likeliest.likelihood > 0.5) || isStatement(text, today)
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
  const isUntilToday = /到今天(?!的)/.test(text)
  const periods = inNamedYear(named, text).filter(
    ({ from }) => from <= today && !(isUntilToday && from === today),
  )
  if (named.length && !periods.length && !isUntilToday) return null
  const rest = withoutPeriods(text, today)
  const weekdays = periods.length === 1 ? weekdaysMeant(text) : null
  const own = inReps(partsIn(text, today), rest)
  const parts = knowsNoKind(rest) || own.isWithoutRaces ? { ...own, kind: null } : own
  const learned = turnsMeant(rest.replace(SINCE_RACE, '')).find(
    ({ of }) => of !== 'none' && of !== 'when' && isLikely(of, rest),
  )
  const likeliest = ((learned?.likelihood ?? 0) < UNSURE && plainTurn(rest)) || (learned?.of ?? 'sum')
  const turn = turnOf(likeliest as Turn, rest, { ...ALL_RUNS, ...parts, periods })
  // 怎么才 200 公里: nobody runs that at once.
  const isSum =
    turn === 'why' || /[就才只]([跑有]|跑了)\d+公里/.test(rest) || ((parts.km ?? 0) > 100 && turn !== 'count')
  if (WEEKEND_OR_NOT.test(text) && /还是|比|哪/.test(text))
    return { ...ALL_RUNS, ...parts, turn: 'compare', weekdays: [5, 6], text }
  // 我是不是一到周一就跑得特别差
  if (weekdays && /是不是|[快慢差累]/.test(text) && !/多少|几/.test(text))
    return { ...ALL_RUNS, ...parts, turn: 'compare', measure: parts.measure ?? 'pace', weekdays, text }
  // 三年前 10 公里要多久 现在要多久
  if (turn === 'best' && parts.km && periods.length === 1 && /现在|如今|目前/.test(rest))
    periods.push({ from: shiftDateKey(today, -364), to: today, name: '最近一年', of: 'days' })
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
  const [likeliest] = turnsMeant(withoutPeriods(askingIn(text, today), today))
  return likeliest!.of === 'none' || (isAhead && !periodsIn(text, today).some(({ to }) => to < today))
    ? null
    : figureIn(text, today)
}
