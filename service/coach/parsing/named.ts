/*
 * Tests a question against ordered patterns, one reader for each property, and gives null where
 * nothing matches. `readQuestion` passes the text without its periods, and `fillFromPrevious`
 * takes such a null as left out, so a follow-up keeps the earlier value.
 */
import type { Measure, RequestedFigure, RunKind, Sport, Unit } from '../../figures/parsed-question.ts'

/**
 * Recognises the sport, the kind of run, the figure and so on that a question names. In each table, the first row that
 * matches counts.
 */

type Table<T> = readonly [named: RegExp, meant: T][]
/**
 * The patterns carry no `g` flag: with one, `test` would remember its position between calls.
 */
const first =
  <T>(table: Table<T>) =>
  (text: string): T | null =>
    table.find(([named]) => named.test(text))?.[1] ?? null

export const sportIn = first<Sport>([
  [/骑(?!马)|单车|自行车/, 'RIDE'],
  [/游泳|游了|游过/, 'SWIM'],
  [/(?<!跑|能)走(?!跑|势|向|样)|徒步|椭圆/, 'WALK'],
  [/力量|举铁|健身|撸铁|瑜伽|普拉提|核心/, 'STRENGTH'],
])

/**
 * 4×1公里节奏跑 is `reps`, because that row stands above `tempo`.
 */
export const kindIn = first<RunKind>([
  [/越野/, 'trail'],
  [/间歇|重复跑|每组|哪组|[第最].{0,2}组|组间|\d+\s*[×xX*乘]\s*\d+/, 'reps'],
  [/长距离|长跑|拉练/, 'long'],
  [/节奏跑|阈值跑|乳酸/, 'tempo'],
  [/轻松跑|慢跑|恢复跑|有氧跑/, 'easy'],
  [/坡跑|上坡|爬坡|坡/, 'hills'],
  [/强度课?(?!.{0,2}(大|高))|重点课|关键课/, 'hard'],
  [/比赛|赛(?!段|道|季)|马拉松|半马|全马/, 'race'],
])

/**
 * 公里 comes last, as it may only name the distance: 10公里跑了多久 asks for `time`.
 */
export const measureIn = first<Measure>([
  [/爬升|爬了|海拔|累计上升/, 'climb'],
  [/心率|心跳|最(累|狠|猛|辛苦)/, 'heart'],
  [/配速|(?<!最)多快|速度/, 'pace'],
  [/多久|多长时间|时长|多少(个)?(小时|分钟|时间)|几个?(小时|分钟)|用时/, 'time'],
  [/卡路里|热量|大卡|消耗/, 'energy'],
  [/公里|跑量|里程|多远/, 'km'],
])

export const unitIn = first<Unit>([
  [/(哪一?|每一?|各|平均一?|一)个?天|日均/, 'day'],
  [/(哪一?|每一?|各|平均一?|一)个?周(?![一二三四五六日末])|周均/, 'week'],
  [/(哪一?|每一?|各|平均一?|一)个?月|月均/, 'month'],
  [/(哪一?|每一?|各|平均一?|一)年|年均/, 'year'],
])

/**
 * Narrow rows precede broad ones: 连续跑了几天 is a `streak`, though `count` would match it too.
 */
export const requestedFigureIn = first<RequestedFigure>([
  [/公里.{0,10}(进步|退步|提高)/, 'best'],
  [
    /[年月周日]均|平均(每|一)?个?[年月周天]|(每|一般一?|平时一?|通常一?)个?[年月周天](?!末|[一二三四五六日])/,
    'each',
  ],
  [/连[续着].{0,6}(多少|几|\d+)天|(多少|几)天.{0,4}连[续着]|连续跑/, 'streak'],
  [/(休息|歇|停|没有?[跑练])了?(多少|几)天|[几多少]+天没有?[跑练]/, 'rest'],
  [
    /哪一?个?[年月周天](?![一二三四五六日末]).{0,6}(最(?!近)|多)|最[多少长]的?.{0,3}(哪|个?[年月周](?![一二三四五六日]))/,
    'top',
  ],
  [/比(?!赛|如)|差(多少|别)|多还是|还是.*多|(进步|退步|提高)了?(多少|吗|没)/, 'compare'],
  [/PB|最好|最快(?!的?一?次)|纪录|破过|破\s*[\d二三四].{0,3}过/, 'best'],
  [/(第一|首)次|最早|(从|是|什么时候|哪[年天]).{0,6}开始(跑|记录|练|骑)/, 'first'],
  [/(上|前|最近|最后)一?次|多久没[跑练骑游]|最近.{0,8}(什么时候|哪天)/, 'last'],
  [/最([长远大久短小少慢高低多累狠猛快])/, 'most'],
  [/第几[次场个]|[几多]少?(次|回|场|趟|节|堂|个(?!小时|月|公里)|天)/, 'count'],
  [/([跑练骑游]了|参加)(没有?|吗)|[跑练骑游]没|跑没跑|练没练|有没有[跑练骑]|[跑练骑]过.*吗/, 'did'],
  [/多少|多远|多久|跑量|里程|几公里/, 'sum'],
])

const HALF = 21.0975
const MARATHON = 42.195

/** Kilometres in 半马, 10公里, 5000米 and 破三 */
export function distanceIn(text: string): number | null {
  // Comes before the general pattern, so 21公里 gives 21.0975 and not 21.
  if (/半马|21公里/.test(text)) return HALF
  // 前 5 公里 is only a part of the run.
  const [, km] = /(?<![前后第\d.]\s*)(\d+(?:\.\d+)?)\s*公里/.exec(text) ?? []
  if (km) return Number(km) === 42 ? MARATHON : Number(km)
  // 5000米 gives 5, but 4×1000米 is skipped as repetitions. The `\d` in the lookbehind keeps a match
  // from starting inside a longer number.
  const [, metres] = /(?<![\d×x*乘组个]\s*)(\d{4,5})\s*米/.exec(text) ?? []
  if (metres) return Number(metres) / 1000
  // 破3 means a marathon; 破30 and 破3:50 don't.
  return /马拉松|全马|破[三四]|破[34](?![\d:：])/.test(text) ? MARATHON : null
}
