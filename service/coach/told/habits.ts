/*
 * Answers questions about weekly running habits with short Chinese sentences. habitTold hands the
 * question to the tellings in a fixed order and returns the first answer that isn't null, so a
 * telling gives null both when the wording isn't its own and when the runs yield nothing to say. A
 * telling tests the question text first, then has runsMeant pick the runs and counts over them.
 * Habits of late rest on daysOfWeeks, which covers twelve finished weeks, while questions about a
 * week's distance rest on kmOfWeeks, which spans all the picked runs. Nothing is kept between
 * calls.
 */
import { sumOf } from '../../../src/lib/checks.ts'
import { daysBetween, mondayOf, shiftDateKey, weekdayIndex, type DateKey } from '../../../src/lib/time.ts'
import { weekdayName } from '../../../src/training/format.ts'
import { kilometresOf } from '../../runs/activity.ts'
import { KIND_OF_RUN, kindOf, type RunKind } from '../../figures/like-run.ts'
import { dayText, numberIn, shortNumber } from '../../figures/words.ts'
import type { FigureAsked } from '../reading/figure-asked.ts'
import { kmOf, kmText, nameOf, whenOf } from './amounts.ts'
import { runsMeant, type Teller } from './runs.ts'

/** What somebody does week by week: which days, how often, and what on them */

const LATE_WEEKS = 12

type Telling = (teller: Teller, asked: FigureAsked) => string[] | null

/** The weeks that are over, the last one first, by the days on which was run */
function daysOfWeeks(teller: Teller, asked: FigureAsked): DateKey[][] {
  // The current week is left out because it could still change: place 0 reaches from 7 days before
  // this Monday to 1 day before it.
  const monday = mondayOf(teller.glance.today)
  return Array.from({ length: LATE_WEEKS }, (_, place) => {
    const from = shiftDateKey(monday, -7 * (place + 1))
    // Two runs on one day count as one day. A week without runs stays as an empty list, so there
    // are twelve entries whatever was run, and callers may divide by LATE_WEEKS.
    return [...new Set(runsMeant(teller, asked, { from, to: shiftDateKey(from, 6) }).map(({ day }) => day))]
  })
}

/** 周二一般跑什么 */
const kindTold: Telling = (teller, asked) => {
  // 什么配速 and 什么心率 ask for a figure, not for a kind of run, so the lookahead leaves them to others.
  if (!asked.weekdays || asked.turn !== 'each' || !/什么(?!配速|心率)/.test(asked.text)) return null
  const { today } = teller.glance
  const runs = runsMeant(teller, asked)
  const late = runs.filter(({ day }) => day > shiftDateKey(today, -7 * LATE_WEEKS))
  // Somebody with no such run in the last 84 days still gets an answer, from all the runs picked.
  const own = late.length ? late : runs
  const kinds = new Map<RunKind, number>()
  for (const run of own) kinds.set(kindOf(run), (kinds.get(kindOf(run)) ?? 0) + 1)
  // On a tie the kind met first in the runs wins, since the Map keeps insertion order and the sort
  // is stable. Without runs usual is undefined and the answer is null.
  const [usual] = [...kinds].sort(([, a], [, b]) => b - a)
  const last = own.at(-1)
  return usual && last
    ? [
        `${teller.name}多半是${KIND_OF_RUN[usual[0]]}，最近${own.length}次里有${usual[1]}次。`,
        `最近一次是${dayText(last.day, today)}的${last.entry.name}，${kmText(kmOf(last))}。`,
      ]
    : null
}

/** 我每周二都跑吗 */
const thatDayTold: Telling = (teller, asked) => {
  const { weekdays } = asked
  // Needs exactly one weekday and a yes-or-no wording; 几, 多少 or 什么 would want a number or a kind
  // instead of a verdict.
  if (weekdays?.length !== 1 || !/都|是不是/.test(asked.text) || /[几哪]|多少|什么/.test(asked.text))
    return null
  const weeks = daysOfWeeks(teller, asked).filter((days) => days.length).length
  // Of the 12 weeks, 12 with a run give 对, 7 to 11 give 多半是, and 6 or fewer give 不是.
  const verdict = weeks === LATE_WEEKS ? '对' : weeks > LATE_WEEKS / 2 ? '多半是' : '不是'
  // A weekday is an offset from Monday, so 1 lands on a Tuesday, and weekdayName gets a date to
  // name.
  const monday = mondayOf(teller.glance.today)
  return [
    `${verdict}，最近${LATE_WEEKS}个${weekdayName(shiftDateKey(monday, weekdays[0]!))}里${weeks}个跑了。`,
  ]
}

/** 我平均多少天跑一次长距离 */
const everyTold: Telling = (teller, asked) => {
  if (!/(多少|几)天.{0,3}一[次趟回]|隔(多少|几)天/.test(asked.text)) return null
  const { today } = teller.glance
  const days = runsMeant(teller, asked, { from: shiftDateKey(today, -7 * LATE_WEEKS), to: today }).map(
    ({ day }) => day,
  )
  const [first, last] = [days[0], days.at(-1)]
  // A single running day has no gap, and its set size less one would make the division below one
  // by zero.
  if (!first || !last || first === last) return null
  // Distinct days make the gaps: runs on days 1, 8, 8 and 15 give 14 / (3 - 1) = 7 days, though
  // the answer counts 4 runs.
  const gap = Math.round(daysBetween(first, last) / (new Set(days).size - 1))
  return [
    `${teller.name}平均${gap}天一次，最近${LATE_WEEKS}周${days.length}次。`,
    `最近一次是${dayText(last, today)}。`,
  ]
}

/**
 * The stretch before the number is lazy so that 10次 is caught as 10; a greedy one would swallow
 * the 1 and leave 0.
 */
const EVERY_WEEK = /(?:每一?|一)周.{0,6}?(\d+|[一两二三四五六七])[次天回]/

/** 我是不是每周都跑四次 */
const everyWeekTold: Telling = (teller, asked) => {
  const [, count] = EVERY_WEEK.exec(asked.text) ?? []
  // A count alone isn't enough: the question must also ask for a yes or no, by 是不是, 都 or its last
  // character.
  if (!count || !/是不是|都|[吗没吧]$/.test(asked.text) || /[几哪]|多少/.test(asked.text)) return null
  const weeks = daysOfWeeks(teller, asked).map((days) => days.length)
  // Compares running days, not runs. Asked for 4, weeks of 5, 4 and 3 days give two that reach it.
  const often = weeks.filter((days) => days >= numberIn(count)).length
  const verdict = often === LATE_WEEKS ? '对，每周都有' : often > LATE_WEEKS / 2 ? '多半是' : '不是'
  return [
    `${verdict}，最近${LATE_WEEKS}周里${often}周跑够${numberIn(count)}天。`,
    `平均一周跑${shortNumber(sumOf(weeks) / LATE_WEEKS)}天。`,
  ]
}

/** 一般周几休息 */
const restDayTold: Telling = (teller, asked) => {
  // In the first alternative 这周几 is about one given week, and 周几天 or 周几次 asks for a count, so
  // neither is taken for a usual weekday.
  const isOfWeekday =
    /(?<![这上本])周几(?!天|次|回).{0,4}(休息|歇|不跑|没跑|不练)|(休息|歇着?)(是|在|都|放)+周几/.test(
      asked.text,
    )
  // 哪天休息 names no time.
  if (!isOfWeekday && (asked.periods.length || !/^(那|我|一般)*哪天(休息|歇)/.test(asked.text))) return null
  const ran = daysOfWeeks(teller, asked).flat().map(weekdayIndex)
  // A weekday turns up at most once a week in ran because the days are distinct, so 9 Mondays run
  // leave 3 rested. Equal counts keep the order from Monday on.
  const free = [0, 1, 2, 3, 4, 5, 6]
    .map((weekday) => ({ weekday, weeks: LATE_WEEKS - ran.filter((one) => one === weekday).length }))
    .sort((a, b) => b.weeks - a.weeks)
  // The cast holds because free has seven entries even when nothing was run.
  const [most, next] = free as [(typeof free)[number], (typeof free)[number]]
  const monday = mondayOf(teller.glance.today)
  const nameOfDay = (weekday: number) => weekdayName(shiftDateKey(monday, weekday))
  return [
    `${teller.name}${most.weeks > LATE_WEEKS / 2 ? '多半是' : '不固定，最多的是'}${nameOfDay(most.weekday)}，最近${LATE_WEEKS}周里歇了${most.weeks}次。`,
    `其次是${nameOfDay(next.weekday)}，${next.weeks}次。`,
  ]
}

/** 一周最多跑过几天, 一个月最多几天 */
const mostDaysTold: Telling = (teller, asked) => {
  const [, unit] =
    /(?:一个?(周|月)).{0,3}最多.{0,4}(?:几|多少)[天次回]/.exec(asked.text) ??
    /最多.{0,3}一个?(周|月).{0,4}(?:几|多少)[天次回]/.exec(asked.text) ??
    []
  if (!unit) return null
  // Keyed by the Monday or by the first of the month, depending on the unit; the sets drop second
  // runs on a day.
  const weeks = new Map<DateKey, Set<DateKey>>()
  for (const { day } of runsMeant(teller, asked)) {
    const monday = unit === '周' ? mondayOf(day) : `${day.slice(0, 7)}-01`
    weeks.set(monday, (weeks.get(monday) ?? new Set()).add(day))
  }
  // The leading 0 keeps Math.max from giving -Infinity when there are no runs; last is then
  // undefined and the answer null.
  const most = Math.max(0, ...[...weeks.values()].map(({ size }) => size))
  // Several periods may share the highest count. The last one entered is taken, which is the
  // latest as long as runsMeant gives the runs oldest first.
  const last = [...weeks].filter(([, { size }]) => size === most).at(-1)
  return last
    ? [
        unit === '周'
          ? `${teller.name}最多一周跑过${most}天，最近的是${dayText(last[0], teller.glance.today)}那一周。`
          : `${teller.name}最多一个月跑过${most}天，是${last[0].slice(0, 4)}年${Number(last[0].slice(5, 7))}月。`,
      ]
    : null
}

/**
 * The most days named one by one; with more, the latest six are listed and the opening words say
 * so.
 */
const MOST_DAYS = 6

/** 有没有一天跑过两次 */
const twiceTold: Telling = (teller, asked) => {
  if (!/(一天|同一?天|哪天).{0,4}(两|2)(次|趟|回|练)/.test(asked.text)) return null
  const runs = runsMeant(teller, asked)
  // A day is found when a run has the same day as the one just before it, so the runs must be in
  // order of day. Three runs on a day find it twice, and the Set makes that one.
  const days = [
    ...new Set(runs.filter(({ day }, place) => runs[place - 1]?.day === day).map(({ day }) => day)),
  ]
  // Without such a day, days.at(-1) is undefined and matches no run, which leads to the 没有 answer
  // below.
  const last = runs.filter(({ day }) => day === days.at(-1))
  if (days.length && /哪几天|哪些天|都?是哪天/.test(asked.text))
    return [
      `${days.length > MOST_DAYS ? `最近${MOST_DAYS}回是` : '是'}${days
        .slice(-MOST_DAYS)
        .map((day) => dayText(day, teller.glance.today))
        .join('、')}。`,
    ]
  return last.length
    ? [
        `有，${whenOf(asked)}有${days.length}天跑了两次以上。`,
        `最近一次是${nameOf(last[0]!, teller.glance.today)}，还有${last
          .slice(1)
          .map(({ entry }) => entry.name)
          .join('、')}。比赛前的热身也算在里面。`,
      ]
    : [`没有，${whenOf(asked)}一天都只跑一次。`]
}

// ---- Whole weeks ----

/** The kilometres of each week from the first on that has a run, those without one too */
function kmOfWeeks(teller: Teller, asked: FigureAsked): { monday: DateKey; km: number }[] {
  // A distance in the question is meant for a whole week here, so it is cleared instead of being
  // passed on as the length of a run.
  const runs = runsMeant(teller, { ...asked, km: null, isAtLeast: false })
  const km = new Map<DateKey, number>()
  for (const run of runs)
    km.set(mondayOf(run.day), (km.get(mondayOf(run.day)) ?? 0) + kilometresOf(run.activity))
  const weeks: { monday: DateKey; km: number }[] = []
  // Without runs both ends fall back to this week, giving one week of 0 km. The list is therefore
  // never empty, which weeksOverTold needs for its last week.
  const last = mondayOf(runs.at(-1)?.day ?? teller.glance.today)
  // Date keys compare as text in date order. Stepping week by week puts in the weeks without a run
  // as 0, which the search for empty weeks and the streaks depend on.
  for (let monday = mondayOf(runs[0]?.day ?? last); monday <= last; monday = shiftDateKey(monday, 7))
    weeks.push({ monday, km: km.get(monday) ?? 0 })
  return weeks
}

/** 有没有哪周一次没跑, 每周都有跑吗 */
const emptyWeeksTold: Telling = (teller, asked) => {
  const isOfEmpty = /(哪|有|几)个?周.*(没跑|没动|空着)/.test(asked.text)
  const isOfEvery = /每个?周都有?[跑动]|周周都?[有跑]/.test(asked.text)
  // With a number in it, as in 每周都跑四次吗, the question is about how often, and everyWeekTold gets it
  // further down the list.
  if ((!isOfEmpty && !isOfEvery) || /\d|[两三四五六七][次天回]/.test(asked.text)) return null
  const weeks = kmOfWeeks(teller, asked)
  const empty = weeks.filter(({ km }) => !km)
  const last = empty.at(-1)
  // The same finding needs opposite words: no empty week is 没有 to whoever asks for one, and 对 to
  // whoever asks whether each week had a run.
  if (!last) return [`${isOfEmpty ? '没有' : '对'}，${whenOf(asked)}${weeks.length}周每周都跑了。`]
  return [
    `${isOfEmpty ? '有' : '不是'}，${whenOf(asked)}${empty.length}周一次没跑。`,
    `最近的是${dayText(last.monday, teller.glance.today)}那一周。`,
  ]
}

/** Kilometres that only a week can have */
const wantedIn = ({ text, km }: FigureAsked) => km ?? Number(/(\d{2,3})(?!\d)/.exec(text)?.[1] ?? 0)

/** 连续几年跑量都过 3000 了 */
const yearsOverTold: Telling = (teller, asked) => {
  const [, wanted] = /连[续着].{0,3}年.*?(\d{3,4})/.exec(asked.text) ?? []
  if (!wanted) return null
  const kmIn = (year: number) =>
    sumOf(runsMeant(teller, asked, { from: `${year}-01-01`, to: `${year}-12-31` }).map(kmOf))
  const now = Number(teller.glance.today.slice(0, 4))
  // This year isn't over yet.
  const last = kmIn(now) >= Number(wanted) ? now : now - 1
  // Walks back to the first year that falls short, so first is the year before the streak. Three
  // good years give last - first = 3, counted from first + 1. A year without runs sums to 0 and
  // ends the walk.
  let first = last
  while (kmIn(first) >= Number(wanted)) first--
  return last === first
    ? [`断了，${last}年${kmText(kmIn(last))}，没到${wanted}公里。`]
    : [
        `${teller.name}连着${last - first}年，从${first + 1}年算起。`,
        ...(kmIn(first) ? [`${first}年${kmText(kmIn(first))}。`] : []),
      ]
}

/** 连续几周跑到 40 了, 上次一周跑 70 是什么时候 */
const weeksOverTold: Telling = (teller, asked) => {
  const isStreak = /连[续着].{0,4}周/.test(asked.text)
  const isLast =
    /(上一?[次回]|最近一次|最后一次).{0,3}(一周|周跑量)|(一周|周跑量).*(上一?[次回]|最近一次)/.test(
      asked.text,
    )
  // 从什么时候开始每周跑 50 以上的
  const isFirst = /(什么时候|哪[年月周]|几月).{0,2}(开始|起).*周|第一次.{0,3}(一周|周跑量)/.test(asked.text)
  const wanted = wantedIn(asked)
  if (!wanted || (!isStreak && !isLast && !isFirst)) return null
  const { today } = teller.glance
  const weeks = kmOfWeeks(teller, asked)
  const over = weeks.filter(({ km }) => km >= wanted)
  const last = over.at(-1)
  const when = last && `${dayText(last.monday, today)}那一周，${kmText(last.km)}`
  // No week reached the distance, so the biggest week is told in its place.
  if (!last) return [`还没有，最多的一周${kmText(Math.max(0, ...weeks.map(({ km }) => km)))}。`]
  if (isLast) return [`${teller.name}最近一次是${when}。`]
  const [first] = over
  if (isFirst)
    return [
      `${teller.name}第一次到${kmText(wanted)}是${dayText(first!.monday, today)}那一周，${kmText(first!.km)}。`,
      `到现在一共${over.length}周，最近的是${when}。`,
    ]
  // This week isn't over yet.
  const done = weeks.at(-1)!.km >= wanted ? weeks : weeks.slice(0, -1)
  // Counted from the latest week back, the place of the first short week is the length of the
  // streak: 30, 45, 50, 42 with 40 wanted gives 3. A result of -1 means that no week fell short.
  const broken = [...done].reverse().findIndex(({ km }) => km < wanted)
  const streak = broken < 0 ? done.length : broken
  return streak
    ? [
        `${teller.name}连着${streak}周都到了${kmText(wanted)}。`,
        `再往前断在${dayText(done.at(-streak - 1)?.monday ?? done[0]!.monday, today)}那一周。`,
      ]
    : [`断了，上周没到${kmText(wanted)}。`, `最近到的是${when}。`]
}

/**
 * Order matters, since wordings overlap and the first answer wins.
 */
const TELLINGS = [
  yearsOverTold,
  emptyWeeksTold,
  weeksOverTold,
  kindTold,
  thatDayTold,
  everyTold,
  everyWeekTold,
  restDayTold,
  mostDaysTold,
  twiceTold,
]

/** Null where it asks for no habit */
export function habitTold(teller: Teller, asked: FigureAsked): string[] | null {
  for (const telling of TELLINGS) {
    const told = telling(teller, asked)
    if (told) return told
  }
  return null
}
