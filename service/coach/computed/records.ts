/*
 * Turns a parsed question about training records into Chinese sentences, sometimes with a table as
 * the last item. recordsAnswer selects the matching runs once, deals with the empty cases and then
 * hands the records and runs to the function that ANSWERS holds for the question's turn. Those
 * functions rely on that order: outside WITHOUT_RUNS they get at least one run, and they take the
 * list to be oldest first, so they read its first and last element unchecked. Where a question
 * spans several periods, or names none, some functions select again with a period of their own.
 */
import { sumOf } from '../../../src/lib/checks.ts'
import { addMonths, daysBetween, mondayOf, shiftDateKey, type DateKey } from '../../../src/lib/time.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import type { Measure, RequestedFigure, Unit } from '../../figures/parsed-question.ts'
import type { Glance, Run } from '../../figures/glance.ts'
import { lengthOf, type Period } from '../../figures/periods.ts'
import { dayText, paceText, shortNumber, tableOf } from '../../figures/words.ts'
import { dayOf } from '../../runs/activity.ts'
import { bestTimesAnswer, racesAnswer } from './bests.ts'
import {
  KIND_NAMES,
  ownRecords,
  recentPeriod,
  requestedPeriodsOf,
  requestedRuns,
  SPORT_NAMES,
  sportOf,
  type RequestedRecords,
} from './runs-meant.ts'

/** Calculates answers from the training records of the runner, a teammate or a friend. */

// ---- Amounts in words ----

const kmOf = ({ entry }: Run) => entry.distanceKm ?? 0
/**
 * A missing distance or duration counts as 0, so such a run adds nothing to a total but is still
 * included in the number of runs.
 */
const secondsOf = ({ entry }: Run) => entry.durationSeconds ?? 0
const total = (runs: readonly Run[], valueOf: (run: Run) => number) => sumOf(runs.map(valueOf))

/**
 * From 100 km on decimals are dropped, so 123.4 becomes 123公里; shorter distances go through
 * shortNumber.
 */
export const kmText = (km: number) => `${km >= 100 ? Math.round(km) : shortNumber(km)}公里`

/** 55分钟, 3小时20分 */
function timeText(seconds: number): string {
  // Rounding to whole minutes comes before the split into hours, so 3599 seconds become 60 minutes
  // and read 1小时, not 60分钟 or 59分.
  const minutes = Math.round(seconds / 60)
  if (minutes < 60) return `${minutes}分钟`
  const hours = Math.floor(minutes / 60)
  // From 20 hours on the minutes are cut off rather than rounded: 1250 minutes read 20小时.
  return hours >= 20 || !(minutes % 60) ? `${hours}小时` : `${hours}小时${minutes % 60}分`
}

/** The average heart rate, weighted by how long each run took */
function heartText(runs: readonly Run[]): string {
  // Runs without a heart rate must be left out of both sums; counted as 0 they would pull the
  // average down.
  const known = runs.filter(({ entry }) => entry.heartRate)
  if (!known.length) return '没有心率记录'
  // Weighting by seconds: 30 minutes at 150 and 60 minutes at 135 give (150 × 1800 + 135 × 3600) /
  // 5400 = 140, where a plain mean would give 142.5.
  const beats = total(known, (run) => run.entry.heartRate! * secondsOf(run))
  return `平均心率${Math.round(beats / total(known, secondsOf))}`
}

/**
 * Strength training is added up in time and the other sports in distance. Because the km measure
 * uses this too, a question without a measure gets a duration when it is about strength.
 */
const amountOf = (runs: readonly Run[], { glance }: RequestedRecords) =>
  sportOf(glance.parsed) === 'STRENGTH' ? timeText(total(runs, secondsOf)) : kmText(total(runs, kmOf))

/**
 * Each entry words one measure for a whole set of runs, so the same functions serve a single run,
 * a total and each side of a comparison.
 */
const measured: Record<Measure, (runs: readonly Run[], records: RequestedRecords) => string> = {
  km: amountOf,
  time: (runs) => timeText(total(runs, secondsOf)),
  // Total time over total distance, not the mean of the paces: 5 km in 25 minutes and 10 km in 60
  // minutes give 5100 / 15 = 340 seconds, or 5:40, while the mean of 5:00 and 6:00 would be 5:30.
  pace: (runs) => `平均${paceText(total(runs, secondsOf) / total(runs, kmOf))}`,
  heart: heartText,
  climb: (runs) => `爬升${Math.round(total(runs, ({ entry }) => entry.elevationMeters ?? 0))}米`,
  energy: (runs) => `消耗${Math.round(total(runs, ({ entry }) => entry.calories ?? 0))}大卡`,
}

/** 10.2公里，55分钟，平均5:20/公里，心率148 */
function inFacts({ entry }: Run, { glance }: RequestedRecords): string {
  const facts = [
    entry.distanceKm && kmText(entry.distanceKm),
    entry.durationSeconds && timeText(entry.durationSeconds),
    sportOf(glance.parsed) === 'RUN' && entry.paceSecondsPerKm && `平均${paceText(entry.paceSecondsPerKm)}`,
    entry.heartRate && `心率${Math.round(entry.heartRate)}`,
  ]
  // Facts that are missing, zero or meant for another sport are falsy here and drop out together
  // with their comma.
  return facts.filter(Boolean).join('，')
}

/**
 * The name is empty for the runner who asks, so the sentence then starts with the period. Only the
 * first period that has begun is named, the same one that requestedRuns uses by default.
 */
const whenOf = (records: RequestedRecords) =>
  `${records.name}${requestedPeriodsOf(records)[0]?.name ?? '有记录以来'}`
/**
 * A kind wins over a distance, and a distance over the sport: a question with both a kind and a
 * distance is worded by its kind alone.
 */
const whatOf = ({ glance: { parsed: asked } }: RequestedRecords): string => {
  if (asked.kind) return KIND_NAMES[asked.kind]
  return asked.km
    ? `${kmText(asked.km)}${asked.isAtLeast ? '以上' : ''}的跑步`
    : SPORT_NAMES[sportOf(asked)][1]
}

/**
 * Gets the runs that recordsAnswer has selected. Functions that leave out the second parameter
 * choose their own days or runs from the records.
 */
type Calculate = (records: RequestedRecords, runs: readonly Run[]) => string[]

// ---- How much, how often ----

/** What may follow a total or a count: the weekly average and the longest run */
function beside(runs: readonly Run[], records: RequestedRecords): string[] {
  const { parsed, today } = records.glance
  // With a single run the longest one would only repeat the total, and strength training has no
  // distance to compare.
  if (sportOf(parsed) === 'STRENGTH' || runs.length < 2) return []
  const [period] = requestedPeriodsOf(records)
  // Weeks are counted from the later of the period's start and the first run, and up to today at
  // most, so days before the first record or still to come don't thin out the average.
  const from = period && period.from > runs[0]!.day ? period.from : runs[0]!.day
  const weeks = lengthOf({ from, to: period && period.to < today ? period.to : today }) / 7
  // Spans of three weeks or less get no weekly average, nor do questions about one kind of run.
  // For 80 km in 4 weeks it says 20 km a week.
  const weekly = weeks > 3 && !parsed.kind ? `平均一周${kmText(total(runs, kmOf) / weeks)}，` : ''
  return [`${weekly}最长的一次${kmText(Math.max(...runs.map(kmOf)))}。`]
}

const sumAnswer: Calculate = (records, runs) => {
  const { parsed, today } = records.glance
  const [did] = SPORT_NAMES[sportOf(parsed)]
  const times = requestedPeriodsOf(records)
  // With several periods the given runs, which cover only the first, aren't used; each period
  // selects its own and gets just its amount.
  if (times.length > 1) {
    const each = times.map((one) => `${one.name}${amountOf(requestedRuns(records, one), records)}`)
    return [`${records.name}${each.join('，')}。`]
  }
  const measure = parsed.measure ?? 'km'
  const [only, another] = runs
  if (only && !another) {
    // inFacts already tells distance, time, pace and heart rate, so only climb and energy have to
    // be added for a single run.
    const more = measure === 'climb' || measure === 'energy' ? `，${measured[measure](runs, records)}` : ''
    return [
      `${records.name}${dayText(only.day, today)}的「${only.entry.name}」${did}了${inFacts(only, records)}${more}。`,
    ]
  }
  const figure = measured[measure](runs, records)
  const isAmount = measure === 'km' || measure === 'time'
  // Distance and time need the verb in front, while the other figures are phrases of their own.
  // The amount follows unless the figure is that amount already.
  const facts = [isAmount ? `${did}了${figure}` : figure, measure === 'km' ? null : amountOf(runs, records)]
  return [
    `${whenOf(records)}${[...facts, `${runs.length}次`].filter(Boolean).join('，')}。`,
    ...beside(runs, records),
  ]
}

const MAX_LISTED = 6

/**
 * Races are listed with their finishing time, other runs with their distance. The list appears
 * only if the question narrows by kind or distance and at most MAX_LISTED runs match; otherwise
 * the lines from beside follow the count.
 */
const countAnswer: Calculate = (records, runs) => {
  const { parsed, today } = records.glance
  const isRace = parsed.kind === 'race'
  const amount = ({ entry }: Run) =>
    isRace ? formatClockDuration(entry.durationSeconds) : kmText(entry.distanceKm ?? 0)
  const what = parsed.kind || parsed.km ? whatOf(records) : SPORT_NAMES[sportOf(parsed)][1]
  const list = runs.map((run) => `${dayText(run.day, today)} ${amount(run)}`).join('，')
  return [
    `${whenOf(records)}${what}${runs.length}${isRace ? '场' : '次'}。`,
    ...((parsed.kind ?? parsed.km) && runs.length <= MAX_LISTED ? [`${list}。`] : beside(runs, records)),
  ]
}

/**
 * Can say yes without a check, because recordsAnswer has already answered with nothingAnswer if no
 * run matched.
 */
const didAnswer: Calculate = (records, runs) => {
  const [did] = SPORT_NAMES[sportOf(records.glance.parsed)]
  return [`${did}了，${whenOf(records)}${runs.length}次，${amountOf(runs, records)}。`]
}

// ---- Rest days and streaks ----

const restAnswer: Calculate = (records) => {
  // Uses the activities of every sport instead of the selected runs, so a day with only strength
  // training isn't a rest day.
  const { today } = records.glance
  const [period = recentPeriod(records.glance, 28, '最近四周')] = requestedPeriodsOf(records)
  const to = period.to < today ? period.to : today
  // A set of days, so two activities on one day count once.
  const days = new Set(records.activities.map(dayOf).filter((day) => day >= period.from && day <= to))
  // Both ends belong to the period, hence the 1: Monday to Thursday is 3 + 1 days, and with
  // training on two of them 2 are free. Today counts as free until something is recorded.
  const free = daysBetween(period.from, to) + 1 - days.size
  return [`${records.name}${period.name}${free}天没有训练，练了${days.size}天。`]
}

const streakAnswer: Calculate = (records, runs) => {
  const { today } = records.glance
  const days = new Set(runs.map(({ day }) => day))
  // A day that isn't over doesn't break the streak: without a run today, counting starts at
  // yesterday.
  const last = days.has(today) ? today : shiftDateKey(today, -1)
  let length = 0
  // Walks back until a day is missing. Runs yesterday, the day before and four days ago give 2.
  // The days come from the selected runs, so a period in the question also limits how far back
  // this can reach.
  while (days.has(shiftDateKey(last, -length))) length++
  if (!length) return ['现在没有连着跑，昨天和今天都没有记录。']
  const tooLong = length > 6 ? ['[做：这两天歇一天]，腿是歇着的时候变强的。'] : []
  return [`到${dayText(last, today)}连着跑了${length}天。`, ...tooLong]
}

// ---- Week by week, month by month ----

const KEYS: Record<Unit, (day: DateKey) => string> = {
  // Keys are prefixes of the date or a whole date, so they include the year and May of two
  // different years stays apart. UNIT_NAMES must read the same shapes back: a week's key is the
  // date of its Monday.
  day: (day) => day,
  week: mondayOf,
  month: (day) => day.slice(0, 7),
  year: (day) => day.slice(0, 4),
}
const UNIT_NAMES: Record<Unit, (key: string, today: DateKey) => string> = {
  day: dayText,
  week: (key, today) => `${dayText(key, today)}那一周`,
  // Number removes the leading zero: 2024-05 becomes 2024年5月.
  month: (key) => `${key.slice(0, 4)}年${Number(key.slice(5))}月`,
  year: (key) => `${key}年`,
}

/**
 * A Map keeps the order of insertion, so the units come out oldest first like the runs; eachAnswer
 * needs this to cut off the latest rows. Units without a run don't appear at all.
 */
function inUnits(runs: readonly Run[], unit: Unit) {
  const units = new Map<string, Run[]>()
  for (const run of runs) {
    const key = KEYS[unit](run.day)
    units.set(key, [...(units.get(key) ?? []), run])
  }
  return Array.from(units, ([key, own]) => ({ key, runs: own, km: total(own, kmOf) }))
}

const topAnswer: Calculate = (records, runs) => {
  const { parsed, today } = records.glance
  const unit = parsed.unit ?? 'month'
  // Ranks by distance whatever measure was asked. Since units without runs are absent, the least
  // is the smallest among those with a run: of 120, 80 and 150 km it names 80, then 120.
  const [top, next] = inUnits(runs, unit).sort((a, b) => (parsed.isLeast ? a.km - b.km : b.km - a.km))
  const nameOf = (key: string) => UNIT_NAMES[unit](key, today)
  return [
    `${records.name}${nameOf(top!.key)}跑得最${parsed.isLeast ? '少' : '多'}，${kmText(top!.km)}，${top!.runs.length}次。`,
    ...(next ? [`其次是${nameOf(next.key)}，${kmText(next.km)}。`] : []),
  ]
}

const UNIT_DAYS = { day: 1, week: 7, month: 365.25 / 12, year: 365.25 }
const EACH = { day: '平均一天', week: '平均一周', month: '平均一个月', year: '平均一年' }
/**
 * Tables show at most this many months or years, the latest ones.
 */
const MAX_ROWS = 12

const eachAnswer: Calculate = (records, runs) => {
  const { glance } = records
  const { today } = glance
  const unit = glance.parsed.unit ?? 'week'
  const isShort = unit === 'day' || unit === 'week'
  const [named] = requestedPeriodsOf(records)
  const all = { from: runs[0]!.day, to: today, name: '有记录以来', of: 'days' } as const
  // Days and weeks describe the present habit, so they default to the last four weeks; months and
  // years default to the whole history, which also leaves enough rows for the table.
  const period: Period = named ?? (isShort ? recentPeriod(glance, 28, '最近四周') : all)
  // Selected again because the given runs cover all time when the question names no period. This
  // may be empty, and the average is then 0.
  const meant = requestedRuns(records, period)
  const from = period.from > runs[0]!.day ? period.from : runs[0]!.day
  // Never less than one unit, so a short span isn't blown up: 40 km in 10 days, asked per month,
  // stays 40 instead of becoming about 122.
  const count = Math.max(1, lengthOf({ from, to: period.to < today ? period.to : today }) / UNIT_DAYS[unit])
  const often = unit === 'week' ? `，${shortNumber(meant.length / count)}次` : ''
  const first = `${records.name}${period.name}${EACH[unit]}${kmText(total(meant, kmOf) / count)}${often}。`
  if (isShort) return [first]
  const rows = inUnits(meant, unit)
    .slice(-MAX_ROWS)
    .map(({ key, km, runs: own }) => [UNIT_NAMES[unit](key, today), Math.round(km), own.length])
  return [first, tableOf([unit === 'year' ? '年' : '月', '公里', '次'], rows)]
}

// ---- Comparing two periods ----

/** The period to compare with: for a past week, month or year the current one, otherwise the one before */
function otherOf({ from, to, of }: Period, today: DateKey): Period {
  // Date keys compare correctly as strings. Spans of days don't match a calendar unit and fall
  // through to the code below, even if they are past.
  if (to < today) {
    const since = {
      year: `${today.slice(0, 4)}-01-01`,
      month: `${today.slice(0, 7)}-01`,
      week: mondayOf(today),
    }
    const name = { year: '今年', month: '这个月', week: '这周' }
    if (of === 'year' || of === 'month' || of === 'week')
      return { from: since[of], to: today, name: name[of], of }
  }
  // The day before the start lies in the preceding unit, which makes it the end of the other
  // period: for 2024-03-01 it is 2024-02-29, and the month then starts on 2024-02-01.
  const before = shiftDateKey(from, -1)
  if (of === 'year') return { from: `${before.slice(0, 4)}-01-01`, to: before, name: '前一年', of }
  if (of === 'month') return { from: `${addMonths(from.slice(0, 7), -1)}-01`, to: before, name: '上个月', of }
  const name = of === 'week' ? '前一周' : '再往前'
  // For weeks and spans of days, goes back by the period's own length, ending the day before it
  // starts.
  return { from: shiftDateKey(from, -lengthOf({ from, to })), to: before, name, of }
}

const compareAnswer: Calculate = (records) => {
  const { parsed, today } = records.glance
  const [first = recentPeriod(records.glance, 28, '最近四周'), second] = requestedPeriodsOf(records)
  // Sorted by start with the later one first, whatever order the question used, so that 多 and 少
  // below describe the later period against the earlier.
  const sides = [first, second ?? otherOf(first, today)]
    .sort((a, b) => b.from.localeCompare(a.from))
    .map((period) => ({ period, runs: requestedRuns(records, period) }))
  const [late, early] = sides as [(typeof sides)[0], (typeof sides)[0]]
  // Rounds the difference of the exact totals, so the two printed amounts may seem to differ by
  // slightly more or less. A gap under half a kilometre reads 一样多.
  const change = Math.round(total(late.runs, kmOf) - total(early.runs, kmOf))
  const { measure } = parsed
  const isOpen = late.period.to >= today && late.period.of !== 'day'
  // Another measure is told only if both sides have runs; a pace or heart rate of no runs would
  // have nothing to divide by. The distances follow in either case.
  const isFigure = measure && measure !== 'km' && late.runs.length && early.runs.length
  const figures =
    isFigure && sides.map(({ period, runs }) => `${period.name}${measured[measure](runs, records)}`)
  const amounts = sides.map(({ period, runs }) => `${period.name}${kmText(total(runs, kmOf))}`)
  return [
    ...(figures ? [`${records.name}${figures.join('，')}。`] : []),
    `${records.name}${amounts.join('，')}，${change ? `${change > 0 ? '多' : '少'}了${Math.abs(change)}公里` : '一样多'}。`,
    `次数是${late.runs.length}次和${early.runs.length}次。${isOpen ? `${late.period.name}还没过完。` : ''}`,
  ]
}

// ---- The longest, the first, the last ----

const RANKED: Record<Measure, [valueOf: (run: Run) => number, most: string, least: string]> = {
  km: [kmOf, '最长', '最短'],
  time: [secondsOf, '时间最长', '时间最短'],
  pace: [({ entry }) => (entry.paceSecondsPerKm ? 1 / entry.paceSecondsPerKm : 0), '最快', '最慢'],
  heart: [({ entry }) => entry.heartRate ?? 0, '心率最高', '心率最低'],
  climb: [({ entry }) => entry.elevationMeters ?? 0, '爬升最多', '爬升最少'],
  energy: [({ entry }) => entry.calories ?? 0, '消耗最多', '消耗最少'],
}

const mostAnswer: Calculate = (records, runs) => {
  const { parsed, today } = records.glance
  const [valueOf, most, least] = RANKED[parsed.measure ?? 'km']
  // filter(valueOf) drops runs whose value is 0 or missing, otherwise the lowest heart rate would
  // be a run without one. Pace is ranked by its inverse, so 5:00 comes before 6:00 as the faster.
  const ranked = runs.filter(valueOf).sort((a, b) => valueOf(b) - valueOf(a))
  // reverse changes the array in place, which is fine as filter has just made a new one.
  const [top, next] = parsed.isLeast ? ranked.reverse() : ranked
  if (!top) return [`${whenOf(records)}没有这样的记录。`]
  const climbed = parsed.measure === 'climb' ? `爬升${Math.round(top.entry.elevationMeters ?? 0)}米，` : ''
  // Also decides about the runner-up: it is named after the most, not after the least.
  const word = parsed.isLeast ? least : most
  return [
    `${whenOf(records)}${word}的一次是${dayText(top.day, today)}的「${top.entry.name}」，${climbed}${inFacts(top, records)}。`,
    ...(next && word === most ? [`第二是${dayText(next.day, today)}，${inFacts(next, records)}。`] : []),
  ]
}

const endAnswer =
  (isFirst: boolean): Calculate =>
  (records, runs) => {
    const { parsed, today } = records.glance
    // A number of latest runs takes precedence over first or last. If there are fewer, slice
    // returns those there are, and the sentence counts what was found.
    if (parsed.last) {
      const some = runs.slice(-parsed.last)
      const list = some.map((run) => `${dayText(run.day, today)} ${amountOf([run], records)}`).join('，')
      return [`${records.name}最近${some.length}次：${list}。`]
    }
    const run = runs.at(isFirst ? 0 : -1)!
    // How long ago is told only for the latest run, and only from seven days on.
    const ago = daysBetween(run.day, today)
    return [
      `${records.name}${isFirst ? '第一次' : '最近一次'}${whatOf(records)}是${dayText(run.day, today)}${
        ago > 6 && !isFirst ? `，${ago}天前` : ''
      }。`,
      `那次${inFacts(run, records)}。`,
    ]
  }

// ---- All of them ----

const ANSWERS: Record<RequestedFigure, Calculate> = {
  sum: sumAnswer,
  count: countAnswer,
  did: didAnswer,
  rest: restAnswer,
  streak: streakAnswer,
  each: eachAnswer,
  top: topAnswer,
  compare: compareAnswer,
  best: bestTimesAnswer,
  most: mostAnswer,
  first: endAnswer(true),
  last: endAnswer(false),
}
/** These answers make sense even if there are no runs. */
const WITHOUT_RUNS = new Set<RequestedFigure>(['rest', 'compare', 'best'])

/**
 * Tells apart two kinds of nothing: a period that ended before the oldest activity of any sport,
 * where the records simply start later, and a period with no match. Only the runner who asks is
 * told about importing older runs.
 */
function nothingAnswer(records: RequestedRecords): string[] {
  const { today } = records.glance
  const [first] = records.activities
  const [period] = requestedPeriodsOf(records)
  if (first && period && period.to < dayOf(first))
    return [
      `${records.name || '你'}的记录从${dayText(dayOf(first), today)}开始，${period.name}的我看不到。`,
      ...(records.name
        ? []
        : ['以前在别的 App 里跑的也能导进来，[做：在菜单的「设备管理」里导入历史记录]。']),
    ]
  return [`${whenOf(records)}没有${whatOf(records)}的记录。`]
}

/**
 * The order of the checks matters: no activities at all, then no matching runs, then the special
 * cases, then the table of answers. A teammate without activities skips the first check, since its
 * advice is for the runner's own account.
 */
export function recordsAnswer(records: RequestedRecords): string[] {
  const { parsed } = records.glance
  if (!records.name && !records.activities.length)
    return [
      '你还没有跑步记录。',
      '[做：在「设备管理」里绑上手表，或者在「运动录入」里记一次]，我就数得出来。',
    ]
  const turn = parsed.turn ?? 'sum'
  const runs = requestedRuns(records)
  // Keeps the promise that the other answers depend on: beyond this line runs is empty only for
  // the turns in WITHOUT_RUNS.
  if (!runs.length && !WITHOUT_RUNS.has(turn)) return nothingAnswer(records)
  if (parsed.seconds && (turn === 'first' || turn === 'did')) return bestTimesAnswer(records)
  // Asking for a certain number of latest races is left to endAnswer, which can list them.
  const isOfRaces = parsed.kind === 'race' && (turn === 'sum' || turn === 'last') && !parsed.last
  return isOfRaces ? racesAnswer(records, runs) : ANSWERS[turn](records, runs)
}

export const ownRecordsAnswer = (glance: Glance): string[] => recordsAnswer(ownRecords(glance))
