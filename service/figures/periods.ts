import {
  addMonths,
  daysBetween,
  mondayOf,
  shiftDateKey,
  weekdayIndex,
  type DateKey,
} from '../../src/lib/time.ts'
import { dayText, numberIn } from './words.ts'

/** The periods that a question names: a day, a week, a month, a year, or several days in a row */

export interface Period {
  from: DateKey
  to: DateKey
  /** As people say it: 昨天, 上上周, 9 月, 去年 */
  name: string
  of: 'day' | 'week' | 'month' | 'year' | 'days'
  /** A weekday without its week: 周五, not 下周五 */
  isAnyWeek?: true
}

/** Whether the question is about what was done or what is planned. This decides which 周三 is meant. */
export type PastOrFuture = 'past' | 'future'

interface Named extends Period {
  at: number
  end: number
}

type Groups = Record<string, string | undefined>
type Reader = [
  named: RegExp,
  period: (groups: Groups, today: DateKey, toward: PastOrFuture) => Omit<Period, 'name'>,
]

/** 11 月 31 号 and, a year after 29 February, 去年的今天 are the last day of that month. */
function day(named: DateKey): Omit<Period, 'name'> {
  const last = lastOf(named.slice(0, 7))
  const from = named < last ? named : last
  return { from, to: from, of: 'day' }
}
const days = (from: DateKey, to: DateKey): Omit<Period, 'name'> => ({ from, to, of: 'days' })
const dateOf = (year: number, month: number, date: number): DateKey =>
  `${year}-${String(month).padStart(2, '0')}-${String(date).padStart(2, '0')}`
const lastOf = (month: string): DateKey => shiftDateKey(`${addMonths(month, 1)}-01`, -1)
const months = (first: string, count = 1): Omit<Period, 'name'> => ({
  from: `${first}-01`,
  to: lastOf(addMonths(first, count - 1)),
  of: count === 1 ? 'month' : 'days',
})

// ---- Years ----

const YEARS_AGO: Record<string, number> = { 今: 0, 去: 1, 前: 2, 大前: 3, 明: -1 }
const YEAR = String.raw`(?:(?<year>20\d\d)年?|(?<short>[12]\d)年(?!前)|(?<near>大前|[今去前明])年)`

/** Null if the question names none */
function yearIn({ year, short, near }: Groups, today: DateKey): number | null {
  if (year) return Number(year)
  if (short) return 2000 + Number(short)
  return near ? Number(today.slice(0, 4)) - YEARS_AGO[near]! : null
}

/** The year that the question names; otherwise that of the last or the next such period, depending on `toward` */
function nearestYear(groups: Groups, today: DateKey, toward: PastOrFuture, from: string, to = from): number {
  const named = yearIn(groups, today)
  if (named !== null) return named
  const year = Number(today.slice(0, 4))
  if (toward === 'past') return `${year}-${from}` > today ? year - 1 : year
  return `${year}-${to}` < today ? year + 1 : year
}

// ---- Holidays ----

const FEASTS: Record<string, [from: string, to: string]> = {
  元旦: ['01-01', '01-01'],
  情人节: ['02-14', '02-14'],
  五一: ['05-01', '05-05'],
  国庆: ['10-01', '10-07'],
  平安夜: ['12-24', '12-24'],
  圣诞: ['12-25', '12-25'],
  跨年: ['12-31', '12-31'],
}

/** Holidays of the lunar calendar, with their month and day there, and how many days they last */
const MOON_FEASTS: Record<string, [month: number, day: number, lasts: number]> = {
  春节: [1, 1, 7],
  过年: [1, 1, 7],
  端午: [5, 5, 1],
  中秋: [8, 15, 1],
}
/** Years in which `Intl` is a day off, because the new moon is a few minutes before or after midnight */
const NEW_YEARS: Record<number, DateKey> = { 2027: '2027-02-06', 2030: '2030-02-03' }
const moon = new Intl.DateTimeFormat('en-u-ca-chinese', { month: 'numeric', day: 'numeric', timeZone: 'UTC' })

function moonDay(year: number, month: number, date: number): DateKey {
  if (month === 1 && date === 1 && NEW_YEARS[year]) return NEW_YEARS[year]
  // Lunar month 8, for example, always begins after 20 August, so the search starts on that day.
  let key = dateOf(year, month, 20)
  while (moon.format(new Date(`${key}T12:00:00Z`)) !== `${month}/${date}`) key = shiftDateKey(key, 1)
  return key
}

function moonFeast(groups: Groups, today: DateKey, toward: PastOrFuture): Omit<Period, 'name'> {
  const [month, date, lasts] = MOON_FEASTS[groups.moon!]!
  const ofYear = (year: number) => {
    const from = moonDay(year, month, date)
    return lasts === 1 ? day(from) : days(from, shiftDateKey(from, lasts - 1))
  }
  const year = yearIn(groups, today) ?? Number(today.slice(0, 4))
  const own = ofYear(year)
  if (yearIn(groups, today) !== null) return own
  if (toward === 'past') return own.from > today ? ofYear(year - 1) : own
  return own.to < today ? ofYear(year + 1) : own
}

// ---- Parts of a year ----

const PARTS: Record<string, [first: number, months: number]> = {
  上半年: [1, 6],
  下半年: [7, 6],
  年初: [1, 2],
  年底: [11, 2],
  一季度: [1, 3],
  二季度: [4, 3],
  三季度: [7, 3],
  四季度: [10, 3],
  春天: [3, 3],
  夏天: [6, 3],
  秋天: [9, 3],
}

// ---- Weeks and days ----

const weeksFrom = (which = '') =>
  which.startsWith('上') ? -which.length : which.startsWith('下') ? which.length : 0
const WEEKDAYS = ['一', '二', '三', '四', '五', '六', '日']
const weekdayNumber = (name: string) => WEEKDAYS.indexOf(name === '天' ? '日' : name)

const NEAR_DAYS: Record<string, number> = {
  大前天: -3,
  前天: -2,
  昨天: -1,
  昨晚: -1,
  今天: 0,
  今早: 0,
  今晚: 0,
  明天: 1,
  明早: 1,
  明晚: 1,
  大后天: 3,
  后天: 2,
}

/** The last or the next such weekday, depending on `toward`; it may be today. */
function nearestWeekday(weekday: number, today: DateKey, toward: PastOrFuture): DateKey {
  const ahead = (weekday - weekdayIndex(today) + 7) % 7
  return shiftDateKey(today, toward === 'past' && ahead ? ahead - 7 : ahead)
}

const weekOf = (today: DateKey, weeks: number): Omit<Period, 'name'> => {
  const from = shiftDateKey(mondayOf(today), 7 * weeks)
  return { from, to: shiftDateKey(from, 6), of: 'week' }
}

const UNIT_DAYS: Record<string, number> = { 天: 1, 周: 7, 月: 30, 年: 365.25 }

/** The more specific a pattern is, the earlier it comes. */
const READERS: readonly Reader[] = [
  [/(?:今年|年初)(?:以来|到现在|至今|到目前)/g, (_, today) => days(`${today.slice(0, 4)}-01-01`, today)],
  [
    new RegExp(String.raw`(?:${YEAR}|(?<count>\d+|[一两二三四五六七八九十])年前)的?今天`, 'g'),
    (groups, today) => {
      const year = yearIn(groups, today) ?? Number(today.slice(0, 4)) - numberIn(groups.count)
      return day(`${year}${today.slice(4)}`)
    },
  ],
  [/(?<date>\d{4}-\d\d-\d\d)/g, ({ date }) => day(date!)],
  [
    new RegExp(
      String.raw`(?:${YEAR}的?)?(?<month>1[0-2]|[1-9])\s*(?:月|[./](?=\d))(?:份的?)?\s*(?<date>[0-3]?\d)\s*[日号]`,
      'g',
    ),
    (groups, today, toward) => {
      const key = dateOf(2000, Number(groups.month), Number(groups.date)).slice(5)
      return day(`${nearestYear(groups, today, toward, key)}-${key}`)
    },
  ],
  [new RegExp(`(?:${YEAR}的?)?(?<moon>${Object.keys(MOON_FEASTS).join('|')})`, 'g'), moonFeast],
  [
    new RegExp(`(?:${YEAR}的?)?(?<feast>${Object.keys(FEASTS).join('|')})节?`, 'g'),
    (groups, today, toward) => {
      const [from, to] = FEASTS[groups.feast!]!
      const year = nearestYear(groups, today, toward, from, to)
      return from === to ? day(`${year}-${from}`) : days(`${year}-${from}`, `${year}-${to}`)
    },
  ],
  [
    new RegExp(String.raw`(?:${YEAR}的?)?(?<![\d个:：/])(?<month>1[0-2]|[1-9])\s*月(?!经)份?`, 'g'),
    (groups, today, toward) => {
      const month = groups.month!.padStart(2, '0')
      return months(`${nearestYear(groups, today, toward, `${month}-01`, `${month}-31`)}-${month}`)
    },
  ],
  [
    new RegExp(`(?:${YEAR}的?)?第?(?<part>${Object.keys(PARTS).join('|')})`, 'g'),
    (groups, today, toward) => {
      const [first, count] = PARTS[groups.part!]!
      const month = String(first).padStart(2, '0')
      return months(`${nearestYear(groups, today, toward, `${month}-01`, '12-31')}-${month}`, count)
    },
  ],
  [
    new RegExp(`(?:${YEAR}的?|(?<among>这))冬(?:天|季(?!马拉松))`, 'g'),
    (groups, today) => {
      const thisYear = Number(today.slice(0, 4))
      const begun = today.slice(5) < '06' ? thisYear - 1 : thisYear
      return months(`${yearIn(groups, today) ?? begun}-12`, 3)
    },
  ],
  [
    new RegExp(YEAR, 'g'),
    (groups, today) => {
      const year = yearIn(groups, today)!
      return { from: dateOf(year, 1, 1), to: dateOf(year, 12, 31), of: 'year' }
    },
  ],
  [/(?:这个?|本)?月底(?:之?前|以前)?/g, (_, today) => days(today, lastOf(today.slice(0, 7)))],
  [
    /(?<which>上+|这|本|下+)一?个?月(?<date>[0-3]?\d)[日号]/g,
    ({ which, date }, today) =>
      day(`${addMonths(today.slice(0, 7), weeksFrom(which))}-${date!.padStart(2, '0')}`),
  ],
  [
    /(?<which>上+|这|本|下+)一?个?月(?![经\d])/g,
    ({ which }, today) => months(addMonths(today.slice(0, 7), weeksFrom(which))),
  ],
  [
    /(?<which>上|这|本)一?个?季度?/g,
    ({ which }, today) => {
      const quarter = Math.floor((Number(today.slice(5, 7)) - 1) / 3) * 3 + 1
      const first = `${today.slice(0, 4)}-${String(quarter).padStart(2, '0')}`
      return months(which === '上' ? addMonths(first, -3) : first, 3)
    },
  ],
  [
    /(?<which>上+|这|本|下+)一?个?周(?<weekday>一(?![共起直样般定些])|[二三四五六日天])/g,
    ({ which, weekday }, today) =>
      day(shiftDateKey(mondayOf(today), 7 * weeksFrom(which) + weekdayNumber(weekday!))),
  ],
  [
    /(?<which>上+|这|本|下+)?一?个?周末/g,
    ({ which }, today, toward) => {
      const weeks = which ? weeksFrom(which) : toward === 'past' && weekdayIndex(today) < 5 ? -1 : 0
      const saturday = shiftDateKey(mondayOf(today), 7 * weeks + 5)
      return days(saturday, shiftDateKey(saturday, 1))
    },
  ],
  [/(?<which>上+|这|本|下+)一?个?周(?![年期])/g, ({ which }, today) => weekOf(today, weeksFrom(which))],
  [
    /(?<count>\d+|[一两二三四五六七八九十])个?(?<unit>[天周月年])(?:以?前|之前)(?!的?[晚夜])/g,
    ({ count, unit }, today) => {
      const number = numberIn(count)
      if (unit === '天') return day(shiftDateKey(today, -number))
      if (unit === '周') return weekOf(today, -number)
      if (unit === '月') return months(addMonths(today.slice(0, 7), -number))
      const year = Number(today.slice(0, 4)) - number
      return { from: dateOf(year, 1, 1), to: dateOf(year, 12, 31), of: 'year' }
    },
  ],
  [
    /(?<count>\d+|[一两二三四五六七八九十])天[以之]?后/g,
    ({ count }, today) => day(shiftDateKey(today, numberIn(count))),
  ],
  [
    /(?<side>最近|过去|近|前|这|接下来|未来|后面|往后)的?(?:这)?(?<count>\d+|[一两二三四五六七八九十几半])个?(?<unit>[天月年]|周(?![一二三四五六日]))/g,
    ({ side, count, unit }, today, toward) => {
      const length = count === '半' ? UNIT_DAYS[unit!]! / 2 : numberIn(count) * UNIT_DAYS[unit!]!
      const isAhead = /接下来|未来|后/.test(side!) || (side === '这' && toward === 'future')
      // If more than four past weeks are named, they begin on a Monday, as in the app's weekly charts.
      if (unit === '周' && !isAhead && length > 28)
        return days(shiftDateKey(mondayOf(today), 7 - length), today)
      return isAhead
        ? days(today, shiftDateKey(today, Math.round(length) - 1))
        : days(shiftDateKey(today, 1 - Math.round(length)), today)
    },
  ],
  [
    /最近(?![\d一二两三四五六七八九十]+[次场])(?!的?一?次|的?一?场|那)|近期|近来|这阵子?|这段时间/g,
    (_, today) => days(shiftDateKey(today, -27), today),
  ],
  [
    new RegExp(`(?<near>${Object.keys(NEAR_DAYS).join('|')})`, 'g'),
    ({ near }, today) => day(shiftDateKey(today, NEAR_DAYS[near!]!)),
  ],
  [
    /周(?<weekday>一(?![共起直样般定些])|[二三四五六日天])/g,
    ({ weekday }, today, toward) => ({
      ...day(nearestWeekday(weekdayNumber(weekday!), today, toward)),
      isAnyWeek: true,
    }),
  ],
  [
    /(?<![\d第月:：])(?<date>[1-9]|[12]\d|3[01])号(?![线码楼])/g,
    ({ date }, today, toward) => {
      const isPast = toward === 'past'
      // The month must have such a day. At most two in a row don't: on 31 January, 30号 is in March.
      const possible = [0, 1, 2].map(
        (months) => `${addMonths(today.slice(0, 7), isPast ? -months : months)}-${date!.padStart(2, '0')}`,
      )
      const exists = (key: DateKey) => day(key).from === key
      return day(possible.find((key) => exists(key) && (isPast ? key <= today : key >= today))!)
    },
  ],
]

/** In the order in which the question names them. 周一到周三 is one period. */
export function periodsIn(question: string, today: DateKey, toward: PastOrFuture = 'past'): Named[] {
  const found: Named[] = []
  let rest = question
  for (const [named, periodOf] of READERS) {
    for (const match of rest.matchAll(named)) {
      const period = periodOf(match.groups ?? {}, today, toward)
      const isFeast = match.groups?.feast ?? match.groups?.moon
      const name =
        period.of === 'day' && !isFeast ? dayText(period.from, today) : match[0].replace('个周', '周')
      found.push({ ...period, name, at: match.index, end: match.index + match[0].length })
    }
    // Blanks out what was matched, so that no later pattern matches it again and all positions stay the same.
    rest = rest.replaceAll(named, (...parts) => '\u3000'.repeat(String(parts[0]).length))
  }
  found.sort((a, b) => a.at - b.at)
  return joined(inNamedWeek(found, question, today), question)
}

/**
 * Weekdays that follow a named week are days of that week: in 下周出差，周二到周四都跑不了, 周二 is next week's, and 下周 isn't a period
 * of its own.
 */
function inNamedWeek(found: readonly Named[], question: string, today: DateKey): Named[] {
  const week = found.find(({ of }) => of === 'week')
  const ofWeek = found.filter(
    ({ of, at }) => week && of === 'day' && at > week.at && question.startsWith('周', at),
  )
  if (!week || !ofWeek.length) return [...found]
  const days = ofWeek.map((one): Named => {
    const date = shiftDateKey(week.from, weekdayIndex(one.from))
    return { ...one, from: date, to: date, name: dayText(date, today) }
  })
  return [...found.filter((one) => one !== week && !ofWeek.includes(one)), ...days].sort(
    (a, b) => a.at - b.at,
  )
}

function joined(found: readonly Named[], question: string): Named[] {
  const all: Named[] = []
  for (const next of found) {
    const last = all.at(-1)
    const isRange =
      last && /^(的?课?)?[到至~—-]$/.test(question.slice(last.end, next.at).trim()) && next.to >= last.from
    if (!isRange) all.push(next)
    else
      all.splice(-1, 1, {
        ...last,
        to: next.to,
        name: `${last.name}到${next.name}`,
        of: 'days',
        end: next.end,
      })
  }
  return all
}

export const lengthOf = ({ from, to }: Pick<Period, 'from' | 'to'>): number => daysBetween(from, to) + 1

/** Removes the periods, so that the rest of the question can be parsed. */
export function withoutPeriods(question: string, today: DateKey): string {
  let text = question
  for (const { at, end } of periodsIn(question, today).reverse()) text = text.slice(0, at) + text.slice(end)
  return text
}
