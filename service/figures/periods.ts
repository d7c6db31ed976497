import {
  addMonths,
  daysBetween,
  mondayOf,
  shiftDateKey,
  weekdayIndex,
  type DateKey,
} from '../../src/lib/time.ts'
import { dayText, numberIn } from './words.ts'

/** When a question is about: a day, a week, a month, a year, or what lies between two of them */

export interface Period {
  from: DateKey
  to: DateKey
  /** As one says it: 昨天, 上上周, 9 月, 去年 */
  name: string
  of: 'day' | 'week' | 'month' | 'year' | 'days'
}

/** Where a question leaves it open, it is about what was, or about what is planned. */
export type Toward = 'past' | 'future'

interface Named extends Period {
  at: number
  end: number
}

type Groups = Record<string, string | undefined>
type Reader = [
  named: RegExp,
  period: (groups: Groups, today: DateKey, toward: Toward) => Omit<Period, 'name'> & { name?: string },
]

const day = (from: DateKey): Omit<Period, 'name'> => ({ from, to: from, of: 'day' })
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
const YEAR = String.raw`(?:(?<!\d)(?<year>20\d\d(?=年)|20[12]\d(?!\d|公里|米|次|步))年?|(?<short>[12]\d)年(?!前|[以下]?来|里|内|间|多|了)|(?<near>大前|[今去前明])年)`

/** Null where the question names none */
function yearIn({ year, short, near }: Groups, today: DateKey): number | null {
  if (year) return Number(year)
  if (short) return 2000 + Number(short)
  return near ? Number(today.slice(0, 4)) - YEARS_AGO[near]! : null
}

/** Of a day or month that comes every year the one that lies nearest, on the side that the question looks to */
function nearestYear(groups: Groups, today: DateKey, toward: Toward, from: string, to = from): number {
  const named = yearIn(groups, today)
  if (named !== null) return named
  const year = Number(today.slice(0, 4))
  if (toward === 'past') return `${year}-${from}` > today ? year - 1 : year
  return `${year}-${to}` < today ? year + 1 : year
}

// ---- Feasts ----

const FEASTS: Record<string, [from: string, to: string]> = {
  元旦: ['01-01', '01-01'],
  情人节: ['02-14', '02-14'],
  妇女节: ['03-08', '03-08'],
  三八节: ['03-08', '03-08'],
  儿童节: ['06-01', '06-01'],
  六一: ['06-01', '06-01'],
  五一: ['05-01', '05-05'],
  国庆: ['10-01', '10-07'],
  平安夜: ['12-24', '12-24'],
  圣诞: ['12-25', '12-25'],
  双十一: ['11-11', '11-11'],
  双11: ['11-11', '11-11'],
  双十二: ['12-12', '12-12'],
  双12: ['12-12', '12-12'],
  跨年: ['12-31', '12-31'],
  六一儿童节: ['06-01', '06-01'],
  劳动节: ['05-01', '05-05'],
}

/** Those that follow the sun, a day later in the second half of each four years */
const SUN_FEASTS: Record<string, [month: number, day: number]> = {
  清明: [4, 4],
  冬至: [12, 21],
}

/** Those that follow the moon, by its month and day, and how long they last */
const MOON_FEASTS: Record<string, [month: number, day: number, lasts: number]> = {
  春节: [1, 1, 7],
  过年: [1, 1, 7],
  元宵: [1, 15, 1],
  腊八: [12, 8, 1],
  小年: [12, 23, 1],
  端午: [5, 5, 1],
  中秋: [8, 15, 1],
  七夕: [7, 7, 1],
  重阳: [9, 9, 1],
}
const moon = new Intl.DateTimeFormat('en-u-ca-chinese', { month: 'numeric', day: 'numeric', timeZone: 'UTC' })
/** New moons within minutes of Beijing's midnight, which `Intl` has on the wrong side of it; up to 2060 there is no other feast. */
const NEW_YEARS: Record<number, DateKey> = { 2027: '2027-02-06', 2030: '2030-02-03' }

function moonDay(year: number, month: number, date: number): DateKey {
  const newYear = month === 1 && NEW_YEARS[year]
  if (newYear) return shiftDateKey(newYear, date - 1)
  // None begins before 21 January, nor later than a month after its number says.
  let key = dateOf(year, month, 20)
  while (moon.format(new Date(`${key}T12:00:00Z`)) !== `${month}/${date}`) key = shiftDateKey(key, 1)
  return key
}

/** 除夕, 大年初三 */
function newYearDay({ first, number = first }: Groups, today: DateKey, toward: Toward): Omit<Period, 'name'> {
  const ofYear = (year: number) => shiftDateKey(moonDay(year, 1, 1), number ? numberIn(number) - 1 : -1)
  const year = Number(today.slice(0, 4))
  const own = ofYear(year)
  if (toward === 'past') return day(own > today ? ofYear(year - 1) : own)
  return day(own < today ? ofYear(year + 1) : own)
}

function moonFeast(groups: Groups, today: DateKey, toward: Toward): Omit<Period, 'name'> {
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
  前半年: [1, 6],
  后半年: [7, 6],
  下半年: [7, 6],
  年初: [1, 2],
  年底: [11, 2],
  一季度: [1, 3],
  二季度: [4, 3],
  三季度: [7, 3],
  四季度: [10, 3],
  春天: [3, 3],
  开春: [3, 1],
  入夏: [6, 1],
  入秋: [9, 1],
  夏天: [6, 3],
  秋天: [9, 3],
  暑假: [7, 2],
}

/** 12 月第二周: its seven days from the first on */
const weekOfMonth = (month: string, number: number): Omit<Period, 'name'> => {
  const from = shiftDateKey(`${month}-01`, 7 * (number - 1))
  return days(from, shiftDateKey(from, 6))
}

// ---- Weeks and days ----

const weeksFrom = (which = '') =>
  which.startsWith('上') ? -which.length : which.startsWith('下') ? which.length : 0
const WEEKDAYS = ['一', '二', '三', '四', '五', '六', '日']
const weekdayNumber = (name: string) => WEEKDAYS.indexOf(name === '天' ? '日' : name)

const NEAR_DAYS: Record<string, number> = {
  大前天: -3,
  前天: -2,
  前晚: -2,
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

/** The nearest day of that name: of the coming week, or of the one behind */
function nearestWeekday(weekday: number, today: DateKey, toward: Toward): DateKey {
  const ahead = (weekday - weekdayIndex(today) + 7) % 7
  return shiftDateKey(today, toward === 'past' && ahead ? ahead - 7 : ahead)
}

const weekOf = (today: DateKey, weeks: number): Omit<Period, 'name'> => {
  const from = shiftDateKey(mondayOf(today), 7 * weeks)
  return { from, to: shiftDateKey(from, 6), of: 'week' }
}

const UNIT_DAYS: Record<string, number> = { 天: 1, 周: 7, 月: 30, 年: 365 }

/** When what comes each year last began, with the day on which it is taken to begin */
function sinceLast(begins: readonly string[], what: string, today: DateKey) {
  const year = Number(today.slice(0, 4))
  const from = [year - 1, year]
    .flatMap((one) => begins.map((day) => `${one}-${day}`))
    .filter((day) => day <= today)
    .at(-1)!
  return { ...days(from, today), name: `${Number(from.slice(5, 7))}月${Number(from.slice(8))}日${what}` }
}
const TERMS = ['02-20', '09-01']

/** 上学期, as long as schools are open in it */
function lastTerm(today: DateKey) {
  const { from } = sinceLast(TERMS, '', today)
  const year = Number(from.slice(0, 4))
  return from.endsWith('09-01')
    ? { ...days(`${year}-02-20`, `${year}-06-30`), name: '上学期（2月20日到6月30日）' }
    : { ...days(`${year - 1}-09-01`, `${year}-01-15`), name: '上学期（9月1日到1月15日）' }
}
const SEASONS: Record<string, string> = {
  入春: '03-01',
  开春: '03-01',
  入夏: '06-01',
  入秋: '09-01',
  入冬: '12-01',
  立春: '02-04',
  立夏: '05-05',
  立秋: '08-07',
  立冬: '11-07',
}
const SINCE = '(?:[以之]来|[以之]?后|到现在|到今天|至今|到目前(?:为止)?)'

/** The more it says, the earlier it stands. */
const READERS: readonly Reader[] = [
  // 这学期课多 tells of what is to come.
  [
    new RegExp(`开学${SINCE}|[这本]个?学期(?:${SINCE}|(?=.*(?:[跑练骑动]了|多少|[几哪]|最|平均)))`, 'g'),
    (_, today) => sinceLast(TERMS, '开学以来', today),
  ],
  // 开学前一周
  [
    /开学(?=[之以]?前|那)/g,
    (_, today, toward) => {
      const { from } = sinceLast(TERMS, '', today)
      if (toward === 'past') return { ...day(from), name: '开学' }
      const year = Number(from.slice(0, 4))
      return { ...day(from.endsWith('09-01') ? `${year + 1}-02-20` : `${year}-09-01`), name: '开学' }
    },
  ],
  // 过完年到现在: from the day after its week on
  [
    new RegExp(`过完大?年了?${SINCE}`, 'g'),
    (groups, today) => {
      const { to } = moonFeast({ ...groups, moon: '春节' }, today, 'past')
      return { ...days(to < today ? shiftDateKey(to, 1) : today, today), name: '过完年以来' }
    },
  ],
  [/上个?学期/g, (_, today) => lastTerm(today)],
  [
    new RegExp(`(?<season>${Object.keys(SEASONS).join('|')})${SINCE}`, 'g'),
    ({ season }, today) => sinceLast([SEASONS[season!]!], `${season}以来`, today),
  ],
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
  // 孩子上初三 is none.
  [
    /除夕夜?|(?:大年|年)三十(?:晚上)?(?!\d|公里)|(?:(?:大年|新年|正月|春节)|(?<=除夕.{1,3}|初[一二三四五六七].{0,2}))初(?<number>[一二三四五六七])|初(?<first>[一二三四五六七])(?=[到至和、]初[一二三四五六七]|(?:开始|以后|之后)?再)/g,
    newYearDay,
  ],
  [
    /腊月(?<tens>二?十|初|廿)(?<ones>[一二三四五六七八九十]?)/g,
    ({ tens, ones }, today, toward) => {
      const date = { 初: 0, 十: 10 }[tens!] ?? 20
      const ofYear = (year: number) => moonDay(year, 12, date + (ones ? numberIn(ones) : 0))
      const year = Number(today.slice(0, 4))
      // The twelfth month begins in December or later.
      const near = [year - 1, year, year + 1].map(ofYear)
      return day(
        toward === 'past' ? near.filter((one) => one <= today).at(-1)! : near.find((one) => one >= today)!,
      )
    },
  ],
  [new RegExp(`(?:${YEAR}的?)?(?<moon>${Object.keys(MOON_FEASTS).join('|')})`, 'g'), moonFeast],
  [
    new RegExp(
      `(?:${YEAR}的?)?(?<!周[一二三四]?到?周?)(?<feast>${Object.keys(FEASTS).join('|')})(?!般|共|起|直|定)节?`,
      'g',
    ),
    (groups, today, toward) => {
      const [from, to] = FEASTS[groups.feast!]!
      const year = nearestYear(groups, today, toward, from, to)
      return from === to ? day(`${year}-${from}`) : days(`${year}-${from}`, `${year}-${to}`)
    },
  ],
  [
    new RegExp(`(?:${YEAR}的?)?(?<sun>${Object.keys(SUN_FEASTS).join('|')})节?`, 'g'),
    (groups, today, toward) => {
      const [month, date] = SUN_FEASTS[groups.sun!]!
      const ofYear = (year: number) => dateOf(year, month, date + (year % 4 > 1 ? 1 : 0))
      return day(ofYear(nearestYear(groups, today, toward, ofYear(Number(today.slice(0, 4))).slice(5))))
    },
  ],
  [
    new RegExp(
      String.raw`(?:${YEAR}的?)?(?<![\d个:：/])(?<month>1[0-2]|[1-9])\s*月(?:份(?=的?[第头最]))?(?<third>初|上旬|中旬|中(?!旬)|下旬|底|的?(?:最后一|头一|第[一二三四])个?周)`,
      'g',
    ),
    (groups, today, toward) => {
      const month = groups.month!.padStart(2, '0')
      const key = `${nearestYear(groups, today, toward, `${month}-01`, `${month}-31`)}-${month}`
      const last = Number(lastOf(key).slice(8))
      if (groups.third!.endsWith('周'))
        return groups.third!.includes('最后')
          ? days(`${key}-${last - 6}`, lastOf(key))
          : weekOfMonth(key, numberIn(/第(.)/.exec(groups.third!)?.[1] ?? '一'))
      const third = /初|上/.test(groups.third!) ? 0 : groups.third!.startsWith('中') ? 1 : 2
      return days(
        `${key}-${['01', '11', '21'][third]}`,
        third === 2 ? lastOf(key) : `${key}-${['10', '20'][third]}`,
      )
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
      const [month, last] = [first, first + count - 1].map((one) => String(one).padStart(2, '0'))
      return months(`${nearestYear(groups, today, toward, `${month}-01`, `${last}-31`)}-${month}`, count)
    },
  ],
  [
    new RegExp(`(?:${YEAR}的?|(?<among>这))?冬(?:天|季(?!马拉松))`, 'g'),
    (groups, today) => {
      const thisYear = Number(today.slice(0, 4))
      const begun = today.slice(5) < '06' ? thisYear - 1 : thisYear
      return months(`${yearIn(groups, today) ?? begun}-12`, 3)
    },
  ],
  [
    new RegExp(
      String.raw`(?:${YEAR}|(?<count>\d+|[一两二三四五六七八九十])年前)的?(?:这个?时候|这会儿?|现在这时候|这个?月(?!\d))`,
      'g',
    ),
    (groups, today) =>
      months(
        `${yearIn(groups, today) ?? Number(today.slice(0, 4)) - numberIn(groups.count)}${today.slice(4, 7)}`,
      ),
  ],
  [
    // 去年这个星期
    new RegExp(`${YEAR}的?(?:[这本]|同一?)一?个?周(?![一二三四五六日天末])`, 'g'),
    (groups, today) => {
      const from = mondayOf(`${yearIn(groups, today)}${today.slice(4)}`)
      return { from, to: shiftDateKey(from, 6), of: 'week' }
    },
  ],
  [
    /疫情(?:结束|放开|过去|完了?)?(?:[以之]后|[以之]来|后)/g,
    (_, today) => ({ ...days('2023-01-01', today), name: '2023年以来' }),
  ],
  [/(?<!年)疫情(?:那?[三几]年|期间|那(?:会儿?|阵子?|时候?|段时间))/g, () => days('2020-01-01', '2022-12-31')],
  [
    new RegExp(YEAR, 'g'),
    (groups, today) => {
      const year = yearIn(groups, today)!
      return { from: dateOf(year, 1, 1), to: dateOf(year, 12, 31), of: 'year' }
    },
  ],
  [
    /(?<which>上+)一?个?月的?月?(?<third>初|中旬|中(?!旬)|下旬|底|末)/g,
    ({ which, third }, today) => {
      const month = addMonths(today.slice(0, 7), weeksFrom(which))
      if (third === '初') return days(`${month}-01`, `${month}-10`)
      return third!.startsWith('中') ? days(`${month}-11`, `${month}-20`) : days(`${month}-21`, lastOf(month))
    },
  ],
  [
    /(?<which>上+|这|本)一?个?月的?第(?<number>[一二三四])个?周/g,
    ({ which, number }, today) =>
      weekOfMonth(addMonths(today.slice(0, 7), weeksFrom(which)), numberIn(number)),
  ],
  [/(?:这个?|本)?月底(?:之?前|以前)?/g, (_, today) => days(today, lastOf(today.slice(0, 7)))],
  [
    /(?<which>上+|这|本|下+)一?个?月(?<date>[0-3]?\d)[日号]/g,
    ({ which, date }, today) =>
      day(`${addMonths(today.slice(0, 7), weeksFrom(which))}-${date!.padStart(2, '0')}`),
  ],
  [
    // 这个月 20 公里以上 names no day.
    /(?<which>上+|这|本|下+)一?个?月(?!经|\d{1,2}(?!\d|公里|米|分|次|个|场|天|小时))/g,
    ({ which }, today) => months(addMonths(today.slice(0, 7), weeksFrom(which))),
  ],
  [
    /(?<!\d)一月(?=跑[了过]|份|的|总|里|练|跑量|计划|排)/g,
    (groups, today, toward) => months(`${nearestYear(groups, today, toward, '01-01', '01-31')}-01`),
  ],
  [
    /(?<![\d二三四五六七八九])十一(?=我|跑|练|放假|假期|期间|那)/g,
    (groups, today, toward) => {
      const year = nearestYear(groups, today, toward, '10-01', '10-07')
      return days(`${year}-10-01`, `${year}-10-07`)
    },
  ],
  [
    /(?<![每均去今前\d一两三四五])(?:这)?(?:一年|365天)(?:里|内|以来|来|下来)/g,
    (_, today) => days(shiftDateKey(today, -364), today),
  ],
  [/半年(以|之)?前/g, (_, today) => months(addMonths(today.slice(0, 7), -6))],
  [/(?<![\d一两几]个?)(?<!以)前个月/g, (_, today) => months(addMonths(today.slice(0, 7), -2))],
  [
    /(?<which>上|这|本)一?个?季度?/g,
    ({ which }, today) => {
      const quarter = Math.floor((Number(today.slice(5, 7)) - 1) / 3) * 3 + 1
      const first = `${today.slice(0, 4)}-${String(quarter).padStart(2, '0')}`
      return months(which === '上' ? addMonths(first, -3) : first, 3)
    },
  ],
  [
    /(?<which>上+|这|本|下+)一?个?周(?<weekday>一(?![共起直样般定些]|天[都也])|[二三四五六日天])(?![次趟]|回(?![来家去到]))/g,
    ({ which, weekday }, today) =>
      day(shiftDateKey(mondayOf(today), 7 * weeksFrom(which) + weekdayNumber(weekday!))),
  ],
  [
    /(?<which>上+|这|本|下+)?一?个?周末/g,
    ({ which }, today, toward) => {
      // On a Saturday the weekend that somebody looks back on is still the last one.
      // So it is on a Monday, also where they say 这周末跑了没.
      const isBehind = toward === 'past' && weekdayIndex(today) < (which ? 5 : 6)
      const weeks = (which && weeksFrom(which)) || (isBehind ? -1 : 0)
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
    // 两周后要搬家，那周轻一点
    /(?<count>\d+|[一两二三四五六七八九十])个?周[以之]?后(?=.*那一?周)/g,
    ({ count }, today) => weekOf(today, numberIn(count)),
  ],
  [
    /(?<side>最近|过去|近|(?<![赛马之以提])前面?|这|接下来|未来|后面|往后)的?(?:这)?(?<count>\d+|[一两二三四五六七八九十几半])个?(?<unit>天(?!了)|[月年]|周(?![二三四五六日]|一(?![共起直样般定些])))/g,
    ({ side, count, unit }, today, toward) => {
      const isYears = unit === '年' && count !== '半' && numberIn(count) > 1
      if (isYears) return days(dateOf(Number(today.slice(0, 4)) + 1 - numberIn(count), 1, 1), today)
      const length = count === '半' ? UNIT_DAYS[unit!]! / 2 : numberIn(count) * UNIT_DAYS[unit!]!
      const isAhead = /接下来|未来|后/.test(side!) || (side === '这' && toward === 'future')
      return isAhead
        ? days(today, shiftDateKey(today, Math.round(length) - 1))
        : // 前两天 are over.
          side!.startsWith('前')
          ? days(shiftDateKey(today, -Math.round(length)), shiftDateKey(today, -1))
          : days(shiftDateKey(today, 1 - Math.round(length)), today)
    },
  ],
  [
    // 半个月没好好跑了
    /(?<count>半|\d+|[一两二三四])个?(?<unit>月|周)(?=都?没(好好|怎么|认真))/g,
    ({ count, unit }, today) =>
      days(
        shiftDateKey(today, 1 - Math.round((count === '半' ? 0.5 : numberIn(count)) * UNIT_DAYS[unit!]!)),
        today,
      ),
  ],
  [
    /最近(?![\d一二两三四五六七八九十]+[次场]|几[次场个].{0,2}(比赛|[半全]马|马拉松))(?!的?一?次|的?一?场|的?一个(?![月周])|那|跑的?那一?[次趟场])|近期|近来|这阵子?|这段时间/g,
    (_, today) => days(shiftDateKey(today, -27), today),
  ],
  [
    new RegExp(`(?<near>${Object.keys(NEAR_DAYS).join('|')})`, 'g'),
    ({ near }, today) => day(shiftDateKey(today, NEAR_DAYS[near!]!)),
  ],
  [
    // 一周三次 and 每周一堂 name no day, 周一周三 two.
    /(?<!(?<!周)一个?)周(?<weekday>一(?![共起直样般定些]|天[都也])|[二三四五六日天])(?![次堂趟]|回(?![来家去到]))/g,
    ({ weekday }, today, toward) => day(nearestWeekday(weekdayNumber(weekday!), today, toward)),
  ],
  [
    /(?<![\d第月:：])(?<date>[12]?\d|3[01])号(?![线码楼])/g,
    ({ date }, today, toward) => {
      const month = today.slice(0, 7)
      const inMonth = (which: string): DateKey => `${which}-${date!.padStart(2, '0')}`
      const own = inMonth(month)
      if (toward === 'past') return day(own > today ? inMonth(addMonths(month, -1)) : own)
      return day(own < today ? inMonth(addMonths(month, 1)) : own)
    },
  ],
]

/** In the order in which they are named; of 周一到周三 all that lies between */
export function periodsIn(question: string, today: DateKey, toward: Toward = 'past'): Named[] {
  const found: Named[] = []
  // 一月头一个周: as long as before, so that all keep their places
  let rest = question.replaceAll(
    /(?<![\d一二三四五六七八九十个两几半])[一二三四五六七八九](?=月(初|底|中旬|上旬|下旬|的?(最后|第|头)一个?周))/g,
    (month) => String(numberIn(month)),
  )
  for (const [named, periodOf] of READERS) {
    for (const match of rest.matchAll(named)) {
      const period = periodOf(match.groups ?? {}, today, toward)
      const isFeast = match.groups?.feast ?? match.groups?.moon ?? match.groups?.sun
      const name =
        period.name ??
        (period.of === 'day' && !isFeast
          ? dayText(period.from, today)
          : match[0].replace('个周', '周').replace(/^20\d\d$/, '$&年'))
      found.push({ ...period, name, at: match.index, end: match.index + match[0].length })
    }
    // What one has read none reads again, and all the others keep their places.
    rest = rest.replaceAll(named, (...parts) => '\u3000'.repeat(String(parts[0]).length))
  }
  found.sort((a, b) => a.at - b.at)
  // 1 月 10 号那周, 周一到周五: the days are of that week.
  const beside = found
    .map((one) => besideNamed(one, question))
    // 前一周 in 国庆前一周 is no time of its own.
    .filter((one, place, all) => !all.slice(0, place).some(({ end }) => one.at < end))
  const around = beside.map((one) => weekAround(one, question))
  const all = joined(inNamedWeek(around, question, today), question).map((one) =>
    untilNow(one, question, today),
  )
  // On a Saturday nobody calls that day 周六.
  const [only] = all
  const isNext =
    toward === 'future' &&
    all.length === 1 &&
    only?.of === 'day' &&
    only.from === today &&
    question.startsWith('周', only.at) &&
    !/[这本]$/.test(question.slice(0, only.at))
  if (!isNext) return all
  const next = shiftDateKey(today, 7)
  return [{ ...only, from: next, to: next, name: dayText(next, today) }]
}

const BESIDE =
  /^的?(?<strictly>[之以])?(?<side>前|后)面?[那的]?(?<count>\d+|[一两二三四五六七八九十])个?(?<unit>[天周月])(?![前后一二三四五六日末])/

/** 国庆前一周 is the week before it, 今年前三个月 are its first three months. */
function besideNamed(named: Named, question: string): Named {
  const [told = '', ...parts] = BESIDE.exec(question.slice(named.end)) ?? []
  const [strictly, side, count, unit] = parts
  if (!side) return named
  const isWithin = !strictly && (named.of === 'year' || named.of === 'month' || named.of === 'week')
  const isBefore = side === '前'
  const edge = isBefore ? named.from : shiftDateKey(named.to, 1)
  const isOnward = isBefore === isWithin
  const by = isOnward ? numberIn(count) : -numberIn(count)
  const other =
    unit === '月' && edge.endsWith('-01')
      ? `${addMonths(edge.slice(0, 7), by)}-01`
      : shiftDateKey(edge, by * UNIT_DAYS[unit!]!)
  const [from, next] = isOnward ? [edge, other] : [other, edge]
  const name = named.name + told.replace('个周', '周')
  return { from, to: shiftDateKey(next, -1), name, of: 'days', at: named.at, end: named.end + told.length }
}

/** 一月份那个半马 去年跑了多久 asks of that month of that year. */
export function inNamedYear(found: readonly Period[], question: string): Period[] {
  const year = found.find(({ of }) => of === 'year')
  const month = found.find(({ of, name }) => of === 'month' && /^\d+月份?$/.test(name))
  if (found.length !== 2 || !year || !month || /比(?!赛)|[跟和与到]|还是/.test(question)) return [...found]
  const inYear = (day: DateKey) => year.from.slice(0, 4) + day.slice(4)
  return [{ ...month, from: inYear(month.from), to: inYear(month.to), name: `${year.name}${month.name}` }]
}

/** 国庆到现在, 9 月以来 */
function untilNow(named: Named, question: string, today: DateKey): Named {
  const [later] = /^([之以过])后/.exec(question.slice(named.end)) ?? []
  if (later && named.to < today)
    return {
      ...named,
      from: shiftDateKey(named.to, 1),
      to: today,
      name: named.name + later,
      of: 'days',
      end: named.end + later.length,
    }
  const since = question[named.at - 1] === '从' ? '|开始|算?起' : ''
  const [told] =
    new RegExp(`^(以来|到现在|至今|到今天|到目前(为止)?${since})`).exec(question.slice(named.end)) ?? []
  return told && named.from <= today
    ? { ...named, to: today, name: named.name + told, of: 'days', end: named.end + told.length }
    : named
}

/** 11 月 23 号那周 */
function weekAround(named: Named, question: string): Named {
  const [told] = /^的?那一?个?周(?![末一二三四五六日天])/.exec(question.slice(named.end)) ?? []
  if (!told || named.of !== 'day') return named
  const from = mondayOf(named.from)
  const name = `${named.name}那一周`
  return { ...named, from, to: shiftDateKey(from, 6), name, of: 'week', end: named.end + told.length }
}

/** 周二 in 下周出差，周二到周四都跑不了 is one of next week, and the week itself only says of which. */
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

/** 7 号 in 10 月 1 号到 7 号 is of October. */
function inMonthOf(last: Named | undefined, next: Named, question: string): Named {
  const [, date] = /^([12]?\d|3[01])[号日]$/.exec(question.slice(next.at, next.end)) ?? []
  if (!date || last?.of !== 'day' || !/^[到至~—-]$/.test(question.slice(last.end, next.at))) return next
  const month = last.from.slice(0, 7)
  const day = Number(date) < Number(last.from.slice(8)) ? addMonths(month, 1) : month
  const key = `${day}-${date.padStart(2, '0')}`
  return { ...next, from: key, to: key, name: `${date}日` }
}

function joined(found: readonly Named[], question: string): Named[] {
  const all: Named[] = []
  for (const named of found) {
    const last = all.at(-1)
    const next = inMonthOf(last, named, question)
    const isRange =
      last && /^(的?课?)?[到至~—-]$/.test(question.slice(last.end, next.at)) && next.to >= last.from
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

/** Without the days, so that what else it says can be read */
export function withoutPeriods(question: string, today: DateKey): string {
  let text = question
  for (const { at, end } of periodsIn(question, today).reverse()) text = text.slice(0, at) + text.slice(end)
  return text
}
