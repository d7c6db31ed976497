import { sumOf } from '../../../src/lib/checks.ts'
import { daysBetween, mondayOf, shiftDateKey, type DateKey, zonedTimeOfDay } from '../../../src/lib/time.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import type { Run } from '../../figures/glance.ts'
import { isEasy, isRaceNamed, repsOf } from '../../figures/which-run.ts'
import { dayText, paceText, shortNumber, tableOf } from '../../figures/words.ts'
import { zoneOf } from '../../people.ts'
import { dayOf } from '../../runs/activity.ts'
import { ALL_RUNS, type FigureAsked, type Measure, type Sport, type Unit } from '../reading/figure.ts'
import { lengthOf, type Period } from '../../figures/periods.ts'
import { bestTold } from './bests.ts'
import { halvesTold, racesTold } from './races.ts'
import { runsMeant, type Teller } from './runs.ts'

/** Figures from the records: of any time, any training, and whatever of it is asked for */

const DID: Record<Sport, string> = { RUN: '跑', RIDE: '骑', SWIM: '游', STRENGTH: '练' }
const ONE: Record<Sport, string> = { RUN: '跑步', RIDE: '骑车', SWIM: '游泳', STRENGTH: '力量' }

const kmOf = ({ entry }: Run) => entry.distanceKm ?? 0
const secondsOf = ({ entry }: Run) => entry.durationSeconds ?? 0
const total = (runs: readonly Run[], valueOf: (run: Run) => number) => sumOf(runs.map(valueOf))

export const kmText = (km: number) => `${km >= 100 ? Math.round(km) : shortNumber(km)}公里`
/** 55 分钟, 3 小时 20 分 */
function timeText(seconds: number): string {
  const minutes = Math.round(seconds / 60)
  if (minutes < 60) return `${minutes}分钟`
  const hours = Math.floor(minutes / 60)
  return hours >= 20 || !(minutes % 60) ? `${hours}小时` : `${hours}小时${minutes % 60}分`
}
/** Weighted by how long each took */
function heartOf(runs: readonly Run[]): number {
  const known = runs.filter(({ entry }) => entry.heartRate)
  return Math.round(total(known, (run) => run.entry.heartRate! * secondsOf(run)) / total(known, secondsOf))
}

const isByDistance = (sport: Sport) => sport !== 'STRENGTH'
const amountOf = (runs: readonly Run[], sport: Sport) =>
  isByDistance(sport) ? kmText(total(runs, kmOf)) : timeText(total(runs, secondsOf))

// ---- One of them ----

/** 10.2 公里，55 分钟，平均 5:20/公里，心率 148 */
function runInWords(run: Run, sport: Sport = 'RUN'): string {
  const { entry } = run
  const facts = [
    entry.distanceKm && kmText(entry.distanceKm),
    entry.durationSeconds && timeText(entry.durationSeconds),
    sport === 'RUN' && entry.paceSecondsPerKm && `平均${paceText(entry.paceSecondsPerKm)}`,
    entry.heartRate && `心率${Math.round(entry.heartRate)}`,
  ]
  return facts.filter(Boolean).join('，')
}

/** 昨天的 6 × 1000 米 */
const nameOf = (run: Run, today: DateKey) => `${dayText(run.day, today)}的${run.entry.name}`

// ---- Words for the whole ----

const measured: Record<Measure, (runs: readonly Run[], sport: Sport) => string> = {
  km: amountOf,
  time: (runs) => timeText(total(runs, secondsOf)),
  pace: (runs) => `平均${paceText(total(runs, secondsOf) / total(runs, kmOf))}`,
  heart: (runs) => `平均心率${heartOf(runs)}`,
  climb(runs) {
    const metres = Math.round(total(runs, ({ entry }) => entry.elevationMeters ?? 0))
    return metres ? `爬升${metres}米` : '没有爬升的记录'
  },
  energy: (runs) => `消耗${Math.round(total(runs, ({ entry }) => entry.calories ?? 0))}大卡`,
}
/** They stand without 跑了. */
const isStated = (measure: Measure) => measure !== 'km' && measure !== 'time'

type Telling = (teller: Teller, asked: FigureAsked) => string[]

const whenOf = ({ periods: [period], isIndoor }: FigureAsked) =>
  `${period?.name ?? '有记录以来'}${isIndoor ? '在跑步机上' : ''}`
const countText = (runs: readonly Run[], sport: Sport) =>
  `${runs.length}次${sport === 'STRENGTH' ? ONE[sport] : ''}`

/** What a longer time comes to a week, and its longest run */
function beside(runs: readonly Run[], { sport, periods: [period], kind }: FigureAsked, { glance }: Teller) {
  if (!isByDistance(sport) || runs.length < 2) return []
  const longest = Math.max(...runs.map(kmOf))
  const from = period && period.from > runs[0]!.day ? period.from : runs[0]!.day
  const to = period && period.to < glance.today ? period.to : glance.today
  const weeks = lengthOf({ from, to }) / 7
  const weekly = weeks > 3 && !kind ? `平均一周${kmText(total(runs, kmOf) / weeks)}，` : ''
  return [`${weekly}最长的一次${kmText(longest)}。`]
}

function sumTold(teller: Teller, asked: FigureAsked): string[] {
  if (asked.periods.length > 1)
    return [
      `${teller.name}${asked.periods
        .map((one) => `${one.name}${amountOf(runsMeant(teller, asked, one), asked.sport)}`)
        .join('，')}。`,
    ]
  const { sport, measure, periods } = asked
  const runs = runsMeant(teller, asked)
  const [period] = periods
  const who = `${teller.name}${whenOf(asked)}`
  const isOfYear = period?.of === 'year'
  if (runs.length === 1 && !isOfYear) {
    const [run] = runs as [Run]
    const isSeveralDays = !period || period.from !== period.to
    const when = isSeveralDays ? `${teller.name}${nameOf(run, teller.glance.today)}` : who
    const more = measure === 'climb' || measure === 'energy' ? `，${measured[measure](runs, sport)}` : ''
    return [`${when}${DID[sport]}了${runInWords(run, sport)}${more}。`, ...heartSaid(run, asked, teller)]
  }
  // In January a year's kilometres are whole ones too.
  const isWhole = isOfYear && measure === 'km' && isByDistance(sport)
  const sum = isWhole ? `${Math.round(total(runs, kmOf))}公里` : measured[measure](runs, sport)
  const first = isStated(measure) ? sum : `${DID[sport]}了${sum}`
  const rest = measure === 'km' || !isByDistance(sport) ? [] : [amountOf(runs, sport)]
  return [`${who}${[first, ...rest, countText(runs, sport)].join('，')}。`, ...beside(runs, asked, teller)]
}

/** What an average heart rate says of a run */
function heartSaid(run: Run, { measure }: FigureAsked, { isOwn }: Teller): string[] {
  if (measure !== 'heart' || !isOwn || !run.entry.heartRate) return []
  return [
    isEasy(run) && !repsOf(run).length
      ? '不高，轻松跑就该是这样。'
      : '带快段的课，心率上得去才对，不算高。要看它高不高，看轻松跑。',
  ]
}

function countTold(teller: Teller, asked: FigureAsked): string[] {
  const { sport, km, kind } = asked
  const runs = runsMeant(teller, asked)
  const isListed = runs.length <= 6 && (km || kind)
  const timeOf = ({ entry }: Run) =>
    kind === 'race' ? formatClockDuration(entry.durationSeconds) : kmText(entry.distanceKm ?? 0)
  const list = runs.map((run) => `${dayText(run.day, teller.glance.today)} ${timeOf(run)}`).join('，')
  return [
    `${teller.name}${whenOf(asked)}${kind === 'race' ? '比赛' : DID[sport]}了${kind === 'race' ? `${runs.length}场` : countText(runs, sport)}${
      isListed ? '' : `，${amountOf(runs, sport)}`
    }。`,
    ...(isListed ? [`${list}。`] : beside(runs, asked, teller)),
  ]
}

function didTold(teller: Teller, asked: FigureAsked): string[] {
  const runs = runsMeant(teller, asked)
  const { sport } = asked
  return [`${DID[sport]}了，${whenOf(asked)}${countText(runs, sport)}，${amountOf(runs, sport)}。`]
}

// ---- Days without, days in a row ----

function restTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const [period = { from: shiftDateKey(today, -27), to: today, name: '最近四周' }] = asked.periods
  const to = period.to < today ? period.to : today
  const days = new Set(teller.activities.map(dayOf).filter((day) => day >= period.from && day <= to))
  const free = daysBetween(period.from, to) + 1 - days.size
  return [`${teller.name}${period.name}${free}天没有训练，练了${days.size}天。`]
}

function streakTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const days = new Set(runsMeant(teller, ALL_RUNS).map(({ day }) => day))
  if (/最长|最多/.test(asked.text)) {
    let [best, end, length, before] = [0, '', 0, '']
    for (const day of days) {
      length = before && shiftDateKey(before, 1) === day ? length + 1 : 1
      if (length > best) [best, end] = [length, day]
      before = day
    }
    return [`最长连着跑了${best}天，到${dayText(end, today)}为止。`]
  }
  const last = days.has(today) ? today : shiftDateKey(today, -1)
  let length = 0
  while (days.has(shiftDateKey(last, -length))) length++
  return length
    ? [
        `到${dayText(last, today)}连着跑了${length}天。`,
        ...(length > 6 ? ['[做：这两天歇一天]，腿长在歇的时候。'] : []),
      ]
    : ['现在没有连着跑，昨天和今天都没有记录。']
}

// ---- Year by year, month by month ----

const KEYS: Record<Unit, (day: DateKey) => string> = {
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

function inUnits(runs: readonly Run[], unit: Unit) {
  const units = new Map<string, Run[]>()
  for (const run of runs) {
    const key = KEYS[unit](run.day)
    const own = units.get(key)
    if (own) own.push(run)
    else units.set(key, [run])
  }
  return [...units].map(([key, own]) => ({ key, runs: own, km: total(own, kmOf) }))
}

function topTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const unit = asked.unit ?? 'month'
  const [first, last] = asked.periods
  const runs = last
    ? [first!, last].flatMap((period) => runsMeant(teller, asked, period))
    : runsMeant(teller, asked)
  const units = inUnits(runs, unit).sort((a, b) => (asked.isLeast ? a.km - b.km : b.km - a.km))
  const [top, next] = units
  const nameIn = ({ key }: (typeof units)[number]) => UNIT_NAMES[unit](key, today)
  return [
    `${teller.name}${nameIn(top!)}跑得最${asked.isLeast ? '少' : '多'}，${kmText(top!.km)}，${top!.runs.length}次。`,
    ...(next ? [`其次是${nameIn(next)}，${kmText(next.km)}。`] : []),
  ]
}

const MOST_ROWS = 12

function eachTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const unit = asked.unit === 'day' || !asked.unit ? 'week' : asked.unit
  const runs = runsMeant(teller, asked)
  if (asked.unit === 'day') {
    const [period] = asked.periods
    const to = period && period.to < today ? period.to : today
    const from = period?.from ?? shiftDateKey(today, -27)
    const own = runs.filter(({ day }) => day >= from && day <= to)
    return [
      `${teller.name}${period?.name ?? '最近四周'}平均一天${kmText(total(own, kmOf) / lengthOf({ from, to }))}。`,
    ]
  }
  if (unit === 'week') {
    const ofLate = runs.filter(({ day }) => day > shiftDateKey(today, -28))
    const [period] = asked.periods
    const chosen = period ? runs : ofLate
    const to = period && period.to < today ? period.to : today
    const from =
      period && period.from > runs[0]!.day ? period.from : period ? runs[0]!.day : shiftDateKey(today, -27)
    const weeks = Math.max(1, lengthOf({ from, to }) / 7)
    return [
      `${teller.name}${period?.name ?? '最近四周'}平均一周${kmText(total(chosen, kmOf) / weeks)}，${shortNumber(chosen.length / weeks)}次。`,
    ]
  }
  const units = inUnits(runs, unit).slice(-MOST_ROWS)
  const head = unit === 'year' ? '年' : '月'
  return [
    `${teller.name}平均一${head === '月' ? '个月' : '年'}${kmText(sumOf(units.map(({ km }) => km)) / units.length)}。`,
    tableOf(
      [head, '公里', '次'],
      units.map(({ key, km, runs: own }) => [UNIT_NAMES[unit](key, today), Math.round(km), own.length]),
    ),
  ]
}

// ---- Two times beside one another ----

/** 去年 up to this day of the year, beside a year that isn't over yet */
function otherOf(period: Period, today: DateKey): Period {
  const length = lengthOf(period)
  if (period.of === 'year' || period.of === 'month') {
    const months = period.of === 'year' ? 12 : 1
    const date = new Date(`${period.from}T12:00:00Z`)
    date.setUTCMonth(date.getUTCMonth() - months)
    const from = date.toISOString().slice(0, 10)
    return {
      ...period,
      from,
      to: shiftDateKey(period.from, -1),
      name: period.of === 'year' ? '前一年' : '前一个月',
    }
  }
  return {
    ...period,
    from: shiftDateKey(period.from, -length),
    to: shiftDateKey(period.from, -1),
    name: period.to < today ? '再往前' : '之前',
  }
}

/** What it is compared with, where only one time is named */
const CURRENT: Record<Period['of'], [from: (today: DateKey) => DateKey, name: string]> = {
  year: [(today) => `${today.slice(0, 4)}-01-01`, '今年'],
  month: [(today) => `${today.slice(0, 7)}-01`, '这个月'],
  week: [mondayOf, '这周'],
  day: [(today) => today, '今天'],
  days: [(today) => shiftDateKey(today, -27), '最近四周'],
}

function compareTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const [first, second] = asked.periods as [Period, Period | undefined]
  const [from, name] = CURRENT[first.of]
  const other =
    second ?? (first.to < today ? { ...first, from: from(today), to: today, name } : otherOf(first, today))
  const [newer, older] = [first, other].sort((a, b) => b.from.localeCompare(a.from)) as [Period, Period]
  const sameTime = shiftDateKey(older.from, daysBetween(newer.from, today))
  const isCut = /同期/.test(asked.text) && sameTime < older.to
  const sides = [newer, isCut ? { ...older, to: sameTime, name: `${older.name}同期` } : older]
  const [late, early] = sides.map((period) => ({ period, runs: runsMeant(teller, asked, period) })) as [
    { period: Period; runs: Run[] },
    { period: Period; runs: Run[] },
  ]
  const [lateKm, earlyKm] = [total(late.runs, kmOf), total(early.runs, kmOf)]
  const change = Math.round(lateKm - earlyKm)
  const isOpen = late.period.to >= today && late.period.of !== 'day'
  return [
    ...(isStated(asked.measure) && late.runs.length && early.runs.length
      ? [
          `${late.period.name}${measured[asked.measure](late.runs, asked.sport)}，${early.period.name}${measured[asked.measure](early.runs, asked.sport)}。`,
        ]
      : []),
    `${late.period.name}${kmText(lateKm)}，${early.period.name}${kmText(earlyKm)}，${
      change ? `${change > 0 ? '多' : '少'}了${Math.abs(change)}公里` : '一样多'
    }。`,
    `次数是${late.runs.length}次和${early.runs.length}次。${isOpen ? `${late.period.name}还没过完。` : ''}`,
  ]
}

/** 上周为什么少了: how often and how far, beside the time before it */
export function whyTold(teller: Teller, period: Period, text: string): string[] | null {
  const asked = { ...ALL_RUNS, text }
  const [now, then] = [period, otherOf(period, teller.glance.today)].map((one) =>
    runsMeant(teller, asked, one),
  )
  if (!now?.length || !then?.length) return null
  const longest = (runs: readonly Run[]) => Math.max(...runs.map(kmOf))
  return [
    `${period.name}${now.length}次，最长${kmText(longest(now))}；前面那段${then.length}次，最长${kmText(longest(then))}。`,
    `差的${kmText(Math.abs(total(now, kmOf) - total(then, kmOf)))}就在这里，为什么没跑，你比记录清楚。`,
  ]
}

// ---- The longest, the first, the last ----

const RANKED: Partial<Record<Measure, [valueOf: (run: Run) => number | null, word: string]>> = {
  heart: [({ entry }) => entry.heartRate, '心率最高'],
  climb: [({ entry }) => entry.elevationMeters, '爬升最多'],
  time: [({ entry }) => entry.durationSeconds, '时间最长'],
}

function mostTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const kind = asked.kind === 'long' ? null : asked.kind
  const runs = runsMeant(teller, { ...asked, kind })
  const isFast = /最快/.test(asked.text)
  const [valueOf, word] = isFast
    ? [({ entry }: Run) => -(entry.paceSecondsPerKm ?? Infinity), '最快']
    : (RANKED[asked.measure] ?? [({ entry }: Run) => entry.distanceKm, '最长'])
  const sign = asked.isLeast ? -1 : 1
  const ranked = [...runs].filter((run) => valueOf(run)).sort((a, b) => sign * (valueOf(b)! - valueOf(a)!))
  const [top, next] = ranked
  const climbed = asked.measure === 'climb' ? `爬升${Math.round(top!.entry.elevationMeters ?? 0)}米，` : ''
  return [
    `${teller.name}${whenOf(asked)}${asked.isLeast ? '最短' : word}的一次是${nameOf(top!, today)}，${climbed}${runInWords(top!, asked.sport)}。`,
    ...(next && word === '最长' && !asked.isLeast
      ? [`第二长是${dayText(next.day, today)}，${kmText(kmOf(next))}。`]
      : []),
  ]
}

/** As they are, the fastest first */
function fasterTold(teller: Teller, asked: FigureAsked): string[] {
  const all = runsMeant(teller, asked)
  const named = all.filter((run) => isRaceNamed(run, asked.text))
  const runs = [...(named.length > 1 ? named : all)].sort((a, b) => secondsOf(a) - secondsOf(b))
  const { today } = teller.glance
  const [first, second] = runs
  const told = (run: Run) => `${dayText(run.day, today)}，${formatClockDuration(secondsOf(run))}`
  return second
    ? [
        `${told(first!)}，这次快。`,
        `另一次是${told(second)}，差${timeText(secondsOf(second) - secondsOf(first!))}。`,
      ]
    : [`只有一次：${told(first!)}。`]
}

/** 比再上一次长距离快吗: by their paces */
function formerTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const run = runsMeant(teller, asked).at(-1)!
  const before = runsMeant(teller, { ...asked, periods: [] })
    .filter(({ day }) => day < run.day)
    .at(-1)
  const [now, then] = [run.entry.paceSecondsPerKm, before?.entry.paceSecondsPerKm]
  if (!before || !now || !then) return [`${dayText(run.day, today)}以前没有同样的可以比。`]
  const gain = Math.round(then - now)
  return [
    `${gain > 0 ? '快' : '慢'}了，每公里${Math.abs(gain)}秒。`,
    `${dayText(run.day, today)}${paceText(now)}，再上一次是${dayText(before.day, today)}，${paceText(then)}。`,
  ]
}

const KIND_NAMES: Record<NonNullable<FigureAsked['kind']>, string> = {
  race: '比赛',
  trail: '越野',
  reps: '间歇',
  long: '长距离',
  easy: '轻松跑',
  tempo: '节奏跑',
  hills: '坡跑',
  hard: '强度课',
}

const endTold =
  (isFirst: boolean): Telling =>
  (teller, asked) => {
    const { today } = teller.glance
    if (asked.last) {
      const some = runsMeant({ ...teller }, { ...asked, turn: 'sum' }).slice(-asked.last)
      return [
        `${teller.name}最近${some.length}次：${some.map((run) => `${dayText(run.day, today)} ${kmText(kmOf(run))}`).join('，')}。`,
      ]
    }
    const run = runsMeant(teller, asked).at(isFirst ? 0 : -1)!
    const ago = daysBetween(run.day, today)
    const what = asked.kind
      ? KIND_NAMES[asked.kind]
      : asked.km
        ? `跑${kmText(asked.km)}${asked.isAtLeast ? '以上' : ''}`
        : ONE[asked.sport]
    const when = ago > 6 && !isFirst ? `，${ago}天前` : ''
    return [
      `${teller.name}${isFirst ? '第一次' : '最近一次'}${what}是${dayText(run.day, today)}${when}。`,
      `那次${runInWords(run, asked.sport)}${asked.measure === 'climb' ? `，${measured.climb([run], asked.sport)}` : ''}。`,
      ...(/后(面|半|程|段)|掉/.test(asked.text) ? halvesTold(run) : []),
    ]
  }

// ---- The time of day ----

/** Half of them begin earlier, half later. */
function clockTold(teller: Teller, asked: FigureAsked): string[] {
  const runs = runsMeant(teller, asked)
  const zone = zoneOf(teller.glance.world, teller.userId)
  const times = runs.map(({ entry }) => zonedTimeOfDay(entry.startedAt, zone).slice(0, 5)).sort()
  const usual = times[Math.floor(times.length / 2)]!
  return runs.length === 1
    ? [`${teller.name}${nameOf(runs[0]!, teller.glance.today)}是${usual}开始的。`]
    : [`${teller.name}多半在${usual}前后出门，最早${times[0]}，最晚${times.at(-1)}。`]
}

// ---- All of them ----

const TELLINGS: Record<FigureAsked['turn'], Telling> = {
  sum: sumTold,
  count: countTold,
  did: didTold,
  rest: restTold,
  streak: streakTold,
  each: eachTold,
  top: topTold,
  compare: compareTold,
  most: mostTold,
  faster: fasterTold,
  former: formerTold,
  first: endTold(true),
  last: endTold(false),
  clock: clockTold,
  best: bestTold,
  race: racesTold,
}
/** They say themselves what is missing. */
const WITHOUT_RUNS = new Set<FigureAsked['turn']>(['rest', 'streak', 'compare', 'best', 'race'])

function nothingTold(teller: Teller, asked: FigureAsked): string[] {
  const { sport, kind, periods, km, isAtLeast } = asked
  const [first] = teller.activities
  const [period] = periods
  const { today } = teller.glance
  if (first && period && period.to < dayOf(first))
    return [
      `${teller.name || '你'}的记录从${dayText(dayOf(first), today)}开始，${period.name}的我看不到。`,
      ...(teller.isOwn
        ? ['以前在别的 App 里跑的也能导进来，[做：在菜单的「设备管理」里导入历史记录]。']
        : []),
    ]
  if (!km && !kind && sport === 'RUN' && period && period.to >= today)
    return [`${teller.name}${period.name}还没有记录。`]
  const what = km ? `${kmText(km)}${isAtLeast ? '以上' : ''}的跑步` : kind ? KIND_NAMES[kind] : ONE[sport]
  return [`${teller.name}${whenOf(asked)}没有${what}的记录。`]
}

export function figuresTold(teller: Teller, asked: FigureAsked): string[] {
  if (teller.isOwn && !teller.activities.length)
    return [
      '你还没有跑步记录。',
      '[做：在「设备管理」里绑上手表，或者在「运动录入」里记一次]，我就数得出来。',
    ]
  const isEmpty = !WITHOUT_RUNS.has(asked.turn) && !runsMeant(teller, asked).length
  return isEmpty ? nothingTold(teller, asked) : TELLINGS[asked.turn](teller, asked)
}
