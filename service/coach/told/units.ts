import { sumOf } from '../../../src/lib/checks.ts'
import { daysBetween, mondayOf, shiftDateKey, weekdayIndex, type DateKey } from '../../../src/lib/time.ts'
import { weekdayName } from '../../../src/training/format.ts'
import { lengthOf, type Period } from '../../figures/periods.ts'
import type { Run } from '../../figures/glance.ts'
import { dayText, numberIn, paceText, shortNumber, tableOf } from '../../figures/words.ts'
import { injuriesOf } from '../../body/injuries.ts'
import { dayOf } from '../../runs/activity.ts'
import { OF_WEEKS, type FigureAsked, type Measure, type Unit } from '../reading/figure.ts'
import {
  cadenceOf,
  heartOf,
  kmOf,
  kmText,
  measured,
  paceOfAll,
  runInWords,
  secondsOf,
  timeText,
  total,
  whenOf,
} from './amounts.ts'
import { runsMeant, type Teller } from './runs.ts'
import { halvesTold } from './splits.ts'

/** Weeks, months and years beside one another */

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

export function topTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const { isLeast, periods, text } = asked
  const runs = periods[1]
    ? periods.flatMap((period) => runsMeant(teller, asked, period))
    : runsMeant(teller, asked)
  const isByWeekday = /周几|哪天.*(一周|每周)/.test(text)
  const unit = periods[1]?.of === 'year' ? 'year' : (asked.unit ?? 'month')
  const keyOf = isByWeekday ? (day: DateKey) => String(weekdayIndex(day)) : KEYS[unit]
  const all = inUnits(runs, keyOf)
  // What isn't over yet, or was begun in its middle, is no least.
  const isWhole = periods[0]?.from.endsWith('-01') === true
  const whole = all.slice(isWhole ? 0 : 1).filter(({ key }) => key !== keyOf(today))
  // 哪年比赛最多 counts them.
  const isOfRaces = asked.kind === 'race'
  const valueOf = ({ km, runs: own }: (typeof all)[number]) => (isOfRaces ? own.length : km)
  const units = (isLeast && !isByWeekday && whole.length ? whole : all).sort((a, b) =>
    isLeast ? valueOf(a) - valueOf(b) : valueOf(b) - valueOf(a),
  )
  const [top, next] = units
  const nameIn = ({ key, runs: own }: (typeof units)[number]) =>
    isByWeekday ? weekdayName(own[0]!.day) : UNIT_NAMES[unit](key, today)
  if (isOfRaces)
    return [`${teller.name}${nameIn(top!)}比赛最${isLeast ? '少' : '多'}，${top!.runs.length}场。`]
  return [
    `${teller.name}${nameIn(top!)}跑得最${isLeast ? '少' : '多'}，${kmText(top!.km)}，${top!.runs.length}次。`,
    ...(next ? [`其次是${nameIn(next)}，${kmText(next.km)}。`] : []),
  ]
}

/** 有几个月超过 200 公里 */
export function overTold(teller: Teller, given: FigureAsked): string[] {
  const [, , , told = ''] = OF_WEEKS.exec(given.text) ?? []
  const least = given.km ?? (told.endsWith('百') ? 100 * numberIn(told[0]) : Number(told))
  const asked = { ...given, km: least }
  const unit: Unit = /周/.test(asked.text) ? 'week' : 'month'
  const all = inUnits(runsMeant(teller, { ...asked, km: null }), KEYS[unit])
  // 有几周没到 30
  const isUnder = /没[到过]|不到|低于|少于/.test(asked.text)
  const over = all.filter(({ km }) => km >= least !== isUnder)
  const { today } = teller.glance
  const names = over.slice(-12).map(({ key, km }) => `${UNIT_NAMES[unit](key, today)}${Math.round(km)}`)
  return [
    over.length
      ? `${/有没有|吗/.test(asked.text) ? '有，' : ''}${teller.name}${whenOf(asked)}有${over.length}${unit === 'week' ? '周' : '个月'}${isUnder ? '不到' : '超过'}${kmText(least)}。`
      : `没有，${whenOf(asked)}最多的一${unit === 'week' ? '周' : '个月'}${kmText(Math.max(...all.map(({ km }) => km)))}。`,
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
  const measure = asked.kind === 'race' && /成绩|用时/.test(asked.text) ? 'time' : asked.measure
  const late = periods.length ? runs : runs.filter(({ day }) => day > shiftDateKey(today, -3 * LATE_DAYS))
  const own = asked.last ? runs.slice(-asked.last) : late.length ? late : runs
  const when = asked.last ? `这${own.length}次` : (periods[0]?.name ?? (late.length ? '最近三个月' : ''))
  const mean =
    measure === 'time'
      ? `平均一次${timeText(total(own, secondsOf) / own.length)}`
      : measure === 'km'
        ? `平均一次${kmText(total(own, kmOf) / own.length)}`
        : measure === 'energy'
          ? `平均一次${Math.round(total(own, ({ entry }) => entry.calories ?? 0) / own.length)}大卡`
          : measured[measure](own, sport)
  const last = own
    .slice(-4)
    .map(
      (run) =>
        `${dayText(run.day, today)} ${sport === 'STRENGTH' ? timeText(secondsOf(run)) : kmText(kmOf(run))}`,
    )
  return [`${teller.name}${when}${mean}。`, `一共${own.length}次，最近几次：${last.join('，')}。`]
}

export function eachTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const { text, weekdays, kind, measure } = asked
  const [period] = asked.periods
  const runs = runsMeant(teller, asked)
  const isOfRuns =
    weekdays !== null ||
    /^.{0,2}[每一][次趟回](?!.*[周月年])/.test(text.split(' ')[0]!) ||
    (!asked.unit && (kind !== null || measure !== 'km' || /[每一]次|每趟/.test(text)))
  if (isOfRuns) return eachRunTold(teller, asked, runs)
  const isList = !/平均|一般|平时|通常|均/.test(text) && /每|各|列|历年|逐|都|分别/.test(text)
  if (isList && (asked.unit === 'year' || asked.unit === 'month' || asked.unit === 'week')) {
    const { unit } = asked
    const all = inUnits(runs, KEYS[unit])
    // 最近几个月 begins in the middle of one.
    const isCut = period?.of === 'days' && all.length > 2 && `${all[0]!.key}-01-01`.slice(0, 10) < period.from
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
  const start = period?.from ?? (isEver ? first!.day : shiftDateKey(today, 1 - span))
  const from = start > first!.day ? start : first!.day
  const to = period && period.to < today ? period.to : today
  const own = runs.filter(({ day }) => day >= from && day <= to)
  const exact = lengthOf({ from, to }) / { day: 1, week: 7, month: 30.44, year: 365.25 }[unit]
  // Some days short of ten years are ten years.
  const units = Math.max(1, Math.abs(exact - Math.round(exact)) < 0.1 ? Math.round(exact) : exact)
  const when =
    period?.name ??
    (isEver ? '有记录以来' : undefined) ??
    { day: '最近四周', week: '最近四周', month: '最近半年', year: '这几年' }[unit]
  const amount =
    measure === 'time' || asked.sport === 'STRENGTH'
      ? timeText(total(own, secondsOf) / units)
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

// ---- Two times beside one another ----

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

const currentOf = (of: Period['of'], today: DateKey): Period => {
  const [from, name] = CURRENT[of]
  return { from: from(today), to: today, name, of }
}

/** The newer and the older of the two */
function sidesOf({ periods, text }: FigureAsked, today: DateKey): [Period, Period] {
  const [first = currentOf('month', today), second] = periods
  // 比上周少 is this week beside it; 上周是不是掉了 is the last one beside the one before.
  const isBesideNow = first.to < today && /比|[跟和与]|差/.test(text)
  const other = second ?? (isBesideNow ? currentOf(first.of, today) : otherOf(first, today))
  const [newer, older] = [first, other].sort((a, b) => b.from.localeCompare(a.from)) as [Period, Period]
  const sameTime = shiftDateKey(older.from, daysBetween(newer.from, today))
  const isCut = /同期/.test(text) && sameTime < older.to
  return [newer, isCut ? { ...older, to: sameTime, name: `${older.name}同期` } : older]
}

const changeText = (change: number, [more, less]: readonly [string, string], unit: string) =>
  change ? `${change > 0 ? more : less}了${Math.abs(change)}${unit}` : '一样'

const climbOf = ({ entry }: Run) => entry.elevationMeters ?? 0

/** By how much it changed */
const CHANGES: Partial<Record<Measure, (late: readonly Run[], early: readonly Run[]) => string>> = {
  pace: (late, early) =>
    changeText(Math.round(paceOfAll(early) - paceOfAll(late)), ['每公里快', '每公里慢'], '秒'),
  climb: (late, early) =>
    changeText(Math.round(total(late, climbOf) - total(early, climbOf)), ['多', '少'], '米'),
  cadence: (late, early) =>
    changeText(Math.round((cadenceOf(late) ?? 0) - (cadenceOf(early) ?? 0)), ['高', '低'], '步'),
  heart: (late, early) =>
    changeText(Math.round((heartOf(late) ?? 0) - (heartOf(early) ?? 0)), ['高', '低'], '下'),
}

/** 比刚开始低多少: the last weeks beside the first */
function withFirstWeeks(teller: Teller, asked: FigureAsked): FigureAsked {
  const [first] = teller.activities
  if (asked.periods.length || !first || !/刚(开始|跑)|最开始|一开始/.test(asked.text)) return asked
  const from = dayOf(first)
  const begun: Period = { from, to: shiftDateKey(from, LATE_DAYS - 1), name: '头四周', of: 'days' }
  return { ...asked, periods: [currentOf('days', teller.glance.today), begun] }
}

export function compareTold(teller: Teller, given: FigureAsked): string[] {
  const { today } = teller.glance
  const asked = withFirstWeeks(teller, given)
  const { sport } = asked
  // 今年比去年慢了多少
  const isOfPace = asked.measure === 'km' && !asked.kind && /[快慢]了/.test(asked.text)
  const measure = isOfPace ? 'pace' : asked.measure
  const sides = sidesOf(asked, today)
  const [late, early] = sides.map((period) => runsMeant(teller, asked, period)) as [Run[], Run[]]
  const [newer, older] = sides
  const isOpen = newer.to >= today && newer.of !== 'day' && newer.of !== 'days'
  const open = isOpen ? `${newer.name}还没过完。` : ''
  const missing = [late, early].findIndex((runs) => !runs.length)
  if (missing >= 0 && (measure !== 'km' || sides[missing]!.of === 'day'))
    return [
      `${sides[missing]!.name}没有记录，比不了。`,
      ...(late.length || early.length
        ? [`${sides[1 - missing]!.name}${measured[measure]([late, early][1 - missing]!, sport)}。`]
        : []),
    ]
  if (measure !== 'km') {
    const change = CHANGES[measure]?.(late, early)
    // 哪天心率高
    if ((measure === 'heart' || measure === 'cadence') && /哪/.test(asked.text)) {
      const valueOf = measure === 'heart' ? heartOf : cadenceOf
      const [low, high] = [0, 1].sort(
        (a, b) => (valueOf([late, early][a]!) ?? 0) - (valueOf([late, early][b]!) ?? 0),
      )
      const isLow = /低/.test(asked.text)
      const [first, second] = isLow ? [low!, high!] : [high!, low!]
      const told = (side: number) => `${sides[side]!.name}${measured[measure]([late, early][side]!, sport)}`
      return [`${sides[first]!.name}${isLow ? '低' : '高'}：${told(first)}，${told(second)}。`]
    }
    // 哪年的配速快
    if (measure === 'pace' && /哪/.test(asked.text)) {
      const [fast, slow] = paceOfAll(late) <= paceOfAll(early) ? [0, 1] : [1, 0]
      const told = (side: number) => `${sides[side]!.name}${measured.pace([late, early][side]!, sport)}`
      return [`${sides[fast]!.name}快：${told(fast)}，${told(slow)}。`]
    }
    return [
      `${change ? `${change}：` : ''}${newer.name}${measured[measure](late, sport)}，${older.name}${measured[measure](early, sport)}。`,
      ...(open ? [open] : []),
    ]
  }
  if (asked.kind === 'race') {
    const [most, least] = late.length >= early.length ? [0, 1] : [1, 0]
    const counts = [late.length, early.length]
    return [
      counts[0] === counts[1]
        ? `一样多，都是${counts[0]}场。`
        : `${sides[most]!.name}多，${counts[most]}场；${sides[least]!.name}${counts[least]}场。`,
      ...(open ? [open] : []),
    ]
  }
  if (sport === 'STRENGTH') {
    const gain = late.length - early.length
    return [
      `${newer.name}${gain ? `${gain > 0 ? '多' : '少'}了${Math.abs(gain)}次` : '一样多'}：${late.length}次，${older.name}${early.length}次。`,
      ...(open ? [open] : []),
    ]
  }
  const [lateKm, earlyKm] = [total(late, kmOf), total(early, kmOf)]
  // 去年冬天比现在多吗: a season beside four weeks
  const weeks = sides.map((side) => lengthOf({ ...side, to: side.to < today ? side.to : today }) / 7)
  const isUneven = newer.of === 'days' && Math.max(...weeks) > 1.5 * Math.min(...weeks)
  if (isUneven && Math.min(...weeks) >= 1) {
    const [now, then] = [lateKm / weeks[0]!, earlyKm / weeks[1]!]
    const gain = Math.round(now - then)
    return [
      `${newer.name}${gain ? `一周${gain > 0 ? '多' : '少'}${Math.abs(gain)}公里` : '差不多'}：平均一周${kmText(now)}，${older.name}${kmText(then)}。`,
    ]
  }
  const change = Math.round(lateKm - earlyKm)
  const isOfTimes = /几次|多少次|次数/.test(asked.text)
  const times = `${newer.name}${late.length}次，${older.name}${early.length}次`
  const [more, less] = change >= 0 ? sides : [older, newer]
  if (/哪|还是(?![多少快慢高低])/.test(asked.text) && change)
    return [
      `${more!.name}多，${kmText(Math.max(lateKm, earlyKm))}；${less!.name}${kmText(Math.min(lateKm, earlyKm))}。`,
      `${times}。${open}`,
    ]
  const sameDay = shiftDateKey(older.from, daysBetween(newer.from, today))
  const isFair = isOpen && sameDay < older.to
  const before = isFair ? total(runsMeant(teller, asked, { from: older.from, to: sameDay }), kmOf) : 0
  const fair = isFair ? `${older.name}到同一天${kmText(before)}。` : ''
  const told = `${newer.name}${change ? `${change > 0 ? '多' : '少'}了${Math.abs(change)}公里` : '差不多'}：${kmText(lateKm)}，${older.name}${kmText(earlyKm)}`
  return isOfTimes ? [`${times}。`, `${told}。${open}`] : [`${told}。`, `${times}。${open}${fair}`]
}

// ---- Why it was less ----

export const injuryWithin = ({ glance, userId }: Teller, { from, to }: Period) =>
  injuriesOf(glance.world, userId).find(
    ({ startedOn, recoveredOn }) => startedOn <= to && (!recoveredOn || recoveredOn >= from),
  )

const LONG_GAP = 5

/** The most days in a row without a run that reach into this time */
function longestGap(days: readonly DateKey[], { from, to }: Period): [length: number, since: DateKey] {
  let [most, since] = [0, from]
  for (let place = 1; place < days.length; place++) {
    const [before, next] = [days[place - 1]!, days[place]!]
    const length = daysBetween(before, next) - 1
    if (next >= from && before <= to && length > most) [most, since] = [length, shiftDateKey(before, 1)]
  }
  return [most, since]
}

/** 上周为什么少了: how often and how far, beside the time before it */
export function whyTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const [only] = asked.periods
  const [now, then] =
    asked.periods.length > 1
      ? sidesOf(asked, today)
      : ([only ?? currentOf('week', today), otherOf(only ?? currentOf('week', today), today)] as const)
  const [late, early] = [now, then].map((one) => runsMeant(teller, asked, one)) as [Run[], Run[]]
  const rests =
    teller.isOwn && !late.length && !asked.kind && !asked.km ? injuryWithin(teller, now) : undefined
  if (rests)
    return [
      `${now.name}没有跑步记录，${rests.bodySite.split(' · ')[0]}的伤从${dayText(rests.startedOn, today)}记到现在。`,
      '没跑是对的，好了再慢慢加回来。',
    ]
  if (!late.length || (!early.length && now.from !== now.to))
    return [`${late.length ? then.name : now.name}没有跑步记录，差的就在这里。`, '为什么没跑，你比记录清楚。']
  // 那场为什么那么慢: of one run how it went
  const ran = now.from === now.to ? late.at(-1) : undefined
  if (ran && /慢|差|崩|累|掉/.test(asked.text)) {
    const [halves = `那次${runInWords(ran)}。`] = halvesTold(ran)
    return [halves, '再往里，是天气、睡眠还是腿没歇够，记录里看不出来。']
  }
  // Days in a row without a run say more than any count.
  const [gap, since] = longestGap(
    runsMeant(teller, { ...asked, periods: [] }).map(({ day }) => day),
    now,
  )
  const isLess = total(late, kmOf) < total(early, kmOf)
  if (isLess && gap >= LONG_GAP)
    return [
      `中间${gap}天没跑，从${dayText(since, today)}起；${now.name}${kmText(total(late, kmOf))}，${then.name}${kmText(total(early, kmOf))}。`,
      `${now.name}跑了${late.length}次，${then.name}${early.length}次。`,
    ]
  const longest = (runs: readonly Run[]) => Math.max(...runs.map(kmOf))
  const [times, length] = [late.length - early.length, longest(late) - longest(early)]
  const change = total(late, kmOf) - total(early, kmOf)
  const isTimes = times && Math.sign(times) === Math.sign(change)
  const hurt = teller.isOwn && change < 0 ? injuryWithin(teller, now) : undefined
  return [
    isTimes
      ? `${now.name}${times > 0 ? '多' : '少'}跑了${Math.abs(times)}次：${late.length}次，${then.name}${early.length}次。`
      : `次数差不多，差在每次的长短：${now.name}最长${kmText(longest(late))}，${then.name}${kmText(longest(early))}。`,
    ...(isTimes && Math.abs(length) > 3
      ? [`最长的一次也${length > 0 ? '长' : '短'}了${kmText(Math.abs(length))}。`]
      : []),
    hurt
      ? `那段时间你记着${hurt.bodySite.split(' · ')[0]}的伤。`
      : '再往深里的原因，忙还是累，记录里看不出来。',
  ]
}

// ---- Beside what is usual ----

const USUAL_DAYS = 84
const FEWEST = 6
/** A fifth more or less is felt. */
const FELT = 0.2

const LEVELS: Partial<Record<Measure, readonly [less: string, same: string, more: string]>> = {
  pace: ['比平时慢', '跟平时差不多', '比平时快'],
  heart: ['不高，比平时还低', '不高，跟平时差不多', '比平时高'],
}
const AMOUNT_LEVELS = ['比平时少', '跟平时差不多', '比平时多'] as const

/** What it is beside the twelve weeks before; null where too little is known */
export function besideUsual(
  teller: Teller,
  asked: FigureAsked,
  runs: readonly Run[],
): { level: string; usual: string } | null {
  const { today } = teller.glance
  const { measure, sport, periods } = asked
  const [only] = runs
  const period = periods[0] ?? (runs.length === 1 ? { from: only!.day, to: only!.day } : undefined)
  if (!period || !only) return null
  const since = shiftDateKey(period.from, -USUAL_DAYS)
  const before = runsMeant(
    teller,
    { ...asked, isMain: false },
    { from: since, to: shiftDateKey(period.from, -1) },
  )
  const isOne = runs.length === 1
  const isOfRun = measure === 'pace' || measure === 'heart' || measure === 'cadence'
  // A tempo run is measured by other tempo runs.
  const alike =
    isOne && isOfRun ? before.filter(({ entry }) => entry.intensity === only.entry.intensity) : before
  if (alike.length < FEWEST) return null
  const levelOf = (change: number, least: number, names = LEVELS[measure] ?? AMOUNT_LEVELS) =>
    names[change > least ? 2 : change < -least ? 0 : 1]
  if (measure === 'pace')
    return {
      level: levelOf(paceOfAll(alike) - paceOfAll(runs), 5),
      usual: `同样的课你平时${paceText(paceOfAll(alike))}。`,
    }
  if (isOfRun)
    return {
      level: levelOf((heartOf(runs) ?? 0) - (heartOf(alike) ?? 0), 4),
      usual: `同样的课你平时${measured[measure](alike, sport)}。`,
    }
  const valueOf = measure === 'time' || sport === 'STRENGTH' ? secondsOf : kmOf
  const textOf = valueOf === kmOf ? kmText : timeText
  if (isOne && period.from === period.to) {
    const usual = total(alike, valueOf) / alike.length
    return {
      level: levelOf(valueOf(only) / usual - 1, FELT),
      usual: `你平时一次${textOf(usual)}。`,
    }
  }
  const to = 'to' in period && period.to < today ? period.to : today
  const days = lengthOf({ from: period.from, to })
  const daily = total(alike, valueOf) / USUAL_DAYS
  const isMonth = days > 10
  return {
    level: levelOf(total(runs, valueOf) / (daily * days) - 1, FELT),
    usual: `你平时一${isMonth ? '个月' : '周'}${textOf(daily * (isMonth ? 30.44 : 7))}。`,
  }
}

export function judgedTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const isNamed = asked.periods.length > 0 || asked.isThis || asked.kind !== null
  const isOfDay = asked.periods[0]?.of === 'day'
  // 昨天那 13 公里算快吗 is beside all runs, not only those of 13 km.
  const meant = isNamed
    ? { ...asked, km: isOfDay ? null : asked.km }
    : { ...asked, periods: [currentOf('days', today)] }
  const all = runsMeant(teller, meant)
  // Without a time the last of its kind
  const runs = meant.periods.length || !all.length ? all : all.slice(-1)
  if (!runs.length) return [`${teller.name}${whenOf(meant)}没有记录，比不了。`]
  const when = meant.periods.length ? whenOf(meant) : dayText(runs[0]!.day, today)
  const said = `${teller.name}${when}${measured[asked.measure](runs, asked.sport)}`
  const beside = besideUsual(teller, meant, runs)
  return beside
    ? [`${said}，${beside.level}。`, beside.usual]
    : [`${said}。`, '以前的记录还少，没有平时可以比。']
}
