import { daysBetween, mondayOf, shiftDateKey, type DateKey } from '../../../src/lib/time.ts'
import { gainText } from '../../../src/home/bests/efforts.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { paceOf } from '../../../src/training/zones/reps.ts'
import type { Run } from '../../figures/glance.ts'
import { lengthOf, type Period } from '../../figures/periods.ts'
import { isEasy, isHilly, repsOf } from '../../figures/which-run.ts'
import { dayText, paceText } from '../../figures/words.ts'
import { dayOf } from '../../runs/activity.ts'
import type { FigureAsked, Measure } from '../reading/figure-asked.ts'
import {
  cadenceOf,
  distanceText,
  heartOf,
  isByDistance,
  KIND_NAMES,
  kmOf,
  kmText,
  paceOfAll,
  secondsOf,
  timeText,
  total,
} from './amounts.ts'
import { monthBesideTold } from './years.ts'
import { runsMeant, type Teller } from './runs.ts'

/** Two times, or two kinds of days, beside one another */

const LATE_DAYS = 28

// ---- Which two ----

/** The same length before it */
export function otherOf(period: Period, today: DateKey): Period {
  const length = lengthOf(period)
  if (period.of === 'year' || period.of === 'month') {
    const months = period.of === 'year' ? 12 : 1
    const date = new Date(`${period.from}T12:00:00Z`)
    date.setUTCMonth(date.getUTCMonth() - months)
    return {
      ...period,
      from: date.toISOString().slice(0, 10),
      to: shiftDateKey(period.from, -1),
      name: period.of === 'year' ? '前一年' : '前一个月',
    }
  }
  return {
    ...period,
    from: shiftDateKey(period.from, -length),
    to: shiftDateKey(period.from, -1),
    name: period.of === 'week' ? (period.to < today ? '再前一周' : '上周') : '再往前',
  }
}

/** What it is compared with, where only one time is named */
const CURRENT: Record<Period['of'], [from: (today: DateKey) => DateKey, name: string]> = {
  year: [(today) => `${today.slice(0, 4)}-01-01`, '今年'],
  month: [(today) => `${today.slice(0, 7)}-01`, '这个月'],
  week: [mondayOf, '这周'],
  day: [(today) => today, '今天'],
  days: [(today) => shiftDateKey(today, 1 - LATE_DAYS), '最近四周'],
}

export const currentOf = (of: Period['of'], today: DateKey): Period => {
  const [from, name] = CURRENT[of]
  return { from: from(today), to: today, name, of }
}

/** These twelve months, which hold on any day of January, too */
const yearUpTo = (today: DateKey): Period => ({
  from: shiftDateKey(today, -364),
  to: today,
  name: '这一年',
  of: 'days',
})

/** 跟前几年比: the years before these twelve months, which the time up to now has among them */
function yearsBefore(period: Period, today: DateKey): Period {
  const { from } = yearUpTo(today)
  const isOfYears = /^前.*年$/.test(period.name) && period.to === today && period.from.endsWith('-01-01')
  return isOfYears
    ? { ...period, from: `${Number(period.from.slice(0, 4)) - 1}-01-01`, to: shiftDateKey(from, -1) }
    : period
}

/** The newer and the older of the two */
export function sidesOf({ periods, text }: FigureAsked, today: DateKey): [Period, Period] {
  const [given = currentOf('month', today), second] = periods
  const first = /比/.test(text) ? yearsBefore(given, today) : given
  // 比上周少 is this week beside it; 上周是不是掉了 is the last one beside the one before.
  const isBesideNow = first.to < today && /比|[跟和与]|差|现在/.test(text)
  const now = first === given ? currentOf(first.of, today) : yearUpTo(today)
  const other = second ?? (isBesideNow ? now : otherOf(first, today))
  const [newer, older] = [first, other].sort((a, b) => b.from.localeCompare(a.from)) as [Period, Period]
  const sameTime = shiftDateKey(older.from, daysBetween(newer.from, today))
  const isCut = /同期/.test(text) && sameTime < older.to
  return [newer, isCut ? { ...older, to: sameTime, name: `${older.name}同期` } : older]
}

/** 比刚开始低多少: the last weeks beside the first */
function withFirstWeeks(teller: Teller, asked: FigureAsked): FigureAsked {
  const [first] = teller.activities
  if (asked.periods.length || !first || !/刚(开始|跑)|最开始|一开始/.test(asked.text)) return asked
  const from = dayOf(first)
  const begun: Period = { from, to: shiftDateKey(from, LATE_DAYS - 1), name: '头四周', of: 'days' }
  return { ...asked, periods: [currentOf('days', teller.glance.today), begun] }
}

// ---- By what ----

interface Scale {
  /** More of it is 多, 快 or 高; null where nothing was measured. */
  valueOf: (runs: readonly Run[]) => number | null
  words: readonly [more: string, less: string]
  /** The value, and by how much it changed */
  told: (value: number) => string
  changeTold: (by: number) => string
  /** It grows with the days. */
  isSum: boolean
}

const MORE = ['多', '少'] as const
const HIGHER = ['高', '低'] as const

const sum = (valueOf: (run: Run) => number, told: (value: number) => string): Scale => ({
  valueOf: (runs) => total(runs, valueOf),
  words: MORE,
  told,
  changeTold: told,
  isSum: true,
})
const mean = (valueOf: Scale['valueOf'], name: string, unit: string): Scale => ({
  valueOf,
  words: HIGHER,
  told: (value) => `${name}${Math.round(value)}`,
  changeTold: (by) => `${Math.round(by)}${unit}`,
  isSum: false,
})
const timesIn = (unit: string) =>
  sum(
    () => 1,
    (count) => `${Math.round(count * 10) / 10}${unit}`,
  )

/** Of repetitions how fast they were run, without the rests between them */
function speedOf(runs: readonly Run[]): number | null {
  const bouts = runs.flatMap(repsOf)
  const own = paceOf(
    bouts.reduce((all, { durationS }) => all + durationS, 0),
    bouts.reduce((all, { distanceM }) => all + distanceM, 0),
  )
  return own && -own
}

const paceScale = (valueOf: Scale['valueOf']): Scale => ({
  valueOf,
  words: ['快', '慢'],
  told: (value) => `平均${paceText(-value)}`,
  changeTold: (by) => `${Math.round(by)}秒`,
  isSum: false,
})

const SCALES: Record<Measure, Scale> = {
  km: { ...sum(kmOf, kmText), changeTold: (by) => `${Math.round(by) || Math.round(by * 10) / 10}公里` },
  time: sum(secondsOf, timeText),
  climb: sum(
    ({ entry }) => entry.elevationMeters ?? 0,
    (metres) => `爬升${Math.round(metres)}米`,
  ),
  energy: sum(
    ({ entry }) => entry.calories ?? 0,
    (energy) => `${Math.round(energy)}大卡`,
  ),
  steps: sum(
    (run) => ((run.entry.cadence ?? 0) * secondsOf(run)) / 60,
    (steps) => `${Math.round(steps / 100) * 100}步`,
  ),
  // 75 km through the hills would make a month slow.
  pace: paceScale((runs) => {
    const flat = runs.filter((run) => !isHilly(run))
    return total(flat, kmOf) ? -paceOfAll(flat) : null
  }),
  heart: mean(heartOf, '平均心率', '下'),
  cadence: mean(cadenceOf, '平均步频', '步'),
}

/** 12 月最长的一趟比 11 月的远吗 */
const LONGEST: Scale = {
  valueOf: (runs) => Math.max(0, ...runs.map(kmOf)),
  words: ['长', '短'],
  told: (km) => `最长${kmText(km)}`,
  changeTold: kmText,
  isSum: false,
}

function scaleMeant({ measure, kind, sport, text }: FigureAsked): Scale {
  if (measure === 'km' && /最[长远]/.test(text)) return LONGEST
  // 今年比去年慢了多少
  const isOfPace =
    measure === 'pace' ||
    (measure === 'km' && kind !== 'race' && /[快慢](了|[好很]多|一?[点些])|[进退]步/.test(text))
  if (isOfPace) return kind === 'reps' ? paceScale(speedOf) : SCALES.pace
  if (measure !== 'km') return SCALES[measure]
  if (kind === 'race') return timesIn('场')
  return !isByDistance(sport) || /(几|多少|[\d两三四五六七八九])[次趟回]|次数|勤/.test(text)
    ? timesIn('次')
    : SCALES.km
}

// ---- What is said of them ----

interface Side {
  name: string
  runs: readonly Run[]
  /** How long it lasts, as far as it is over */
  weeks: number
}

const CLAIMS = /([多快慢高低长短]|(?<!多)少)(?!少)/g
const ASKS_IF_SO = /是不是|[吗吧没么不][？?]?$|怎么.*[还更]/

/** 是不是比现在慢好多: whether it is as the question has it; null where it asks for no yes */
function isSo({ text }: FigureAsked, [more, less]: Scale['words'], isMore: boolean): boolean | null {
  if (!ASKS_IF_SO.test(text) || /多少|哪|谁|还是|(?<![前这])几/.test(text)) return null
  const claim = [
    ...text
      .replace(/差(?!不多)/, '慢')
      .replace(/[降掉]了/, '少')
      .replaceAll('远', '长')
      .matchAll(CLAIMS),
  ]
    .map(([word]) => word)
    .find((word) => word === more || word === less)
  return claim ? (claim === more) === isMore : null
}

/** The first is the one that is spoken of. */
function besideTold(asked: FigureAsked, scale: Scale, sides: readonly [Side, Side]): string[] {
  const [own, other] = sides
  // A season beside four weeks
  const isUneven =
    scale.isSum && Math.max(own.weeks, other.weeks) > 1.5 * Math.min(own.weeks, other.weeks) && own.weeks >= 1
  const valueOf = ({ runs, weeks }: Side) => (scale.valueOf(runs) ?? 0) / (isUneven ? weeks : 1)
  const told = (side: Side) => `${isUneven ? '平均一周' : ''}${scale.told(valueOf(side))}`
  const by = valueOf(own) - valueOf(other)
  const change = scale.changeTold(Math.abs(by))
  const [more, less] = scale.words
  const word = by > 0 ? more : less
  if (!Number.parseFloat(change)) return [`差不多：${own.name}${told(own)}，${other.name}${told(other)}。`]
  if (/哪|谁|还是(?![多少快慢高低])/.test(asked.text)) {
    const isOfLess = new RegExp(`(哪|谁|更|最).*${less}(?!少)`).test(asked.text)
    const [first, second] = by > 0 !== isOfLess ? sides : [other, own]
    return [`${first.name}${isOfLess ? less : more}，${told(first)}；${second.name}${told(second)}。`]
  }
  const share = /百分|几成|%/.test(asked.text) && scale.isSum && valueOf(other)
  const amount = share ? `${Math.round((100 * Math.abs(by)) / valueOf(other))}%` : change
  const is = isSo(asked, scale.words, by > 0)
  const opening = is === null ? '' : is ? '对，' : '没有，'
  const each = scale.words[0] === '快' ? '每公里' : isUneven ? '一周' : ''
  return [`${opening}${own.name}${each}${word}了${amount}：${told(own)}，${other.name}${told(other)}。`]
}

/** So long a time is told by its races, for all runs together only say how many of them were slow ones. */
const SEASON_DAYS = 150
const RACED_KM = [42.195, 21.0975, 10, 5]

/** 我现在比五年前慢了多少: the best race over the longest distance that was raced in both */
function resultsTold(
  teller: Teller,
  asked: FigureAsked,
  periods: readonly [Period, Period],
): string[] | null {
  if (
    (asked.kind && !asked.km) ||
    /配速/.test(asked.text) ||
    periods.some((one) => lengthOf(one) < SEASON_DAYS)
  )
    return null
  const bestOver = (km: number, period: Period) =>
    Math.min(...runsMeant(teller, { ...asked, kind: 'race', km }, period).map(secondsOf))
  const km = (asked.km ? [asked.km] : RACED_KM).find((one) =>
    periods.every((period) => bestOver(one, period) < Infinity),
  )
  if (!km) return null
  const [now, before] = periods.map((period) => bestOver(km, period)) as [number, number]
  const is = isSo(asked, SCALES.pace.words, now < before)
  const change =
    now === before ? '一样快' : `${now < before ? '快' : '慢'}了${gainText(Math.abs(now - before))}`
  const told = periods.map(({ name }, place) => `${name}${formatClockDuration(place ? before : now)}`)
  return [`${is === null ? '' : is ? '对，' : '没有，'}${distanceText(km)}${change}：${told.join('，')}。`]
}

const WEEKEND = [5, 6]
const USUAL_DAYS = 84

const DAYS = [0, 1, 2, 3, 4, 5, 6]

/** 周末跑得多还是平时跑得多, 我是不是一到周一就跑得差 */
function weekdaysTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const late = { from: shiftDateKey(today, -USUAL_DAYS), to: today }
  const sideOf = (name: string, weekdays: readonly number[]): Side => ({
    name,
    runs: runsMeant(teller, { ...asked, weekdays }, late),
    weeks: USUAL_DAYS / 7,
  })
  const own = asked.weekdays ?? WEEKEND
  const isWeekend = own.length === 2
  const sides = [
    sideOf(isWeekend ? '周末' : own.map((day) => `周${'一二三四五六日'[day]}`).join('、'), own),
    sideOf(
      isWeekend ? '周一到周五' : '别的日子',
      DAYS.filter((day) => !own.includes(day)),
    ),
  ] as const
  if (sides.some(({ runs }) => !runs.length)) return ['那几天没有记录，比不了。']
  const [{ runs, name }] = sides
  const easy = runs.filter(isEasy).length / runs.length
  if (asked.measure === 'pace')
    return [
      ...besideTold(asked, SCALES.pace, sides),
      ...(easy > 0.7 ? [`${name}多半是轻松的课，本来就该慢。`] : []),
    ]
  const each = sides.map(({ name, runs }) => `${name}${kmText(total(runs, kmOf) / (runs.length || 1))}`)
  return [...besideTold(asked, scaleMeant(asked), sides), `最近12周。平均一次：${each.join('，')}。`]
}

export function compareTold(teller: Teller, given: FigureAsked): string[] {
  if (given.weekdays) return weekdaysTold(teller, given)
  const month = monthBesideTold(teller, given)
  if (month) return month
  const { today } = teller.glance
  const asked = withFirstWeeks(teller, given)
  const scale = scaleMeant(asked)
  const [newer, older] = sidesOf(asked, today)
  const results = scale === SCALES.pace ? resultsTold(teller, asked, [newer, older]) : null
  if (results) return results
  const sideOf = (period: Period): Side => ({
    name: period.name,
    runs: runsMeant(teller, asked, period),
    weeks: lengthOf({ ...period, to: period.to < today ? period.to : today }) / 7,
  })
  // Whole years, months and weeks stand beside one another as they are.
  const isOpen = newer.to >= today && newer.of !== 'day' && newer.of !== 'days'
  const areLike = newer.of === older.of && newer.of !== 'days'
  const sameDay = shiftDateKey(older.from, daysBetween(newer.from, today))
  // What isn't over yet stands beside as much of the other, unless that whole time is what is to be reached.
  const isFair =
    isOpen &&
    areLike &&
    scale.isSum &&
    sameDay < older.to &&
    !/哪|谁|超过|[赶追]上|全年|一整|[\d两三四五六七八九][次趟回]/.test(asked.text)
  const [late, whole] = [sideOf(newer), sideOf(older)]
  const soFar = isFair ? sideOf({ ...older, to: sameDay, name: `${older.name}到同一天` }) : whole
  // 少了多少 after both sums, of which the open one is the smaller only as yet
  const isOfWhole =
    /^[^比]*少了多少/.test(asked.text) &&
    (scale.valueOf(late.runs) ?? 0) >= (scale.valueOf(soFar.runs) ?? 0) &&
    (scale.valueOf(late.runs) ?? 0) < (scale.valueOf(whole.runs) ?? 0)
  const early = isOfWhole ? whole : soFar
  const [missing, there] = scale.valueOf(late.runs) ? [early, late] : [late, early]
  const isOfDay = newer.of === 'day' || older.of === 'day'
  // On a Monday there is nothing yet to compare.
  if (isOpen && newer.of === 'week' && !late.runs.length && whole.runs.length) {
    const former = sideOf(otherOf(older, today))
    return [
      `${newer.name}还没跑，比不了；${older.name}${scale.told(scale.valueOf(whole.runs) ?? 0)}${former.runs.length ? `，再前一周${scale.told(scale.valueOf(former.runs) ?? 0)}` : ''}。`,
    ]
  }
  // What was never recorded is no 0.
  const [begun] = teller.activities
  if (begun && daysBetween(older.from, dayOf(begun)) > lengthOf(older) / 2)
    return [
      `${older.name}的记录我看不${older.to < dayOf(begun) ? '到' : '全'}，从${dayText(dayOf(begun), today)}才开始有，比不了。`,
      ...(late.runs.length ? [`${newer.name}${scale.told(scale.valueOf(late.runs) ?? 0)}。`] : []),
    ]
  if (!scale.valueOf(missing.runs) && (!scale.isSum || isOfDay)) {
    const value = scale.valueOf(there.runs)
    const what = asked.kind ? `${KIND_NAMES[asked.kind]}的` : ''
    return [
      `${missing.name}没有${what}记录，比不了。`,
      ...(value ? [`${there.name}${scale.told(value)}。`] : []),
    ]
  }
  // On a Monday morning 这周 is no less than as much of the last one.
  if (isFair && !late.runs.length && !soFar.runs.length && whole.runs.length)
    return [`${newer.name}还没跑，${older.name}一共${scale.told(scale.valueOf(whole.runs) ?? 0)}。`]
  // 夏天是不是比现在慢 speaks of the older one.
  // 跟去年比今年跑得多吗 speaks of the second.
  const [spokenOf] = /^[跟和与].*比/.test(asked.text) ? [...asked.periods].reverse() : asked.periods
  const isOfOlder =
    (asked.periods.length === 2 ? spokenOf!.from : /比(现在|眼下|这阵)/.test(asked.text) && older.from) ===
    older.from
  const sides = (isOfOlder ? [early, late] : [late, early]).map((side) =>
    areLike ? { ...side, weeks: 1 } : side,
  ) as [Side, Side]
  const first = besideTold(asked, scale, sides)
  if (isFair && isOfWhole)
    return [
      ...first,
      `${newer.name}还没过完，${soFar.name}${scale.told(scale.valueOf(soFar.runs) ?? 0)}，其实没少。`,
    ]
  if (isFair) return [...first, `${older.name}一共${scale.told(scale.valueOf(whole.runs) ?? 0)}。`]
  const open = isOpen ? [`${newer.name}还没过完。`] : []
  return scale === SCALES.km
    ? [...first, `${newer.name}${late.runs.length}次，${older.name}${early.runs.length}次。${open.join('')}`]
    : [...first, ...open]
}
