import { daysBetween, mondayOf, shiftDateKey, weekdayIndex, type DateKey } from '../../../src/lib/time.ts'
import { datesFrom } from '../../../src/training/load/training-weeks.ts'
import { lengthOf, periodsIn, withoutPeriods, type Period } from '../../figures/periods.ts'
import { inDigits } from '../resized.ts'
import { withWeekdays } from './week-wish.ts'

/** What is said next to a draft, taken apart: which day, how much, what instead */

/** What only leads up to it */
const OPENING =
  /^(那么?(?!天|次|个|节|堂)|或者|算了|还是|嗯+|好的?|行|哦+|对(?=[是就\s，])|我?[说指]的(?:就?是)?(?=周|\d|明|后|下)|不对|不是(?=[\s，是])|等等|等下|要不|所以|然后|(点|说|弄|搞|打)错了|是(?=周|\d|明|后))[吧啊，,。\s]*/
export const opened = (text: string): string => {
  const rest = text.replace(OPENING, '').replace(/(?<=.)(吧|呢)?还是$/, '吧')
  return rest === text || !rest ? text : opened(rest)
}

export const AMOUNT =
  /[一二三四五六七八九两]成|\d+%|[五六七八九]折|减半|一半|\d+(?:\.\d+)?公里|[一两]公里|(?:\d+|[一两二三四五六七八九])[组趟]|\d+分钟|[一两二三]个?(?:半小时|小时半?|半?钟头)|半个?(?:小时|钟头)/
const PACE = /配速\D{0,3}\d分?(半|\d\d)?|\d分(半|\d\d)?(?!钟)的?(配速?)?|慢\D{0,2}\d+秒/
const SPORT = /骑车|骑行|骑(?=\d|[一两半])|单车|游泳|椭圆机?|瑜伽|快走|走路|散步|徒步|跳绳|羽毛球|爬山/
const KIND =
  /间歇|长距离|长跑|[次个]长的|^长的|上坡|坡跑|坡(?!度)|恢复跑|力量|核心|节奏跑?|有氧跑|轻松[跑的]|(?<!慢)慢跑|强度课?|冲刺/
const METRES = /(?<!\d)(\d{3,4})(?:米?(?=的)|米)/
/** 三天吧 */
const LENGTH = /(?:[一两二三四五六七]|\d)天/
const HOUR =
  /(?<![短长少多轻快慢松单易柔和])(早上?|上午|中午|下午|傍晚|晚上?)?(\d{1,2}|[一二两三四五六七八九]|十[一二]?)点(半|[一三]刻|\d\d|[二三四五]?十[五]?)?(?!公里)|早上|上午|中午|下午|傍晚|晚上/
const LESS =
  /太(长|多|远|久|累|难|重|狠)|(短|少|轻|松|简单|容易|温柔|柔和)一?[点些]|减一?[点些减]|轻松?(些|点)|别太长|^(长|远|多|难|累)了?$/
const MORE = /太(短|少|轻松|简单)|(长|多)一?[点些]/
const SLOWER = /慢一?[点些]|慢慢|别?太快|配速.{0,3}(往下|放放|降)/

const FILLERS =
  /配速|平[路地]|听你的|只有|只能|在家|其实|总(?=行|可以)|也(?=行|可以|好|成)|[\s，,。？?！!～~]|[呢吗啊呀吧嘛哈呗了]|行不行|行不|可不可以|可以|能不能|就|够了?|行|成不|好|得|换|改|挪|推|放|到|成|为|是|的|跑|课|那|这|个|节|次|天|堂|想|帮我|给我|再|补|我|去|做|练|来|上|按|用|拿|代替|顶|加|要|只|每|都|出门|起床|开始|以内|封顶|差不多|左右|上下|随便|停|收工?|和|跟|、|白天|干脆|走|骑|游/g

export interface Part {
  text: string
  /** 点错了，是周二 */
  isMended: boolean
  days: readonly DateKey[]
  /** 周四 in 周五的挪到周四 */
  to: DateKey | undefined
  /** 周五 rather than a date */
  isWeekday: boolean
  /** A kind of session that it names, and whether it is what another one shall become */
  kind: string | undefined
  isMade: boolean
  sport: string | undefined
  /** 800 的: how long each of the repeats is */
  metres: string | undefined
  amount: string | undefined
  hasPace: boolean
  hasHour: boolean
  way: 'less' | 'more' | 'slower' | null
  /** It says nothing else. */
  isBare: boolean
}

const WEEKEND = [5, 6]
/** 周日 is that of the week that is talked of, unless it is over. */
function dayNear(weekday: number, near: DateKey, today: DateKey): DateKey {
  const day = shiftDateKey(mondayOf(near), weekday)
  return day > today ? day : dayNear(weekday, shiftDateKey(near, 7), today)
}

/** 周二到周四, of a later week that is talked of */
const inWeekOf = (near: DateKey, { from }: Period): DateKey =>
  shiftDateKey(from, Math.max(0, daysBetween(mondayOf(from), mondayOf(near))))

export const SAYS_WRONG = /[点说弄搞打]错|^(不对|不是)|我?[说指]的(就?是)?(周|\d|明|后天|下周)/
const PLACE = /([挪换改移调推延放排补提][到成在]?|[到在])$/
/** 8 of what is counted here */
function inUnits(text: string, unit: string): string {
  return text
    .replace(/(\d{1,2})[个组次×xX*]\s*(\d{3,4})米?(?!\d)/, '$1组$2米')
    .replace(/(\d+|[一两三四五六七八九])个(?!半?(小时|钟头)|月)/, unit === '组' ? '$1组' : '$&')
    .replace(/^(\D{0,6}?)(\d+)(?=[吧呢啊也行就好可够停收\s。]|以内|封顶|$)/, `$1$2${unit}`)
}

/** 换成慢跑, 随便慢跑跑就行, 力量吧: what it shall become, and not what it is */
const isMadeOf = (text: string, kind: string, namesDay: boolean): boolean =>
  new RegExp(`([改换变]成?|就|只|还是|加个?|随便|当)(跑|做)?个?${kind}`).test(text) ||
  (!namesDay && new RegExp(`^(?:平路|平地|外面)?${kind}(跑跑)?(吧|就[行好]|也[行成]|\\d|半|$)`).test(text))

/** Of a part of it; `unit` is what a bare number counts, `near` the day that is talked of. */
export function partSaid(
  said: string,
  {
    near,
    unit,
    today,
    isMended = false,
  }: { near: DateKey; unit: string; today: DateKey; isMended?: boolean },
): Part {
  const text = withWeekdays(inUnits(inDigits(opened(said)), unit))
  const periods = periodsIn(text, today, 'future').filter(({ to }) => to >= today)
  const datesOf = (period: (typeof periods)[number]) =>
    text.startsWith('周末', period.at)
      ? WEEKEND.map((weekday) => dayNear(weekday, near, today))
      : text.startsWith('周', period.at) && period.of === 'day'
        ? [dayNear(weekdayIndex(period.from), near, today)]
        : datesFrom(inWeekOf(text.startsWith('周', period.at) ? near : today, period), lengthOf(period))
  const isPlace = ({ at }: (typeof periods)[number]) => PLACE.test(text.slice(0, at))
  const words = withoutPeriods(text, today)
  const [amount] = AMOUNT.exec(words) ?? []
  const [kind] = KIND.exec(words) ?? []
  const [sport] = SPORT.exec(words) ?? []
  const rest = [METRES, LENGTH, AMOUNT, PACE, SPORT, KIND, HOUR, LESS, MORE, SLOWER]
    .reduce((left, one) => left.replace(one, ''), words)
    .replaceAll(FILLERS, '')
  const days = periods.filter((period) => !isPlace(period)).flatMap(datesOf)
  return {
    text,
    isMended,
    days,
    to: periods.filter(isPlace).flatMap(datesOf)[0],
    isWeekday: periods.some(({ at }) => text.startsWith('周', at)),
    kind,
    isMade: kind !== undefined && isMadeOf(text, kind, days.length > 0),
    sport,
    metres: METRES.exec(words)?.[1],
    amount,
    hasPace: PACE.test(words),
    hasHour: HOUR.test(words),
    way: SLOWER.test(words) ? 'slower' : LESS.test(words) ? 'less' : MORE.test(words) ? 'more' : null,
    isBare: !rest,
  }
}

/** 8 公里, 周四早上: nothing but what a wish consists of, and no question */
export function isOnlyParts(said: string, today: DateKey): boolean {
  const { text, days, to, amount, sport, hasPace, hasHour, isMade, way, isBare } = partSaid(said, {
    near: today,
    unit: '公里',
    today,
  })
  return (
    isBare &&
    (days.length > 0 || hasPace || hasHour || isMade || Boolean(to ?? amount ?? sport ?? way)) &&
    !/[吗么？?]$|够|呢$/.test(text)
  )
}
