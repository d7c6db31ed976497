import type { DateKey } from '../../../src/lib/time.ts'
import type {
  Amount,
  ParsedQuestion,
  WantedSession,
  Wish,
  WishAction,
} from '../../figures/parsed-question.ts'
import { periodsIn, type Period } from '../../figures/periods.ts'
import { paceNamed } from '../../figures/question.ts'
import { numberIn } from '../../figures/words.ts'
import { kindIn, sportIn } from './named.ts'

/** Reads the details of a wanted change from its words: the new day, the new length, the session that comes instead. */

/** In 提前到周五, Friday is the session's new day, not its present one. */
const GOES_TO =
  /(?:(?:[挪换改移调前迟延推放排]|安排|固定)[到成在]|放)(?=.{0,3}(周|今|明|后天|\d+\s*[号日月]|下))/

/** The text before and after the words that lead to the new day */
export function splitAtNewDay(text: string): [stands: string, goes: string] {
  const { index, 0: named } = GOES_TO.exec(text) ?? { index: text.length, 0: '' }
  return [text.slice(0, index), text.slice(index + named.length)]
}

/** The new session follows these words: 换成, 改为 */
const BECOMES = /(?:改|换|变|替换)[成为做跑]?(?:个|一个)?/

/** What is replaced: 强度课 in 强度课换成慢跑 */
export const textBeforeReplacement = (text: string): string => text.slice(0, BECOMES.exec(text)?.index ?? 0)

const number = (text: string | undefined) => (text ? numberIn(text) || Number(text) : 0)
const COUNT = String.raw`(\d+(?:\.\d+)?|[一两二三四五六七八九十半])`

const UNITS: readonly [unit: Amount['unit'], named: string][] = [
  ['percent', '%'],
  ['km', '公里'],
  ['reps', '组|个(?!半?小时|月|坡)'],
  ['minutes', '分钟'],
]

/** The minutes in 两个小时, 一个半小时 and 半小时 */
function hoursIn(text: string): number | null {
  const [, count, half] = /(\d|一|两|半)个?(半)?小时/.exec(text) ?? []
  if (!count) return null
  return count === '半' ? 30 : number(count) * 60 + (half || /小时半/.test(text) ? 30 : 0)
}

/** 少两组, 加到 32 公里, 降 10%, 减一半 */
function amountIn(text: string): Amount | null {
  const slower = new RegExp(`慢\\D{0,4}${COUNT}\\s*[秒"″]`).exec(text)
  if (slower) return { value: number(slower[1]), unit: 'secondsPerKm', isBy: true }
  if (/一半|半程/.test(text)) return { value: 50, unit: 'percent', isBy: true }
  const minutes = hoursIn(text)
  if (minutes) return { value: minutes, unit: 'minutes', isBy: false }
  const [, become] =
    /(?:减|砍|降|改|加|缩)短?[到成]\s*(\d+(?:\.\d+)?)(?!\d*\s*(?:[组个分:：×x*号点月日]))/.exec(text) ?? []
  if (become) return { value: Number(become), unit: 'km', isBy: false }
  for (const [unit, named] of UNITS) {
    // The last amount is the new one: 4 组改 5 组.
    const told = [
      ...text.matchAll(new RegExp(`([减砍少多加降]掉?[跑练做]?)?\\s*${COUNT}\\s*(?:${named})`, 'g')),
    ].at(-1)
    if (told) return { value: number(told[2]), unit, isBy: told[1] !== undefined || unit === 'percent' }
  }
  const [, bare] = /(?:[到成]|[跑做练])\s*(\d+)(?!\d*\s*[\d:：×x*号点月日分])/.exec(text) ?? []
  return bare ? { value: Number(bare), unit: 'km', isBy: false } : null
}

function sessionIn(text: string): WantedSession | null {
  const [, reps, metres] = /(\d+)\s*(?:[×xX*乘组个]|次)\s*(\d{2,4})(?!\d|公里)/.exec(text) ?? []
  const [, alone] = /(?<!\d)(\d{3,4})\s*米/.exec(text) ?? []
  const [, km] = /(\d+(?:\.\d+)?)\s*公里/.exec(text) ?? []
  const [, minutes] = /(\d+)\s*分钟/.exec(text) ?? []
  const session = {
    sport: sportIn(text),
    kind: kindIn(text),
    km: km ? Number(km) : null,
    minutes: minutes ? Number(minutes) : hoursIn(text),
    reps: reps ? Number(reps) : null,
    metres: metres || alone ? Number(metres ?? alone) : null,
    pace: paceNamed(text.replace(/配(?!速)/, '配速')),
  }
  return Object.values(session).some((value) => value !== null) ? session : null
}

/** 往后推一天, 提前两天, 晚一周 */
export const SHIFTED_BY_DAYS = /(提前|推迟|延后|顺延|往[前后][推挪]?|[早晚])了?.{0,2}[一两二三1-7]个?(天|周)/

function daysMoved(text: string): number | null {
  const [, count, unit] = /([一两二三1-7])个?(天|周)/.exec(SHIFTED_BY_DAYS.exec(text)?.[0] ?? '') ?? []
  if (!count) return null
  const days = number(count) * (unit === '周' ? 7 : 1)
  if (/提前|往前|早/.test(text)) return -days
  return /推|延|迟|后|晚/.test(text) ? days : null
}

const OTHERS = /只(能|有|剩|留|跑|练|想)|除了|其[他它余]|别的(都|全)|就(周|留)/

const BUSY = /[跑练去]不了|没(空|时间)|加班|出差|有事|值班/

const SWAPS = /对调|互换|调换|颠倒|换过来|换个?(位置|顺序)|[和跟与、].{1,8}(换|倒)一?下/

/** `meant` lists what the script can change. The runner wants the first of these, or `swap` if the words say so. */
export function wishIn(text: string, today: DateKey, meant: readonly WishAction[]): Wish {
  const does = meant.includes('swap') && SWAPS.test(text) ? 'swap' : meant[0]!
  const [stands, goes] = splitAtNewDay(text)
  const [to = null] = goes ? periodsIn(goes, today, 'future') : ([] as Period[])
  const instead = BECOMES.exec(text)
  const wanted = does === 'replace' && instead ? text.slice(instead.index + instead[0].length) : text
  return {
    does,
    to: does === 'move' || does === 'race' ? to : null,
    byDays: to ? null : daysMoved(text),
    amount: ['less', 'more', 'ease', 'move'].includes(does) ? amountIn(does === 'move' ? goes : text) : null,
    session: does === 'replace' || does === 'add' ? sessionIn(wanted) : null,
    isWeekly: /以后|每个?周|一直|固定/.test(text),
    others: does === 'free' && OTHERS.test(stands),
    isBusy: BUSY.test(stands),
  }
}

/** 别把周日长跑删了 */
const LEAVES = /(别|不要|不用|没让你|没说要?)(再|给我|帮我|把.{1,8}?)*(删|动|改|取消|换|拿|挪)/
export const forbidsChange = (text: string): boolean => LEAVES.test(text)

/** Opinions, rumours and conditions ask for no change: 听说要减量, 如果周三不跑呢 */
const UNWANTED =
  /要不要|该不该|会不会|是不是(太|该|要)|有没有必要|好不好|影响|为什么|什么时候|如果|要是|万一|听说|据说|(朋友|跑友|同事|队友|闺蜜|室友|别人|(?<!其)他们?|她)(的|说|要|想|把|也|报|.{0,8}目标)|对吗|怕|后悔|有用|值得|正常/
const KEEPS = /^(算了|不改|别改|不用改|还是)/
/** Races and goals are saved at once, so a mere question mustn't change them. */
const ASKS = /[吗呢?？]$|是不是|多少|的人|他们|都说|怎么|哪/
export const isClearRequest = (text: string): boolean =>
  !ASKS.test(text) || /(行|可以|好)(不|吗)|帮我/.test(text)

export const asksForChange = (text: string): boolean =>
  (!UNWANTED.test(text) && !forbidsChange(text)) || KEEPS.test(text)

/** 还是周六吧, 那 20 公里: the wanted change stays, with the new details. */
export function reviseWish(
  before: ParsedQuestion & { wish: Wish },
  named: ParsedQuestion,
  today: DateKey,
): ParsedQuestion {
  const { wish } = before
  const said = wishIn(named.text, today, [wish.does])
  const [day] = named.ahead
  const goes = wish.does === 'move' && day !== undefined
  return {
    ...before,
    text: named.text,
    ahead: day && !goes ? named.ahead : before.ahead,
    kind: named.kind ?? before.kind,
    wish: {
      ...wish,
      to: goes ? day : wish.to,
      byDays: goes ? null : (said.byDays ?? wish.byDays),
      amount: said.amount ?? wish.amount,
      session: said.session ?? wish.session,
    },
  }
}
