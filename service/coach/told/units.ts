import { sumOf } from '../../../src/lib/checks.ts'
import {
  addMonths,
  daysBetween,
  mondayOf,
  shiftDateKey,
  weekdayIndex,
  type DateKey,
} from '../../../src/lib/time.ts'
import { weekdayName } from '../../../src/training/format.ts'
import { lengthOf, type Period } from '../../figures/periods.ts'
import type { Run } from '../../figures/glance.ts'
import { dayText, numberIn, paceText, shortNumber, tableOf } from '../../figures/words.ts'
import { isHard, isRace, repsOf } from '../../figures/which-run.ts'
import { injuriesOf } from '../../body/injuries.ts'
import { OF_WEEKS, type FigureAsked, type Measure, type Unit } from '../reading/figure.ts'
import {
  heartOf,
  highestHeart,
  KIND_NAMES,
  kmOf,
  kmText,
  measured,
  nameOf,
  paceOfAll,
  rankText,
  runInWords,
  secondsOf,
  timeText,
  total,
  whenOf,
} from './amounts.ts'
import { compareTold, currentOf, otherOf, sidesOf } from './beside.ts'
import { runsMeant, type Teller } from './runs.ts'
import { halvesTold, setsTold } from './splits.ts'

/** Weeks, months and years: the most, the usual, and why it was less */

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

/** 一般几月份跑得最少: each month of the year on average, only whole ones, those without a run too */
function seasonTold({ name, glance: { today } }: Teller, asked: FigureAsked, runs: readonly Run[]): string[] {
  const kmIn = new Map(inUnits(runs, KEYS.month).map(({ key, km }) => [key, km]))
  const months: { month: string; km: number }[] = []
  for (let key = addMonths(runs[0]!.day.slice(0, 7), 1); key < today.slice(0, 7); key = addMonths(key, 1))
    months.push({ month: key.slice(5), km: kmIn.get(key) ?? 0 })
  const means = [...new Set(months.map(({ month }) => month))].map((month) => {
    const own = months.filter((one) => one.month === month)
    return { month: `${Number(month)}月`, km: sumOf(own.map(({ km }) => km)) / own.length, years: own.length }
  })
  const [top, next] = means.sort((a, b) => (asked.isLeast ? a.km - b.km : b.km - a.km)).slice(asked.rank - 1)
  if (!top || means.length < 12) return [`${name}记录还不满一年，看不出哪个月份多。`]
  return [
    `${name}${top.month}跑得${rankText(asked.isLeast ? '最少' : '最多', asked.rank)}，${top.years > 1 ? `${top.years}年平均` : ''}${kmText(top.km)}。`,
    ...(next ? [`其次是${next.month}，${kmText(next.km)}。`] : []),
  ]
}

/** 哪个月歇得最多: by the days without a run, of what is over */
function restMostTold(teller: Teller, asked: FigureAsked, runs: readonly Run[], unit: Unit): string[] {
  const { today } = teller.glance
  const days = new Set(runs.map(({ day }) => day))
  const free = new Map<string, number>()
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

export function topTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const { isLeast, periods, text, rank } = asked
  const runs = periods[1]
    ? periods.flatMap((period) => runsMeant(teller, asked, period))
    : runsMeant(teller, asked)
  if (asked.isOfSeason && !periods.length) return seasonTold(teller, asked, runs)
  const isByWeekday = /周几|哪天.*(一周|每周)/.test(text)
  const unit = periods[1]?.of === 'year' ? 'year' : (asked.unit ?? 'month')
  if (/歇|休息|停/.test(text) && unit !== 'day') return restMostTold(teller, asked, runs, unit)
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
  // 一般周几跑
  if (isByWeekday && !/最|多|少/.test(text)) {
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

export const WEEKS_OFTEN = /一?周[跑练]了?满?(\d+|[两三四五六七八])次.{0,4}[几多]少?个?周/

/** 有几个月超过 200 公里 */
export function overTold(teller: Teller, given: FigureAsked): string[] {
  const [, often] = WEEKS_OFTEN.exec(given.text) ?? []
  if (often) return weeksOftenTold(teller, given, numberIn(often))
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
  const ofLate = runs.filter(({ day }) => day > shiftDateKey(today, -3 * LATE_DAYS))
  // Of races there are few.
  const late = periods.length ? runs : ofLate.length < 3 ? [] : ofLate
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
    (!asked.unit && (kind !== null || measure !== 'km' || /[每一单]次|每趟/.test(text)))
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

// ---- Why it was less ----

export const injuryWithin = ({ glance, userId }: Teller, { from, to }: Period) =>
  injuriesOf(glance.world, userId).find(
    ({ startedOn, recoveredOn }) => startedOn <= to && (!recoveredOn || recoveredOn >= from),
  )

const LONG_GAP = 5
/** Less than this nobody feels. */
const NEARLY = 0.95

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

/** 昨天为什么跑那么慢: what it was, and how it went */
function whyRunTold(teller: Teller, asked: FigureAsked, run: Run): string[] {
  // 昨天心率怎么那么高: first whether it was
  if (asked.measure === 'heart') return judgedTold(teller, asked)
  const name = nameOf(run, teller.glance.today)
  const [halves = `那次${runInWords(run)}。`] = halvesTold(run)
  const reps = repsOf(run)
  if (reps.length && /慢/.test(asked.text)) {
    const pace = total([run], secondsOf) / total([run], kmOf)
    const seconds = sumOf(reps.map(({ durationS }) => durationS))
    const metres = sumOf(reps.map(({ distanceM }) => distanceM))
    return [
      `不慢，${name}里${reps.length}组平均${paceText((seconds * 1000) / metres)}。`,
      `整趟${paceText(pace)}，是把热身和组间慢跑也算进去了。`,
    ]
  }
  const beside = isRace(run) ? null : besideUsual(teller, { ...asked, measure: 'pace' }, [run])
  if (beside && !beside.level.includes('慢') && /慢/.test(asked.text))
    return [`其实不慢，${name}平均${paceText(run.entry.paceSecondsPerKm)}，${beside.level}。`, beside.usual]
  return [halves, `${beside?.usual ?? ''}是天气、睡眠还是腿没歇够，记录里看不出来。`]
}

/** 上周为什么少了: how often and how far, beside the time before it */
export function whyTold(teller: Teller, given: FigureAsked): string[] {
  // A week without a run of 10 km is no week without a run.
  const asked = { ...given, km: null, isAtLeast: false }
  const { today } = teller.glance
  const [only] = asked.periods
  const [now, then] =
    asked.periods.length > 1
      ? sidesOf(asked, today)
      : ([only ?? currentOf('week', today), otherOf(only ?? currentOf('week', today), today)] as const)
  // 怎么比秋天还慢 may not even be so.
  if (asked.periods.length > 1 && (asked.measure === 'pace' || asked.measure === 'heart'))
    return compareTold(teller, asked)
  const [late, early] = [now, then].map((one) => runsMeant(teller, asked, one)) as [Run[], Run[]]
  const rests =
    teller.isOwn && !late.length && !asked.kind && !asked.km ? injuryWithin(teller, now) : undefined
  if (rests)
    return [
      `${now.name}没有跑步记录，${rests.bodySite.split(' · ')[0]}的伤从${dayText(rests.startedOn, today)}记到现在。`,
      '没跑是对的，好了再慢慢加回来。',
    ]
  if (!late.length || (!early.length && now.from !== now.to))
    return [
      `${late.length ? then.name : now.name}没有${asked.kind ? KIND_NAMES[asked.kind] : '跑步'}的记录，差的就在这里。`,
      '为什么没跑，你比记录清楚。',
    ]
  const ran = now.from === now.to ? late.at(-1) : undefined
  if (ran) return whyRunTold(teller, asked, ran)
  // 为什么这两周心率高: first whether it is
  if (asked.measure === 'heart' || asked.measure === 'pace') return judgedTold(teller, asked)
  // Days in a row without a run say more than any count.
  const [gap, since] = longestGap(
    runsMeant(teller, { ...asked, periods: [] }).map(({ day }) => day),
    now,
  )
  const isLess = total(late, kmOf) < total(early, kmOf)
  // 2022 怎么那么少: it may not have been less.
  const ratio = total(late, kmOf) / total(early, kmOf)
  const [, claimed] = /(多|少)(?!少)/.exec(asked.text.replace(/多少/g, '')) ?? []
  const isOfLike = now.of === then.of && now.to < today && !asked.kind
  if (isOfLike && ((claimed === '少' && ratio > NEARLY) || (claimed === '多' && ratio < 1 / NEARLY)))
    return [
      `其实不${claimed}，${now.name}${kmText(total(late, kmOf))}，${then.name}${kmText(total(early, kmOf))}。`,
    ]
  if (isLess && gap >= LONG_GAP)
    return [
      `中间${gap}天没跑，从${dayText(since, today)}起；${now.name}${kmText(total(late, kmOf))}，${then.name}${kmText(total(early, kmOf))}。`,
      `${now.name}跑了${late.length}次，${then.name}${early.length}次。`,
    ]
  const longest = (runs: readonly Run[]) => Math.max(0, ...runs.map(kmOf))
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
  // 跑得怎么样 of one run is about its pace.
  const isOfHow = runs.length === 1 && meant.measure === 'km' && /怎么样|如何/.test(asked.text)
  if (isOfHow && asked.sport === 'RUN') {
    const [run] = runs as [Run]
    return repsOf(run).length
      ? setsTold(teller, {
          ...meant,
          periods: [{ from: run.day, to: run.day, name: when, of: 'day' }],
          text: '',
        })
      : judgedTold(teller, { ...meant, measure: 'pace' })
  }
  const said = `${teller.name}${when}${measured[asked.measure](runs, asked.sport)}`
  const [only] = runs
  const isOfPeak = /最高|[冲飙]到/.test(asked.text) && isHard(only!)
  if (asked.measure === 'heart' && runs.length === 1 && (isRace(only!) || isOfPeak))
    return [
      `正常，${isRace(only!) ? '比赛' : '强度课'}里就会这么高。`,
      `${said}，最高到${highestHeart(only!)}。`,
    ]
  const beside = besideUsual(teller, meant, runs)
  return beside
    ? [`${said}，${beside.level}。`, beside.usual]
    : [`${said}。`, '以前的记录还少，没有平时可以比。']
}
