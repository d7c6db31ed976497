import type { DateKey } from '../../../src/lib/time.ts'
import { timeNamed } from '../../figures/question.ts'
import { periodsIn, withoutPeriods, type Period } from '../../figures/periods.ts'

/** Which of somebody's figures a question is after: of what time, of which training, and what of it */

export type Turn =
  | 'sum'
  | 'count'
  | 'did'
  | 'rest'
  | 'streak'
  | 'each'
  | 'top'
  | 'compare'
  | 'best'
  | 'race'
  | 'most'
  | 'first'
  | 'last'
  /** Beside the one before it of the same kind */
  | 'former'
  /** Of two or three the faster */
  | 'faster'
  /** At what time of day */
  | 'clock'

export type Measure = 'km' | 'time' | 'pace' | 'heart' | 'climb' | 'energy'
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
  unit: Unit | null
  /** 最少, 最短, 最慢 */
  isLeast: boolean
  /** 历年, 都: each of them, not only the last */
  isAll: boolean
  /** 最近 10 场 */
  last: number | null
  /** Only those on the treadmill */
  isIndoor: boolean
  /** 这次, 那次: the one that is talked of */
  isThis: boolean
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
  unit: null,
  isLeast: false,
  isAll: false,
  last: null,
  isIndoor: false,
  isThis: false,
  text: '',
}

// ---- Is it one? ----

/** Who asks so wants to know what to do, or what a thing is. */
const COUNSEL =
  /注意|是不是(跑|练)?(太|得太)?[快慢多少]|应该|该[跑练吃怎用穿注做多去换不]|合适|怎么(?!样)|如何|能(不能)?([跑吃练穿喝用撑坚进破]|达到)|可以|要不要|需要|建议|好不好|有用|才[能对行算]|正常|为什么|会不会|适合|最好(?!成绩|的?成绩|是多少|多少|几|跑|的一)|什么意思|是什么(?!时候|比赛|课)|换算|(?<!跑)够(?!了)|剩|睡|(练|吃|喝|穿|买)什么|怕|打算|想(要|跑|练)|目标|预测|多久(能|可以|换|要|一次)|要(多久|多长时间)|几天(能|可以|合适)|有没有用|推荐|影响|还有(多少|几)天|安排|计划|课表|开始变|超过.{0,2}天|磨损|会.{0,4}吗|[每哪第].{0,2}组/
/** It speaks of what was done, or of what stands in the records. */
const DONE =
  /([跑练骑游走爬用花睡停歇赛消耗]|休息|参加|完成|训练|力量|比赛)了|[跑练骑游走破参加赛]过(?![度量头])|跑没跑|练没练|(上|前|头|后)一?次|那[次场会]|那天(?!有)|这次|最近一?次|最后一次|第一次|首次|累计|总共|一共|总(里程|跑量|时长|爬升|公里)|跑量|历史|生涯|记录里|PB|最好(的)?成绩|最好(几|多少|跑|是)|最[快长远高慢短多少]的?|(?<!目标)成绩|开始(跑|记录|参加)|多跑了|多久了|最近\d+[次场]|(提高|进步)了|(半马|全马|马拉松|\d公里)(成绩)?(是|跑)?多少[?？]*$|哪一?个?(年|月|周|次|场)|第几[次场个]|平均|跑(够|满|到)了?\d|[年月周]均|一般|平时|连续|没[跑练骑游]|[跑练骑]的/
/** 跑了 8 公里 and 用了 40 分钟 tell it themselves. */
const TELLS = /[了用花]\s*\d+(\.\d+)?\s*(公里|分钟|个?小时|[:：]\d)/
const ASKS =
  /多少|什么|第几|几[次个回场天公分小趟双组堂节]|多[久远长快高大]|什么时候|哪[天年次个场双里一月周]|几[月号点]|怎么样|跑没跑|练没练|有没有(连续)?[跑练骑]|[跑练骑游破]过.*吗|[跑练骑游]了?(没有?|吗)|多吗|掉速|是不是.{0,6}(多|少|快|慢)|[多少快慢高低]了?吗|\d+(公里)?没[?？]*$|干[嘛吗什]|怎么样|汇总|统计|高不高|快不快|多不多|来着|(?<!什么)呢|多还是少|谁|列(一下|出来|个表)|都有哪些/
/** How it went is more than a figure. */
const HOW = /怎么样|如何|评价|点评|分析/
const MEASURED =
  /跑量|比(?!赛)|多少|几[次个回场天公分小趟双堂节]|多[久远长快高大]|什么时候|哪|PB|成绩|最[快长远高]|比赛|马拉松|半马|全马/
/** 我半马PB, 9月跑量 and 上周配速 ask without a word for it. */
const NAKED =
  /(PB|最好(的)?成绩|跑量|里程|公里数|成绩|时长|爬升|配速|心率|用时|总结|比赛|最[快长远高].{0,5})[?？。\s]*$/

// ---- What of it? ----

const SPORTS: [RegExp, Sport][] = [
  [/骑(?!马)|单车/, 'RIDE'],
  [/游泳|游了|游过/, 'SWIM'],
  [/力量|举铁|健身|撸铁/, 'STRENGTH'],
]
const KINDS: [RegExp, Kind][] = [
  [/越野/, 'trail'],
  [/比赛|赛(?!段|道)|马拉松|(?<!练|跑量)半马|全马|破[2-4二三四]/, 'race'],
  [/间歇|重复跑/, 'reps'],
  [/长距离|长跑|拉练/, 'long'],
  [/节奏跑|阈值跑/, 'tempo'],
  [/轻松跑|慢跑|恢复跑|有氧跑/, 'easy'],
  [/坡跑|上坡|爬坡/, 'hills'],
  [/强度/, 'hard'],
]
const MEASURES: [RegExp, Measure][] = [
  [/爬升|爬了|海拔|累计上升/, 'climb'],
  [/心率|心跳|最(累|狠|猛|辛苦)/, 'heart'],
  [/配速|(?<!最)多快|速度/, 'pace'],
  [/多久|多长时间|时长|多少(个)?(小时|分钟|时间)|几个?(小时|分钟)|用时/, 'time'],
  [/卡路里|热量|大卡|消耗/, 'energy'],
]
const UNITS: Record<string, Unit> = { 天: 'day', 次: 'day', 周: 'week', 月: 'month', 年: 'year' }

const HALF = 21.0975
const MARATHON = 42.195

/** Kilometres in 半马, 10公里, 5000米 and 破三 */
export function distanceIn(text: string): number | null {
  if (/半马|21公里/.test(text)) return HALF
  if (/一公里/.test(text)) return 1
  const [, km] = /(\d+(?:\.\d+)?)\s*公里/.exec(text) ?? []
  if (km) return Number(km) === 42 ? MARATHON : Number(km)
  const [, metres] = /(\d{3,5})\s*米/.exec(text) ?? []
  if (metres) return Number(metres) / 1000
  return /马拉松|全马|破[三四]|破[34](?![\d:：])/.test(text) ? MARATHON : null
}

const TURNS: [RegExp, Turn][] = [
  [/比再?(上|前|之前)(一|那)?[次回场].{0,10}[快慢]/, 'former'],
  [/哪一?[次场回个].{0,3}(快|慢)|[两三]次.{0,4}(谁|哪).{0,4}快/, 'faster'],
  [/第几[次场个]|多少(场|次|个)?(比赛|马拉松|全马|半马)/, 'count'],
  [/几点/, 'clock'],
  [/最(累|狠|猛|辛苦)/, 'most'],
  [/[年月周]均/, 'each'],
  [/(从|是|什么时候|哪[年天]).{0,6}开始(跑|记录|练|骑|参加)|跑(步|了)?(多少年|几年|多久)了$/, 'first'],
  [/连[续着].{0,6}(多少|几|\d+)天|连[续着].{0,4}一周|(多少|几)天.{0,4}连[续着]|连续跑步/, 'streak'],
  [/(休息|歇|停|没有?[跑练])了?(多少|几)天|[几多少]+天没有?[跑练]/, 'rest'],
  [/平均每?天|每天(平均)?跑/, 'each'],
  [
    /(每|各|平均一?|一般一?|平时一?|会儿?一|^一|月一|一(?=[周月](一般|平均|通常|大概|能)))个?[年月周](?!末|[一二三四五六日])(?!前)|一周平均/,
    'each',
  ],
  [
    /哪一?个?[年月周天](?![一二三四五六日]).*(最(?!近)|多(?![少久远长]))|最[多少长]的?(是|那|一)?.{0,2}(哪|个?[年月周](?![一二三四五六日]))/,
    'top',
  ],
  [/(第一|首)次|最早/, 'first'],
  [/最近\d+次/, 'last'],
  [/(上|前|最近|最后)一?次(?!.*比)|多久没[跑练骑游]|最近.{0,8}(什么时候|哪天)/, 'last'],
  [/最([长远大久短小少慢高低多]|[近后]一?次)/, 'most'],
  [/(?<![那这前后头])[几多少]+(次|回|场|趟|节|堂|个(?!小时|月|公里)|天)/, 'count'],
  [/([跑练骑游]了?|参加)(没有?|吗)|跑没跑|练没练|有没有[跑练骑]|[跑练骑]过.*吗/, 'did'],
]

/** PB, 最快 over a distance, 破三 */
const BEST =
  /PB|最好(的)?成绩|最快|最好(跑|是|的一|多少|几)|纪录|(半马|全马|马拉松|\d公里)(成绩)?(是|跑)?多少[?？]*$|(半马|全马|公里).{0,4}(提高|进步)了?多少|破\s*(过|了)?\s*[\d二三四]/

const COMPARES = /比(?!赛)|差(多少|别)|多还是|还是.*多|进步了?多少/

export function figureAsked(text: string, today: DateKey): FigureAsked | null {
  const named = periodsIn(text, today)
  const periods = named.filter(({ from }) => from <= today)
  if (named.length && !periods.length) return null
  const rest = withoutPeriods(text, today)
  // 周三跑多少 may ask of the next one, 9 月 and 昨天 can't.
  const ahead = periodsIn(text, today, 'future')
  const isOfPast = named.some(({ to, of }, place) => to < today && (of !== 'day' || ahead[place]!.to < today))
  const speaksOfDone =
    DONE.test(rest) ||
    (isOfPast && /[跑练骑游]|公里|配速|心率|步频|比(?!如)|马拉?松?|爬升|海拔|热量|卡|干[嘛吗什]/.test(rest))
  if (COUNSEL.test(rest) || TELLS.test(rest) || !speaksOfDone || !(ASKS.test(rest) || NAKED.test(rest)))
    return null

  if (HOW.test(rest) && !MEASURED.test(rest)) return null
  // The whole session's pace says nothing of its fast parts.
  if (/间歇/.test(rest) && /多快|配速/.test(rest)) return null

  const find = <T>(table: readonly [RegExp, T][]) => table.find(([named]) => named.test(rest))?.[1]
  const km = distanceIn(rest)
  const isAtLeast = /公里(以上|\+|多的)|超过\d|过\d+公里/.test(rest)
  const kind = find(KINDS) ?? null
  const seconds = /破|以内|[进跑]到/.test(rest) ? timeNamed(rest) : null
  const own = find(TURNS)
  const isBest =
    BEST.test(rest) &&
    !(kind === 'race' && !km && /哪一?[场次]/.test(rest)) &&
    !/最快的?(一次)?(间歇|轻松|长)/.test(rest)
  const isCompared = own !== 'former' && COMPARES.test(rest) && (periods.length > 1 || /比(?!赛)/.test(rest))
  const turn: Turn =
    isBest && !(own === 'top' && !km) && !['each', 'streak', 'rest', 'faster', 'former'].includes(own ?? '')
      ? 'best'
      : kind === 'race' &&
          own !== 'count' &&
          !isAtLeast &&
          !['top', 'each', 'rest', 'streak', 'faster', 'former'].includes(own ?? '')
        ? 'race'
        : isCompared && periods.length > 0 && own !== 'top'
          ? 'compare'
          : (own ?? 'sum')
  const [, unit] =
    /(?:哪一?|每一?|各|平均一?|一|(?=.均))个?([天周月年])(?![一二三四五六日末])/.exec(rest) ?? []
  return {
    turn,
    periods,
    sport: find(SPORTS) ?? 'RUN',
    kind,
    km,
    isAtLeast,
    measure: find(MEASURES) ?? 'km',
    seconds,
    unit: unit ? UNITS[unit]! : null,
    isLeast: /最([短少慢低小])/.test(rest),
    isAll: /历年|历史|历次|每次|所有|都|全部|列|哪些/.test(rest),
    last: Number(/最近(\d+)(?:次|场|个)/.exec(text)?.[1]) || null,
    isIndoor: /跑步机|室内/.test(rest),
    isThis: !periods.length && !rest.includes('最') && /[这那]一?次|刚才|刚刚/.test(rest),
    text,
  }
}
