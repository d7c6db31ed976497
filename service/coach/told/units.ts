/*
 * Answers questions that sort runs into days, weeks, months or years: which one has the most or
 * least, where one ranks, how many pass a limit, and what is usual in one. topTold, overTold and
 * eachTold are the ways in; they take the question as a FigureAsked, fetch runs through runsMeant
 * and return finished sentences. inUnits groups by a key from KEYS, and UNIT_NAMES turns such a
 * key back into words. Special readings are tried before general ones, and a helper returning null
 * passes the question on. First and last elements are read as earliest and latest, so runs have to
 * come oldest first.
 */
import { meanOf, sumOf } from '../../../src/lib/checks.ts'
import { addMonths, mondayOf, shiftDateKey, weekdayIndex, type DateKey } from '../../../src/lib/time.ts'
import { weekdayName } from '../../../src/training/format.ts'
import type { Run } from '../../figures/glance.ts'
import { lengthOf, type Period } from '../../figures/periods.ts'
import { isHilly, repsOf } from '../../figures/which-run.ts'
import { dayText, numberIn, shortNumber, tableOf } from '../../figures/words.ts'
import { ALL_RUNS, type FigureAsked, type Unit } from '../reading/figure-asked.ts'
import { OF_WEEKS } from '../reading/figure-wording.ts'
import {
  kmOf,
  kmText,
  measured,
  measuredAsAsked,
  rankText,
  secondsOf,
  stepsText,
  timeText,
  total,
  whenOf,
} from './amounts.ts'
import { recordedSince, runsMeant, type Teller } from './runs.ts'

/** Weeks, months and years: the most, and the usual */

const KEYS: Record<Unit, (day: DateKey) => string> = {
  // Keys are whole dates or their beginnings, so they sort as text in the order of time:
  // 2024-03-15 gives 2024-03 as its month and 2024 as its year. A week goes by the date of its
  // Monday.
  day: (day) => day,
  week: mondayOf,
  month: (day) => day.slice(0, 7),
  year: (day) => day.slice(0, 4),
}
const UNIT_NAMES: Record<Unit, (key: string, today: DateKey) => string> = {
  day: dayText,
  week: (key, today) => `${dayText(key, today)}那一周`,
  month: (key) => `${key.slice(0, 4)}年${Number(key.slice(5))}月`,
  year: (key) => `${key}年`,
}

/**
 * Groups runs by key and adds up the distance of each group. The Map keeps keys in the order they
 * first appear, so runs given oldest first yield units oldest first. A unit without a run gets no
 * entry; seasonTold and restMostTold fill such gaps themselves.
 */
function inUnits(runs: readonly Run[], keyOf: (day: DateKey) => string) {
  const units = new Map<string, Run[]>()
  for (const run of runs) {
    const key = keyOf(run.day)
    const own = units.get(key)
    if (own) own.push(run)
    else units.set(key, [run])
  }
  return [...units].map(([key, own]) => ({ key, runs: own, km: total(own, kmOf) }))
}

/** 一般几月份跑得最少: each month of the year on average, only whole ones, those without a run too */
function seasonTold({ name, glance: { today } }: Teller, asked: FigureAsked, runs: readonly Run[]): string[] {
  const kmIn = new Map(inUnits(runs, KEYS.month).map(({ key, km }) => [key, km]))
  const months: { month: string; km: number }[] = []
  // The month of the first run may be only partly covered and the current one isn't over, so both
  // stay out. A first run on 2023-03-20 and today 2024-05-10 give 2023-04 to 2024-04.
  for (let key = addMonths(runs[0]!.day.slice(0, 7), 1); key < today.slice(0, 7); key = addMonths(key, 1))
    months.push({ month: key.slice(5), km: kmIn.get(key) ?? 0 })
  // Gathers the same month of different years: March with 120 km in one year and 80 km in the next
  // becomes 100 km over 2 years.
  const means = [...new Set(months.map(({ month }) => month))].map((month) => {
    const own = months.filter((one) => one.month === month)
    return { month: `${Number(month)}月`, km: sumOf(own.map(({ km }) => km)) / own.length, years: own.length }
  })
  // rank counts from 1, so skipping rank - 1 entries puts the asked one first and its follower
  // second. Past the end, top is undefined.
  const [top, next] = means.sort((a, b) => (asked.isLeast ? a.km - b.km : b.km - a.km)).slice(asked.rank - 1)
  // Twelve means exist once each month of the year has been covered whole; with fewer, a month not
  // yet seen might be the real answer.
  if (!top || means.length < 12) return [`${name}记录还不满一年，看不出哪个月份多。`]
  return [
    `${name}${top.month}跑得${rankText(asked.isLeast ? '最少' : '最多', asked.rank)}，${top.years > 1 ? `${top.years}年平均` : ''}${kmText(top.km)}。`,
    ...(next ? [`其次是${next.month}，${kmText(next.km)}。`] : []),
  ]
}

/** 哪个月歇得最多: by the days without a run, of what is over */
function restMostTold(teller: Teller, asked: FigureAsked, runs: readonly Run[], unit: Unit): string[] {
  const { today } = teller.glance
  // A Set, so two runs on one day still make one day that wasn't free.
  const days = new Set(runs.map(({ day }) => day))
  const free = new Map<string, number>()
  // Today is left out because a run may still come. Adding 0 on a day with a run still creates the
  // entry, so a month run through without a break stands at 0 and can win when the least rest is
  // asked.
  for (let day = runs[0]!.day; day < today; day = shiftDateKey(day, 1))
    free.set(KEYS[unit](day), (free.get(KEYS[unit](day)) ?? 0) + (days.has(day) ? 0 : 1))
  const [top, next] = [...free].sort(([, a], [, b]) => (asked.isLeast ? a - b : b - a)).slice(asked.rank - 1)
  const told = ([key, count]: [string, number]) => `${UNIT_NAMES[unit](key, today)}，${count}天没跑`
  return top
    ? [
        `${teller.name}歇得${asked.isLeast ? '最少' : '最多'}的是${told(top)}。`,
        ...(next ? [`其次是${told(next)}。`] : []),
      ]
    : ['记录还短，比不出来。']
}

const COUNTED: Record<Unit, string> = { day: '天', week: '周', month: '个月', year: '年' }

/** 上个月的跑量在历史上排第几, 这周排今年第几: its place among all of its kind, or those of the other time */
function placeTold(teller: Teller, asked: FigureAsked): string[] | null {
  const [period, whole] = asked.periods
  const isOfRecord = /纪录|新高/.test(asked.text)
  if (!period || period.of === 'days' || !(isOfRecord || /第几|排老?几/.test(asked.text))) return null
  const unit = period.of
  // The first period is the one to be placed, the second, where given, the field it is placed in:
  // last month within this year. Without a second the list is emptied, or the first would narrow
  // the field to itself.
  const runs = runsMeant(teller, { ...asked, periods: whole ? [whole] : [] })
  const all = inUnits(runs, KEYS[unit]).sort((a, b) => b.km - a.km)
  // Counted from 0 here and from 1 in the answer, so place 2 is told as 第3. A period in which
  // nothing was run isn't among the units and ends in null.
  const place = all.findIndex(({ key }) => key === KEYS[unit](period.from))
  if (place < 0) return null
  const [top] = all as [(typeof all)[number]]
  const verdict = isOfRecord ? (place ? '没有，' : '破了，') : ''
  return [
    `${verdict}${teller.name}排第${place + 1}，${period.name}${kmText(all[place]!.km)}，比的是${all.length}${COUNTED[unit]}。`,
    ...(place ? [`最多的是${UNIT_NAMES[unit](top.key, teller.glance.today)}，${kmText(top.km)}。`] : []),
  ]
}

/** 上个月跑量是今年最低的吗: that month or week beside the others of the year */
function isTopTold(teller: Teller, { text, periods, isLeast }: FigureAsked): string[] | null {
  const named = periods.find(({ of }) => of === 'month' || of === 'week')
  // Takes yes-or-no wording alone. With 哪 in it the question wants a name, which the ranking in
  // topTold gives.
  if (!named || !/[是算].*最/.test(text) || /哪/.test(text)) return null
  const { today } = teller.glance
  const keyOf = KEYS[named.of as 'month' | 'week']
  // Without a named year the field is the year in which the month or week starts, up to today: for
  // one from 2024-03-01 it begins on 2024-01-01.
  const year = periods.find(({ of }) => of === 'year') ?? {
    from: `${named.from.slice(0, 4)}-01-01`,
    to: today,
  }
  const units = inUnits(runsMeant(teller, ALL_RUNS, year), keyOf)
    // What isn't over yet is no least.
    .filter(({ key }) => key !== keyOf(today) || key === keyOf(named.from))
    .sort((a, b) => (isLeast ? a.km - b.km : b.km - a.km))
  const own = units.find(({ key }) => key === keyOf(named.from))
  const [top] = units
  if (!own || !top) return null
  return [
    own === top
      ? `是，${named.name}${kmText(own.km)}。`
      : `不是，${named.name}${kmText(own.km)}，${isLeast ? '最少' : '最多'}的是${UNIT_NAMES[named.of as 'month' | 'week'](top.key, today)}，${kmText(top.km)}。`,
  ]
}

/**
 * Tries the yes-or-no question, then the place, the season and the rest days, and last ranks by
 * distance, races, pace or climb. The order matters: the final ranking takes nearly any wording
 * and would swallow the special ones.
 */
export function topTold(teller: Teller, asked: FigureAsked): string[] {
  const ofNamed = isTopTold(teller, asked)
  if (ofNamed) return ofNamed
  const ofPlace = placeTold(teller, asked)
  if (ofPlace) return ofPlace
  const { today } = teller.glance
  const { isLeast, periods, text, rank } = asked
  const runs = periods[1]
    ? periods.flatMap((period) => runsMeant(teller, asked, period))
    : runsMeant(teller, asked)
  if (asked.isOfSeason && !periods.length) return seasonTold(teller, asked, runs)
  const isByWeekday =
    /周几|(一般|平时|通常|习惯)都?哪几天|哪天.*(一周|每周)|(一周|每周)(里|中)?.{0,3}哪天/.test(text)
  const unit = periods[1]?.of === 'year' ? 'year' : (asked.unit ?? 'month')
  if (/歇|休息|停/.test(text) && unit !== 'day') return restMostTold(teller, asked, runs, unit)
  // The number of the weekday as key puts the Mondays of different weeks into one group.
  const keyOf = isByWeekday ? (day: DateKey) => String(weekdayIndex(day)) : KEYS[unit]
  const all = inUnits(runs, keyOf)
  // What isn't over yet, or was begun in its middle, is no least.
  const isWhole = periods[0]?.from.endsWith('-01') === true
  // A period from 2024-01-01 keeps its first unit; one from 2024-01-15, or none, loses it. The
  // unit holding today goes either way.
  const whole = all.slice(isWhole ? 0 : 1).filter(({ key }) => key !== keyOf(today))
  // 哪年比赛最多 counts them.
  const isOfRaces = asked.kind === 'race'
  // 哪个月跑得最快
  const isOfPace = !isOfRaces && /最[快慢]/.test(text)
  // 哪个月爬得最多
  const isOfClimb = !isOfRaces && asked.measure === 'climb'
  const climbOf = ({ entry }: Run) => entry.elevationMeters ?? 0
  // Pace is taken as kilometres per second, so that bigger is faster and one sort serves for
  // everything: 5 km in 1500 s is 0.0033, in 1800 s 0.0028. The least is then the slowest.
  const valueOf = ({ km, runs: own }: (typeof all)[number]) =>
    isOfRaces ? own.length : isOfPace ? km / total(own, secondsOf) : isOfClimb ? total(own, climbOf) : km
  // Where dropping the unfinished units leaves none, all are ranked after all. Weekdays recur, so
  // they are exempt.
  const units = (isLeast && !isByWeekday && whole.length ? whole : all).sort((a, b) =>
    isLeast ? valueOf(a) - valueOf(b) : valueOf(b) - valueOf(a),
  )
  // 一般周几跑
  if (isByWeekday && !/最|多|少/.test(text)) {
    // The bar is half the weeks that had a run: of 10 weeks, a weekday needs 6 different dates.
    // Two runs on one Tuesday count once.
    const weeks = new Set(runs.map(({ day }) => mondayOf(day))).size
    const usual = [...units]
      .sort((a, b) => a.key.localeCompare(b.key))
      .filter((one) => new Set(one.runs.map(({ day }) => day)).size > weeks / 2)
    return usual.length
      ? [`${teller.name}一般${usual.map((one) => weekdayName(one.runs[0]!.day)).join('、')}跑。`]
      : [`${teller.name}不固定，哪天都有。`]
  }
  const [top, next] = units.slice(rank - 1)
  const nameIn = ({ key, runs: own }: (typeof units)[number]) =>
    isByWeekday ? weekdayName(own[0]!.day) : UNIT_NAMES[unit](key, today)
  if (!top) return [`${teller.name}${whenOf(asked)}没有这么多可以排。`]
  const most = rankText(isLeast ? '最少' : '最多', rank)
  if (isOfRaces) return [`${teller.name}${nameIn(top)}比赛${most}，${top.runs.length}场。`]
  if (isOfClimb)
    return [
      `${teller.name}${nameIn(top)}爬得${most}，${measured.climb(top.runs, 'RUN')}。`,
      ...(next ? [`其次是${nameIn(next)}，${measured.climb(next.runs, 'RUN')}。`] : []),
    ]
  if (isOfPace)
    return [
      `${teller.name}${nameIn(top)}跑得${rankText(isLeast ? '最慢' : '最快', rank)}，${measured.pace(top.runs, 'RUN')}。`,
      ...(next ? [`其次是${nameIn(next)}，${measured.pace(next.runs, 'RUN')}。`] : []),
    ]
  return [
    `${teller.name}${nameIn(top)}跑得${most}，${kmText(top.km)}，${top.runs.length}次。`,
    ...(next ? [`${rank > 1 ? '再往后' : '其次'}是${nameIn(next)}，${kmText(next.km)}。`] : []),
  ]
}

/** 一周跑五次的有几周 */
function weeksOftenTold(teller: Teller, asked: FigureAsked, times: number): string[] {
  const weeks = inUnits(runsMeant(teller, { ...asked, km: null }), mondayOf).filter(
    ({ runs }) => runs.length >= times,
  )
  return [
    `${teller.name}${whenOf(asked)}跑满${times}次的有${weeks.length}周。`,
    ...(weeks.length
      ? [`最近的是${dayText(weeks.at(-1)!.key, teller.glance.today)}那一周，${weeks.at(-1)!.runs.length}次。`]
      : []),
  ]
}

/**
 * Fits 一周跑五次的有几周 and captures 五. overTold tests it before it looks for a limit in kilometres,
 * since the number here counts runs.
 */
export const WEEKS_OFTEN = /一?周[跑练]了?满?(\d+|[两三四五六七八])次.{0,4}[几多]少?个?周/

/** 有几个月超过 200 公里 */
export function overTold(teller: Teller, given: FigureAsked): string[] {
  const [, often] = WEEKS_OFTEN.exec(given.text) ?? []
  if (often) return weeksOftenTold(teller, given, numberIn(often))
  const [, , , told = /\d{2,3}/.exec(given.text)?.[0] ?? ''] = OF_WEEKS.exec(given.text) ?? []
  // A distance already read from the question wins. A word ending in 百 is its first character
  // times a hundred, so 两百 gives 200; otherwise the digits are taken as they are.
  const least = given.km ?? (told.endsWith('百') ? 100 * numberIn(told[0]) : Number(told))
  const asked = { ...given, km: least }
  const unit: Unit = /周/.test(asked.text) ? 'week' : 'month'
  // The limit is meant for a whole week or month, so km is cleared before fetching and single runs
  // aren't measured against it.
  const all = inUnits(runsMeant(teller, { ...asked, km: null }), KEYS[unit])
  // 有几周没到 30
  const isUnder = /没[到过]|不到|低于|少于/.test(asked.text)
  // The comparison binds tighter than !==. With a limit of 200, 210 km is kept for 超过 and 150 km
  // for 不到; exactly 200 counts as reached.
  const over = all.filter(({ km }) => km >= least !== isUnder)
  const { today } = teller.glance
  const names = over.slice(-12).map(({ key, km }) => `${UNIT_NAMES[unit](key, today)}${Math.round(km)}`)
  // 哪几个月 after how many
  if (asked.text.startsWith('哪') && over.length) return [`${names.join('，')}。`]
  // The 0 keeps this finite where there are no units, as Math.max of nothing is -Infinity.
  const most = Math.max(0, ...all.map(({ km }) => km))
  if (!over.length && !isUnder && /差/.test(asked.text))
    return [`差${kmText(least - most)}，最多的一${unit === 'week' ? '周' : '个月'}${kmText(most)}。`]
  return [
    over.length
      ? `${/有没有|吗/.test(asked.text) ? '有，' : ''}${teller.name}${whenOf(asked)}有${over.length}${unit === 'week' ? '周' : '个月'}${isUnder ? '不到' : '超过'}${kmText(least)}。`
      : `没有，${whenOf(asked)}最多的一${unit === 'week' ? '周' : '个月'}${kmText(most)}。`,
    ...(over.length ? [`${names.join('，')}。`] : []),
  ]
}

// ---- On average ----

const MOST_ROWS = 12
const LATE_DAYS = 28

/** 我周日的长距离一般多远, 平均一次多久 */
function eachRunTold(teller: Teller, asked: FigureAsked, all: readonly Run[]): string[] {
  const { today } = teller.glance
  // Of a day the longest, not the way to the start
  const runs = !asked.weekdays
    ? all
    : all.filter((run) => all.every((one) => one.day !== run.day || kmOf(one) <= kmOf(run)))
  const { sport, periods } = asked
  // How far 10 km usually are nobody asks.
  const isOfTime = (asked.kind === 'race' && /成绩|用时/.test(asked.text)) || (asked.km && !asked.isAtLeast)
  const measure = isOfTime && asked.measure === 'km' ? 'time' : asked.measure
  const ofLate = runs.filter(({ day }) => day > shiftDateKey(today, -3 * LATE_DAYS))
  // Of races there are few.
  const late = periods.length ? runs : ofLate.length < 3 ? [] : ofLate
  // The last so many runs go first, then a named period or the last 84 days, then everything.
  // Fewer than three runs in those 84 days are too few for a mean, so they fall back on all.
  const chosen = asked.last ? runs.slice(-asked.last) : late.length ? late : runs
  // A day in the hills is no usual pace.
  const level =
    measure === 'pace' && !asked.kind?.match(/trail|hills|race/) ? chosen.filter((run) => !isHilly(run)) : []
  const own = level.length ? level : chosen
  const when = asked.last ? `这${own.length}次` : (periods[0]?.name ?? (late.length ? '最近三个月' : ''))
  // The jogs between the repetitions have no say in how high the heart goes.
  const bouts = asked.kind === 'reps' && measure === 'heart' ? own.flatMap(repsOf) : []
  // Averaged over single repetitions, so a session with ten weighs more than one with five. If no
  // mean comes out, the one over whole runs below answers.
  const hearts = meanOf(bouts.map(({ avgHeartRate }) => avgHeartRate ?? null))
  if (hearts)
    return [
      `${teller.name}${when}每组平均心率${Math.round(hearts)}。`,
      `一共${own.length}堂，${bouts.length}组，组间的慢跑没有算进去。`,
    ]
  const mean =
    measure === 'time'
      ? `平均一次${timeText(total(own, secondsOf) / own.length)}`
      : measure === 'km'
        ? `平均一次${kmText(total(own, kmOf) / own.length)}`
        : measure === 'energy'
          ? `平均一次${Math.round(total(own, ({ entry }) => entry.calories ?? 0) / own.length)}大卡`
          : measuredAsAsked(own, { ...asked, measure })
  const last = own
    .slice(-4)
    .map(
      (run) =>
        `${dayText(run.day, today)} ${sport === 'STRENGTH' ? timeText(secondsOf(run)) : kmText(kmOf(run))}`,
    )
  return [`${teller.name}${when}${mean}。`, `一共${own.length}次，最近几次：${last.join('，')}。`]
}

/** 今年每个季度各多少 */
function quartersTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const year = asked.periods[0]?.from.slice(0, 4) ?? today.slice(0, 4)
  const told = ['一', '二', '三', '四'].flatMap((name, place) => {
    // For place 1 of 2024 this is 2024-04; the period then runs from 2024-04-01 to the day before
    // 2024-07-01. Quarters that haven't begun are left out.
    const first = addMonths(`${year}-01`, 3 * place)
    const period = { from: `${first}-01`, to: shiftDateKey(`${addMonths(first, 3)}-01`, -1) }
    return period.from > today ? [] : `${name}季度${kmText(total(runsMeant(teller, asked, period), kmOf))}`
  })
  return [`${teller.name}${told.join('，')}。`]
}

/** 最近两周每周跑多少: whole weeks, the one that has just begun only where something was run in it */
function wholeWeeks(teller: Teller, asked: FigureAsked, { from, to }: Pick<Period, 'from' | 'to'>) {
  const count = Math.max(1, Math.round(lengthOf({ from, to }) / 7))
  const monday = mondayOf(to)
  const hasBegun = runsMeant(teller, asked, { from: monday, to }).length > 0
  // For a period of 14 days count is 2. With a run since Monday that week is one of the two and
  // the start lies one week before it; without one the start lies two weeks before, so two full
  // weeks are still covered.
  return { from: shiftDateKey(monday, -7 * (hasBegun ? count - 1 : count)), to }
}

/**
 * Chooses between four answers: quarters, the mean of a single run, a table of units, and the mean
 * per unit. The table needs a word like 每 or 各 and none that asks for an average.
 */
export function eachTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const { text, weekdays, kind, measure } = asked
  if (/季度/.test(text) && /每|各|分别/.test(text)) return quartersTold(teller, asked)
  const [period] = asked.periods
  const runs = runsMeant(teller, asked)
  const isOfRuns =
    weekdays !== null ||
    asked.last !== null ||
    (asked.km !== null && asked.km < 100) ||
    /^.{0,2}[每一][次趟回](?!.*[周月年])/.test(text.split(' ')[0]!) ||
    (!asked.unit && (kind !== null || measure !== 'km' || /[每一单]次|每趟/.test(text)))
  if (isOfRuns) return eachRunTold(teller, asked, runs)
  const isList =
    (measure === 'km' || measure === 'time') &&
    !/平均|一般|平时|通常|均|每[天周月年][跑练]?(几|多少)[次天]/.test(text) &&
    /每|各|列|历年|逐|都|分别/.test(text)
  if (isList && (asked.unit === 'year' || asked.unit === 'month' || asked.unit === 'week')) {
    const { unit } = asked
    const isOfWeeks = unit === 'week' && period?.of === 'days'
    const counted = isOfWeeks ? runsMeant(teller, asked, wholeWeeks(teller, asked, period)) : runs
    const all = inUnits(counted, KEYS[unit])
    // 最近几个月 begins in the middle of one.
    const isCut =
      !isOfWeeks &&
      period?.of === 'days' &&
      all.length > 2 &&
      `${all[0]!.key}-01-01`.slice(0, 10) < period.from
    // The key with -01-01 behind it, cut to ten characters, is the first day of the unit: 2024-03
    // becomes 2024-03-01, and a Monday stays as it is. If that lies before the period, the first
    // unit is only partly covered and would drag the mean down.
    const units = all.slice(isCut ? 1 : 0).slice(-MOST_ROWS)
    const mean = /几场|多少场/.test(text)
      ? `${shortNumber(runs.length / units.length)}场`
      : kmText(sumOf(units.map(({ km }) => km)) / units.length)
    return [
      `${teller.name}平均一${{ year: '年', month: '个月', week: '周' }[unit]}${mean}，${period ? period.name : '最近'}的都在这儿。`,
      tableOf(
        [{ year: '年', month: '月', week: '周' }[unit], '公里', '次'],
        units.map(({ key, km, runs: own }) => [UNIT_NAMES[unit](key, today), Math.round(km), own.length]),
      ),
    ]
  }
  const unit = asked.unit ?? 'week'
  // A month's mean needs some months.
  const span = { day: LATE_DAYS, week: LATE_DAYS, month: 182, year: 5 * 365 }[unit]
  const [first] = runs
  const isEver = /以来|从.*到现在|历史|一直|合|摊/.test(text)
  // 1 - span counts today in: a window of 28 days starts 27 days ago.
  const start = period?.from ?? (isEver ? first!.day : shiftDateKey(today, 1 - span))
  const from = recordedSince(start, teller)
  const to = period && period.to < today ? period.to : today
  const own = runs.filter(({ day }) => day >= from && day <= to)
  // The divisor may be a fraction: 45 days are 1.48 months. Within 0.1 of a whole number it is
  // rounded, so 182 days, 5.98 months, count as 6. Below one it is raised to 1, so ten days aren't
  // blown up to a month.
  const exact = lengthOf({ from, to }) / { day: 1, week: 7, month: 30.44, year: 365.25 }[unit]
  // Some days short of ten years are ten years.
  const units = Math.max(1, Math.abs(exact - Math.round(exact)) < 0.1 ? Math.round(exact) : exact)
  const when =
    period?.name ??
    (isEver ? '有记录以来' : undefined) ??
    { day: '最近四周', week: '最近四周', month: '最近半年', year: '这几年' }[unit]
  // For steps, cadence is per minute and time in seconds, hence the 60: 170 over 1800 s makes
  // 5100.
  const amount =
    measure === 'time' || asked.sport === 'STRENGTH'
      ? timeText(total(own, secondsOf) / units)
      : measure === 'energy'
        ? `${Math.round(total(own, ({ entry }) => entry.calories ?? 0) / units)}大卡`
        : measure === 'steps'
          ? `大约${stepsText(total(own, (run) => ((run.entry.cadence ?? 0) * secondsOf(run)) / 60) / units)}`
          : measure === 'climb'
            ? `爬升${Math.round(total(own, ({ entry }) => entry.elevationMeters ?? 0) / units)}米`
            : kmText(total(own, kmOf) / units)
  const often = own.length / units
  const times = `${often < 20 ? shortNumber(often) : Math.round(often)}${asked.kind === 'race' ? '场' : '次'}`
  const isOfTimes = /几[次天回场个]|多少[次天回场个]/.test(text)
  return [
    `${teller.name}${when}平均一${{ day: '天', week: '周', month: '个月', year: '年' }[unit]}${
      unit === 'day' ? amount : isOfTimes ? `${times}，${amount}` : `${amount}，${times}`
    }。`,
  ]
}
