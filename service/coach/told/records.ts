import { daysBetween, mondayOf, shiftDateKey, zonedTimeOfDay } from '../../../src/lib/time.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { runOf, type Run } from '../../figures/glance.ts'
import { isEasy, isRace, isRaceNamed, repsOf } from '../../figures/which-run.ts'
import { dayText, numberIn, paceText } from '../../figures/words.ts'
import { openInjuries } from '../../figures/body.ts'
import { kilometresOf } from '../../figures/runs.ts'
import { zoneOf } from '../../people.ts'
import { lengthOf, type Period } from '../../figures/periods.ts'
import { dayOf } from '../../runs/activity.ts'
import {
  AFTER,
  ALL_RUNS,
  DAYS_IN,
  OF_WEEKS,
  type FigureAsked,
  type Measure,
  type Sport,
} from '../reading/figure.ts'
import {
  amountOf,
  countText,
  DID,
  distanceText,
  heartOf,
  highestHeart,
  isByDistance,
  KIND_NAMES,
  kmOf,
  kmText,
  measured,
  nameOf,
  ONE,
  paceOfAll,
  runInWords,
  secondsOf,
  timeText,
  total,
  whenOf,
} from './amounts.ts'
import { compareTold } from './beside.ts'
import { companyTold, progressTold, reachTold, routeTold, shareTold, weatherTold } from './around.ts'
import { bestTold, fastestRepTold } from './bests.ts'
import { racesTold } from './races.ts'
import { fasterTold, firstTold, formerTold, lastTold, mostTold, whenTold } from './ranked.ts'
import { lastIfMeant, runsMeant, within, type Teller } from './runs.ts'
import { setsTold, splitsTold } from './splits.ts'
import { alikeTold } from './alike.ts'
import {
  besideUsual,
  eachTold,
  injuryWithin,
  judgedTold,
  overTold,
  topTold,
  whyTold,
  WEEKS_OFTEN,
} from './units.ts'

/** Figures from the records: of any time, any training, and whatever of it is asked for */

export { kmText } from './amounts.ts'

const LATE = 28

type Telling = (teller: Teller, asked: FigureAsked) => string[]

// ---- How much, how often ----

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

const judged = (teller: Teller, asked: FigureAsked, runs: readonly Run[]) =>
  asked.isJudged && teller.isOwn ? besideUsual(teller, asked, runs) : null

function oneTold(teller: Teller, asked: FigureAsked, run: Run): string[] {
  const { sport, measure, periods, text } = asked
  const when = `${teller.name}${nameOf(run, teller.glance.today)}`
  const verdict = judged(teller, asked, [run])
  const isRaced = asked.isJudged && measure === 'heart' && isRace(run)
  const level = isRaced ? '，高，比赛就该这样' : verdict ? `，${verdict.level}` : ''
  const usual = verdict ? [verdict.usual] : []
  if (measure === 'heart' && /平均还是最高|最高还是平均/.test(text))
    return [`平均${Math.round(run.entry.heartRate ?? 0)}，最高到${highestHeart(run)}。`, `说的是${when}。`]
  if (measure === 'heart' && /最[高大]|到(了)?多高|[冲飙]到/.test(text)) {
    const most = highestHeart(run)
    if (most) return [`${when}心率最高到${most}。`, `平均${Math.round(run.entry.heartRate ?? 0)}。`]
  }
  if (measure === 'km' || sport === 'STRENGTH')
    return [
      `${periods[0]?.from === run.day ? `${teller.name}${whenOf(asked)}` : when}${DID[sport]}了${runInWords(run, sport)}${level}。`,
      ...usual,
    ]
  return [
    `${when}${measured[measure]([run], sport)}${level}。`,
    ...usual,
    `那次${runInWords(run, sport, measure)}。`,
    ...(measure === 'heart' && !verdict && teller.isOwn && isEasy(run) && !repsOf(run).length
      ? ['不高，轻松跑就该是这样。']
      : []),
  ]
}

/** What is no sum changes with the years: without a time it is that of these weeks. */
const isOfLate = new Set<Measure>(['pace', 'heart', 'cadence'])

function sumTold(teller: Teller, given: FigureAsked): string[] {
  const { today } = teller.glance
  const late: Period = { from: shiftDateKey(today, 1 - LATE), to: today, name: '最近四周', of: 'days' }
  const isNow =
    isOfLate.has(given.measure) &&
    !given.periods.length &&
    !given.isThis &&
    !/历史|有记录|一直/.test(given.text) &&
    runsMeant(teller, given, late).length > 0
  const asked = isNow ? { ...given, periods: [late] } : given
  const { sport, measure, periods } = asked
  if (periods.length > 1 && /加起来|合计|一共|总共/.test(asked.text)) {
    const all = periods.flatMap((one) => runsMeant(teller, asked, one))
    const each = periods.map((one) => `${one.name}${amountOf(runsMeant(teller, asked, one), sport)}`)
    return [
      `${teller.name}加起来${measured[measure](all, sport)}，${countText(all, sport)}。`,
      `${each.join('，')}。`,
    ]
  }
  if (periods.length === 2 && /哪/.test(asked.text)) return compareTold(teller, asked)
  if (periods.length > 1)
    return [
      `${teller.name}${periods
        .map((one) => {
          const runs = runsMeant(teller, asked, one)
          return `${one.name}${runs.length ? measured[measure](runs, sport) : '没有记录'}`
        })
        .join('，')}。`,
    ]
  const runs = runsMeant(teller, asked)
  const [period] = periods
  const isOfYear = period?.of === 'year'
  if (runs.length === 1 && !isOfYear) return oneTold(teller, asked, runs.at(-1)!)
  // In January a year's kilometres are whole ones too.
  const isWhole = isOfYear && measure === 'km' && isByDistance(sport)
  const first = isWhole
    ? `${DID[sport]}了${Math.round(total(runs, kmOf))}公里`
    : measured[measure](runs, sport)
  const rest = measure === 'km' || !isByDistance(sport) ? [] : [amountOf(runs, sport)]
  // 最近几次长跑心率都多少
  if (
    /都|每次|分别|各/.test(asked.text) &&
    !/一共|总|加起来/.test(asked.text) &&
    measure !== 'km' &&
    runs.length < MOST_LISTED
  )
    return [
      `${teller.name}${runs.map((run) => `${dayText(run.day, today)}${measured[measure]([run], sport).replace(/^平均(心率)?/, '')}`).join('，')}。`,
      `合起来${measured[measure](runs, sport)}。`,
    ]
  const verdict = judged(teller, asked, runs)
  const said = [first, ...rest, countText(runs, sport), ...(verdict ? [verdict.level] : [])]
  return [
    `${teller.name}${whenOf(asked)}${said.join('，')}。`,
    ...(verdict ? [verdict.usual] : beside(runs, asked, teller)),
  ]
}

const isOfUnits = ({ turn, km, text }: FigureAsked) =>
  turn === 'count' &&
  (WEEKS_OFTEN.test(text) ||
    OF_WEEKS.test(text) ||
    (km !== null && km > 42.195 && /[几多少]+个?[月周]/.test(text)))

/** 跑进 4 分配速的有几公里 */
function fastKilometresTold(teller: Teller, asked: FigureAsked, pace: number): string[] {
  const { today } = teller.glance
  const runs = runsMeant(teller, { ...asked, fasterThan: null }).map((run) => ({
    run,
    fast: kilometresOf(run).filter((one) => one.pace !== null && one.pace < pace).length,
  }))
  const count = runs.reduce((all, { fast }) => all + fast, 0)
  const last = runs.filter(({ fast }) => fast).at(-1)
  return last
    ? [
        `${teller.name}${whenOf(asked)}有${count}公里跑进${paceText(pace)}。`,
        `最近一次是${nameOf(last.run, today)}，${last.fast}公里。`,
      ]
    : [`${teller.name}${whenOf(asked)}还没有哪一公里跑进${paceText(pace)}。`]
}

function countTold(teller: Teller, asked: FigureAsked): string[] {
  if (asked.fasterThan && /[几多少]+公里/.test(asked.text))
    return fastKilometresTold(teller, asked, asked.fasterThan)
  const { sport, km, kind, text } = asked
  if (isOfUnits(asked)) return overTold(teller, asked)
  const all = runsMeant(teller, asked)
  // 西岭越野 is that one, and no other run through the hills.
  const named = kind === 'race' || kind === 'trail' ? all.filter((run) => isRaceNamed(run, text)) : []
  const runs = named.length ? named : all
  const { today } = teller.glance
  const isListed = runs.length <= 6 && (km || kind)
  const timeOf = ({ entry }: Run) =>
    kind === 'race' ? formatClockDuration(entry.durationSeconds) : kmText(entry.distanceKm ?? 0)
  const list = runs.map((run) => `${dayText(run.day, today)} ${timeOf(run)}`).join('，')
  const days = new Set(runs.map(({ day }) => day)).size
  const heart = asked.heartOver ? `平均心率过${asked.heartOver}的` : ''
  const pace = asked.fasterThan ? `平均快过${paceText(asked.fasterThan)}的` : heart
  const length = km ? `${kmText(km)}${asked.isAtLeast ? '以上' : ''}的` : pace
  const did =
    kind === 'race'
      ? km
        ? `跑了${runs.length}场${distanceText(km)}`
        : `比赛了${runs.length}场`
      : kind
        ? `跑了${runs.length}次${KIND_NAMES[kind]}`
        : /[几多少]+天/.test(text) && !/次|趟|回/.test(text)
          ? `${DID[sport]}了${days}天`
          : `${length}${DID[sport]}了${countText(runs, sport)}`
  return [
    `${teller.name}${whenOf(asked)}${did}${isListed || kind === 'race' ? '' : `，${amountOf(runs, sport)}`}。`,
    ...(isListed
      ? [`${list}。`]
      : kind === 'race'
        ? [`最近一场是${nameOf(runs.at(-1)!, today)}，${timeOf(runs.at(-1)!)}。`]
        : beside(runs, asked, teller)),
  ]
}

function didTold(teller: Teller, asked: FigureAsked): string[] {
  const runs = runsMeant(teller, asked)
  const { sport, periods } = asked
  const last = runs.at(-1)!
  if (runs.length === 1)
    return [`${DID[sport]}了，${nameOf(last, teller.glance.today)}，${runInWords(last, sport)}。`]
  return [
    `${DID[sport]}${periods.length ? '了' : '过'}，${whenOf(asked)}${countText(runs, sport)}，${amountOf(runs, sport)}。`,
    `最近一次是${nameOf(last, teller.glance.today)}，${runInWords(last, sport)}。`,
  ]
}

// ---- What was done ----

const MOST_LISTED = 10
const USUALLY_LISTED = 5

/** All sports, unless one is named */
const activitiesMeant = (teller: Teller, asked: FigureAsked): Run[] => {
  const isAny = asked.sport === 'RUN' && !asked.kind && !asked.km && !/跑/.test(asked.text)
  const [period] = asked.periods
  return isAny
    ? teller.activities.filter((one) => !period || within(period)({ day: dayOf(one) })).map(runOf)
    : runsMeant(teller, asked)
}

function whatTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const all = activitiesMeant(teller, asked)
  const isLast = !asked.periods.length && /上一?[次堂节]|最[近后]一[次堂]/.test(asked.text)
  const runs = all.slice(-(asked.last ?? (isLast ? 1 : asked.periods.length ? MOST_LISTED : USUALLY_LISTED)))
  const told = (run: Run) =>
    `${run.entry.name}，${runInWords(run, run.entry.distanceKm ? 'RUN' : 'STRENGTH')}`
  const days = new Set(runs.map(({ day }) => day))
  if (days.size === 1)
    return [
      `${teller.name}${dayText(runs[0]!.day, today)}是${told(runs[0]!)}。`,
      ...runs.slice(1).map((run) => `还有${told(run)}。`),
    ]
  const list = runs.map((run) => {
    const km = run.entry.distanceKm ? kmText(run.entry.distanceKm) : ''
    const isOther = km && (asked.measure === 'pace' || asked.measure === 'heart')
    const amount = isOther ? `${km}，${measured[asked.measure]([run], 'RUN')}` : km
    return `- ${dayText(run.day, today)} ${run.entry.name}${amount && `，${amount}`}`
  })
  const when = asked.periods[0]?.name ?? '最近'
  return [
    `${teller.name}${when}${all.length > runs.length && asked.periods.length ? `一共${all.length}次，最后${runs.length}次是` : `${runs.length}次`}：`,
    list.join('\n'),
  ]
}

// ---- Days without, days in a row ----

function longestRest(days: readonly string[]): [length: number, from: string] {
  let [most, from] = [0, days[0] ?? '']
  for (let place = 1; place < days.length; place++) {
    const length = daysBetween(days[place - 1]!, days[place]!) - 1
    if (length > most) [most, from] = [length, shiftDateKey(days[place - 1]!, 1)]
  }
  return [most, from]
}

function restTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const isOfRuns = /跑/.test(asked.text)
  const all = isOfRuns
    ? runsMeant(teller, { ...ALL_RUNS }).map(({ day }) => day)
    : teller.activities.map(dayOf)
  // 为啥断的
  const [then] = asked.periods
  if (then && /为[什啥]|咋回事|怎么回事/.test(asked.text)) {
    const hurt = teller.isOwn ? injuryWithin(teller, then) : undefined
    return [
      hurt
        ? `那几天你记着${hurt.bodySite.split(' · ')[0]}的伤。`
        : '看不出来，那几天没有记伤病，为什么停你比记录清楚。',
    ]
  }
  const isWhether = /[停断歇]过/.test(asked.text)
  if (isWhether || /最[长久多]/.test(asked.text)) {
    const [period] = asked.periods
    const [length, from] = longestRest(period ? all.filter((day) => within(period)({ day })) : all)
    const until = shiftDateKey(from, length - 1)
    if (length && asked.text.startsWith('什么时候'))
      return [`${dayText(from, today)}到${dayText(until, today)}。`]
    if (!length) return [`${teller.name}${whenOf(asked)}没有歇过，天天都${isOfRuns ? '跑' : '练'}了。`]
    return [
      `${isWhether && length > 6 ? '停过，' : ''}${teller.name}${whenOf(asked)}最长停过${length}天，${dayText(from, today)}到${dayText(until, today)}。`,
    ]
  }
  const [after] = asked.periods
  if (after?.name === AFTER) {
    const next = all.find((day) => day >= after.from)
    const length = daysBetween(after.from, next ?? today)
    return [
      length
        ? `${teller.name}歇了${length}天${next ? `，${dayText(next, today)}又练了` : '，到今天'}。`
        : '第二天就练了，没有歇。',
    ]
  }
  const current = all.length ? Math.max(0, daysBetween(all.at(-1)!, today) - 1) : 0
  // 我两天没跑了吧
  if (!asked.periods.length && /([\d一两二三四五六七])天没[跑练]/.test(asked.text))
    return [
      current
        ? `${current}天没${isOfRuns ? '跑' : '练'}了，上一次是${dayText(all.at(-1)!, today)}。`
        : `没有，${dayText(all.at(-1)!, today)}刚${isOfRuns ? '跑' : '练'}过。`,
    ]
  // 停跑几天了
  if (
    !asked.periods.length &&
    /[停歇休息跑练]+了?(有)?[几多少]+天了|停了(有)?(几|多少)天|停跑多久/.test(asked.text) &&
    current > 0
  )
    return [
      `${teller.name}${current}天了，上一次${isOfRuns ? '跑' : '练'}是${dayText(all.at(-1)!, today)}。`,
      ...(current > 6 ? ['回来头几次减半，先慢跑。'] : []),
    ]
  if (/上一?[次回]|最近一次/.test(asked.text)) {
    // 上次歇这么久: as long as this time, and not this time
    const isAsLong = /这么[久长]/.test(asked.text)
    const least = isAsLong
      ? Math.max(2, current)
      : numberIn(/([\d一两二三四五六七])天/.exec(asked.text)?.[1]) || 1
    // Today isn't over yet.
    const days = [...new Set(isAsLong ? all : [...all, today])]
    for (let place = days.length - 1; place > 0; place--) {
      const length = daysBetween(days[place - 1]!, days[place]!) - 1
      const from = shiftDateKey(days[place - 1]!, 1)
      if (length >= least)
        return [`${teller.name}上次歇是${dayText(from, today)}${length > 1 ? `起，歇了${length}天` : ''}。`]
    }
  }
  const [period = { from: shiftDateKey(today, 1 - LATE), to: today, name: '最近四周' }] = asked.periods
  const to = period.to < today ? period.to : today
  const days = new Set(all.filter((day) => day >= period.from && day <= to))
  const free = Array.from({ length: daysBetween(period.from, to) + 1 }, (_, place) =>
    shiftDateKey(period.from, place),
  ).filter((day) => !days.has(day) && (day < today || period.from === today))
  const did = isOfRuns ? '跑' : '练'
  const isStillOpen = to === today && period.from < today && !days.has(today)
  return [
    free.length
      ? `${teller.name}${period.name}${free.length}天没有${did}，${did}了${days.size}天。`
      : `${teller.name}${period.name}一天都没歇，${days.size}天都${did}了。`,
    ...(free.length && free.length <= MOST_LISTED
      ? [
          `没${did}的是${free.map((day) => dayText(day, today)).join('、')}。${isStillOpen ? `今天还没${did}。` : ''}`,
        ]
      : []),
  ]
}

/** 连续几周没断过了 */
function weeksTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const weeks = new Set(
    runsMeant(teller, { ...ALL_RUNS, periods: asked.periods }).map(({ day }) => mondayOf(day)),
  )
  const last = weeks.has(mondayOf(today)) ? mondayOf(today) : shiftDateKey(mondayOf(today), -7)
  let count = 0
  while (weeks.has(shiftDateKey(last, -7 * count))) count++
  const from = shiftDateKey(last, 7 - 7 * count)
  return count
    ? [`${teller.name}连着${count}周每周都跑了，从${dayText(from, today)}那周算起。`]
    : ['上周和这周都没有跑步的记录，断着呢。']
}

function streakTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  if (/周/.test(asked.text) && !/天|最长|最多/.test(asked.text)) return weeksTold(teller, asked)
  const days = new Set(runsMeant(teller, { ...ALL_RUNS, periods: asked.periods }).map(({ day }) => day))
  let [best, end, length, before] = [0, '', 0, '']
  for (const day of days) {
    length = before && shiftDateKey(before, 1) === day ? length + 1 : 1
    if (length > best) [best, end] = [length, day]
    before = day
  }
  const longest = `最长连着跑了${best}天，到${dayText(end, today)}为止。`
  if (/最长|最多|有没有|过/.test(asked.text))
    return [/有没有|吗/.test(asked.text) && best > 6 ? `有，${longest}` : longest]
  const last = days.has(today) ? today : shiftDateKey(today, -1)
  let current = 0
  while (days.has(shiftDateKey(last, -current))) current++
  return current
    ? [
        `到${dayText(last, today)}连着跑了${current}天。`,
        ...(current > 6 ? ['[做：这两天歇一天]，腿长在歇的时候。'] : [longest]),
      ]
    : ['现在没有连着跑，昨天和今天都没有记录。', longest]
}

// ---- The time of day ----

/** Half of them begin earlier, half later. */
function clockTold(teller: Teller, asked: FigureAsked): string[] {
  const runs = lastIfMeant(runsMeant(teller, asked), asked)
  const { glance, userId, name } = teller
  const zone = zoneOf(glance.world, userId)
  const clockAt = (moment: number) => zonedTimeOfDay(moment, zone).slice(0, 5)
  if (runs.length === 1 || asked.isThis) {
    const { entry } = runs.at(-1)!
    const end = clockAt(entry.startedAt + (entry.durationSeconds ?? 0) * 1000)
    const start = clockAt(entry.startedAt)
    return [
      /完|结束/.test(asked.text)
        ? `${name}${nameOf(runs.at(-1)!, glance.today)}${end}跑完，${start}开始的。`
        : `${name}${nameOf(runs.at(-1)!, glance.today)}是${start}开始的，${end}跑完。`,
    ]
  }
  const late = asked.periods.length ? runs : runs.slice(-100)
  // 晚上跑的配速快点不
  if (asked.measure === 'pace' || asked.measure === 'heart') {
    const parts = [
      { part: '早上', own: late.filter(({ entry }) => entry.clock < '12') },
      { part: '下午和晚上', own: late.filter(({ entry }) => entry.clock >= '12') },
    ].filter(({ own }) => own.length)
    const { measure } = asked
    const valueOf = (own: readonly Run[]) => (measure === 'pace' ? paceOfAll(own) : -(heartOf(own) ?? 0))
    const [top, ...others] = parts.sort((a, b) => valueOf(a.own) - valueOf(b.own))
    const told = ({ part, own }: (typeof parts)[number]) => `${part}${measured[measure](own, asked.sport)}`
    return [
      `${top!.part}${measure === 'pace' ? '快' : '高'}：${[top!, ...others].map(told).join('，')}。`,
      '里面快课慢课都有，只能粗看。',
    ]
  }
  // 我一般都几点出去跑
  if (/几点/.test(asked.text) && !/最/.test(asked.text)) {
    const hours = new Map<number, number>()
    for (const { entry } of late) {
      const hour = Number(entry.clock.slice(0, 2))
      hours.set(hour, (hours.get(hour) ?? 0) + 1)
    }
    const [most, next] = [...hours].sort(([, a], [, b]) => b - a)
    const told = ([hour, times]: [number, number]) =>
      `${hour < 11 ? '早上' : hour < 13 ? '中午' : hour < 18 ? '下午' : '晚上'}${hour > 12 ? hour - 12 : hour}点多，${times}次`
    return [`${name}多半是${told(most!)}。`, ...(next ? [`其次是${told(next)}。`] : [])]
  }
  const sorted = [...late].sort((a, b) => a.entry.clock.localeCompare(b.entry.clock))
  const [first, last] = [sorted[0]!, sorted.at(-1)!]
  const morning = late.filter(({ entry }) => entry.clock < '12').length
  const evening = late.length - morning
  const edges = `最早${first.entry.clock}，${dayText(first.day, glance.today)}；最晚${last.entry.clock}，${dayText(last.day, glance.today)}。`
  if (/最[早晚]/.test(asked.text)) return [edges]
  // 是不是都是晚上跑的
  const [part] = /(?<=都|全)是?在?(早上|晚上|晨跑|夜跑)/.exec(asked.text) ?? []
  if (part) {
    const [own, other] = /晚|夜/.test(part) ? [evening, morning] : [morning, evening]
    const names = /晚|夜/.test(part) ? ['下午和晚上', '早上'] : ['早上', '下午和晚上']
    return [other ? `不全是，${names[0]}${own}次，${names[1]}${other}次。` : `是，${own}次都是。`, edges]
  }
  if (Math.abs(morning - evening) < late.length / 10)
    return [`${name}早上和晚上差不多，${morning}次和${evening}次。`, edges]
  return [
    `${name}${morning >= evening ? '早上' : '下午和晚上'}跑得多，${late.length}次里${Math.max(morning, evening)}次。`,
    edges,
  ]
}

// ---- All of them ----

const TELLINGS: Record<FigureAsked['turn'], Telling> = {
  sum: sumTold,
  count: countTold,
  did: didTold,
  what: whatTold,
  rest: restTold,
  streak: streakTold,
  each: eachTold,
  top: topTold,
  compare: compareTold,
  most: mostTold,
  faster: fasterTold,
  former: formerTold,
  first: firstTold,
  last: lastTold,
  clock: clockTold,
  best: bestTold,
  race: racesTold,
  splits: splitsTold,
  why: whyTold,
  judge: judgedTold,
  progress: progressTold,
  route: routeTold,
  mates: companyTold,
  weather: weatherTold,
  share: shareTold,
  reach: reachTold,
  sets: setsTold,
  when: whenTold,
  alike: alikeTold,
}
/** They say themselves what is missing. */
const WITHOUT_RUNS = new Set<FigureAsked['turn']>([
  'rest',
  'streak',
  'compare',
  'best',
  'race',
  'why',
  'judge',
  'progress',
  'mates',
  'weather',
  'reach',
  'alike',
])

const OF_SPORTS = new Set<FigureAsked['turn']>(['sum', 'count', 'what', 'did'])

/** They know what to do with several times. */
const OF_SEVERAL = new Set<FigureAsked['turn']>([
  'sum',
  'compare',
  'faster',
  'top',
  'best',
  'why',
  'sets',
  'alike',
])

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
  const what = km
    ? `${distanceText(km)}${isAtLeast ? '以上' : ''}的跑步`
    : `${asked.heartOver ? `平均心率过${asked.heartOver}的` : ''}${kind ? KIND_NAMES[kind] : ONE[sport]}的`
  const others = period && period.from === period.to ? activitiesMeant(teller, { ...ALL_RUNS, periods }) : []
  const instead = others.at(-1)
  const before = period && runsMeant(teller, ALL_RUNS, { from: '2000-01-01', to: period.from }).at(-1)
  return [
    `${teller.name}${whenOf(asked)}没有${what}记录。`,
    ...(instead
      ? [
          `那天是${instead.entry.name}，${runInWords(instead, instead.entry.distanceKm ? 'RUN' : 'STRENGTH')}。`,
        ]
      : before && period.from === period.to
        ? [`在那以前最后一次跑是${nameOf(before, today)}，${runInWords(before)}。`]
        : period && period.to >= today && teller.isOwn && sport === 'RUN' && !asked.place && !asked.hours
          ? ['跑了没同步的话，打开手表的 App 传一次。']
          : []),
  ]
}

/** 上周练了几次，包括力量; 骑车加跑步几小时 */
function sportsTold(teller: Teller, asked: FigureAsked): string[] {
  const each = asked.sports.map((sport) => ({ sport, runs: runsMeant(teller, { ...asked, sport }) }))
  const all = each.flatMap(({ runs }) => runs)
  if (!all.length)
    return [`${teller.name}${whenOf(asked)}没有${each.map(({ sport }) => ONE[sport]).join('和')}的记录。`]
  const [times, hours] = [`${all.length}次`, timeText(total(all, secondsOf))]
  const told = each.map(({ sport, runs }) =>
    runs.length ? `${ONE[sport]}${runs.length}次，${timeText(total(runs, secondsOf))}` : `${ONE[sport]}没有`,
  )
  return [
    `${teller.name}${whenOf(asked)}一共练了${asked.measure === 'time' ? `${hours}，${times}` : `${times}，${hours}`}。`,
    `${told.join('；')}。`,
  ]
}

const BEGINNING = /刚?入坑(那|的时候|时)|刚(开始)?(跑步?|练)(那|的时候|时)|刚开始(那|的时候|时)/

/** 刚跑步那会儿 */
function atFirst(teller: Teller, asked: FigureAsked): FigureAsked {
  const [first] = teller.activities
  if (!first || asked.periods.length || !BEGINNING.test(asked.text)) return asked
  const from = dayOf(first)
  return { ...asked, periods: [{ from, to: shiftDateKey(from, 90), name: '头三个月', of: 'days' }] }
}

/** 上次比赛以来, 赛后: from the day after the race on */
function sinceRace(teller: Teller, asked: FigureAsked): FigureAsked {
  if (!asked.isSinceRace || asked.periods.length) return asked
  const { today } = teller.glance
  const race = runsMeant(teller, { ...ALL_RUNS, kind: 'race', km: asked.km })
    .filter(isRace)
    .at(-1)
  const since: Period | null = race
    ? {
        from: shiftDateKey(race.day, 1),
        to: today,
        name: asked.turn === 'rest' ? AFTER : `${nameOf(race, today)}以后`,
        of: 'days',
      }
    : null
  const turn = asked.turn === 'race' ? 'sum' : asked.turn
  return since ? { ...asked, turn, kind: null, km: null, periods: [since] } : asked
}

/** 练了多久 after a day of weights */
function otherSport(teller: Teller, asked: FigureAsked): Sport | null {
  const sports: Sport[] = ['STRENGTH', 'RIDE', 'SWIM']
  return sports.find((sport) => runsMeant(teller, { ...asked, sport }).length) ?? null
}

const TELLS_RACE = new Set<FigureAsked['turn']>(['best', 'race', 'last', 'when'])

/** 比赛那周总共跑多少 */
function weekOfRace(teller: Teller, asked: FigureAsked): FigureAsked {
  if (!/(赛|半马|全马|马拉松)那一?个?周/.test(asked.text)) return asked
  const races = runsMeant(teller, { ...ALL_RUNS, kind: 'race', km: asked.km, periods: asked.periods })
  const race = races.filter((one) => isRaceNamed(one, asked.text)).at(-1) ?? races.at(-1)
  if (!race) return asked
  const from = mondayOf(race.day)
  const name = `${nameOf(race, teller.glance.today)}那一周`
  const turn = asked.turn === 'count' || asked.turn === 'race' || asked.turn === 'each' ? 'sum' : asked.turn
  return {
    ...asked,
    turn,
    kind: null,
    km: null,
    periods: [{ from, to: shiftDateKey(from, 6), name, of: 'week' }],
  }
}

/** 上次全马赛前三个月: what led up to a race */
function beforeRace(teller: Teller, asked: FigureAsked): FigureAsked {
  const [, count, unit] =
    /(?:赛|马|破\d+那[回次场])(?:之|以)?前的?(\d+|[一两三四五六七八]|半)个?(月|周)/.exec(
      asked.text.replaceAll(/\s/g, ''),
    ) ?? []
  if (!count || !unit) return asked
  const periods = asked.periods.filter(({ of }) => of === 'year')
  const races = runsMeant(teller, { ...ALL_RUNS, kind: 'race', km: asked.km, periods })
  const isMeant = (race: Run) =>
    asked.seconds ? (race.entry.durationSeconds ?? Infinity) < asked.seconds : isRaceNamed(race, asked.text)
  const race = races.find(isMeant) ?? races.at(-1)
  if (!race) return asked
  const length = Math.round((count === '半' ? 0.5 : numberIn(count)) * (unit === '月' ? 30.5 : 7))
  const name = `${nameOf(race, teller.glance.today)}前${count}个${unit}`.replace('个周', '周')
  const period: Period = {
    from: shiftDateKey(race.day, -length),
    to: shiftDateKey(race.day, -1),
    name,
    of: 'days',
  }
  const isEach = /[每各月周]跑量|每个?[月周]|都是/.test(asked.text)
  const turn = isEach ? 'each' : TELLS_RACE.has(asked.turn) ? 'sum' : asked.turn
  return {
    ...asked,
    turn,
    unit: isEach ? (asked.unit ?? 'month') : asked.unit,
    kind: null,
    km: null,
    seconds: null,
    isThis: false,
    periods: [period],
  }
}

const BUILD_UP = 84

/** 从开始备赛到现在: no record says when that was. */
function sincePreparing(teller: Teller, asked: FigureAsked): FigureAsked {
  if (asked.periods.length || !/备赛(以来|到现在|到今天|这段|期间|开始)|开始备赛/.test(asked.text))
    return asked
  const { today } = teller.glance
  const period: Period = {
    from: shiftDateKey(today, 1 - BUILD_UP),
    to: today,
    name: '备赛按12周算，',
    of: 'days',
  }
  const turn = asked.turn === 'first' || asked.turn === 'last' || asked.turn === 'race' ? 'sum' : asked.turn
  return { ...asked, turn, kind: null, periods: [period] }
}

/** 膝盖疼这十几天, 比疼之前: since the injury that is open, and the same number of days before it */
function sinceHurt(teller: Teller, asked: FigureAsked): FigureAsked {
  const { today } = teller.glance
  const isBefore = /(疼|痛|伤|停跑|停练|停)了?[\s那]*(之前|以前|前)/.test(asked.text)
  const isSince =
    /(疼|痛|伤|停跑|停练)了?(开始|起来)?[的\s那]*(那天|以来|以后|之后|后|到现在|到今天|这|那天起)/.test(
      asked.text,
    )
  // 这期间跑了几次 after the days that it has hurt
  const isThen = /^[那这]?期间/.test(asked.text) && /[疼伤]|减量练|停练/.test(teller.glance.said ?? '')
  const [hurt] = teller.isOwn && (isBefore || isSince || isThen) ? openInjuries(teller.glance) : []
  if (!hurt || (asked.periods.length && asked.periods[0]!.of !== 'days')) return asked
  const site = hurt.bodySite.split(' · ')[0]!
  const from = hurt.startedOn
  const days = daysBetween(from, today) + 1
  const isCompared = asked.turn === 'compare' || /比/.test(asked.text)
  const [, count, unit] =
    /前(?:面|的|最后)?那?(\d+|[一两二三四五六几])个?(天|周|月)/.exec(
      asked.text.replace(/那(?=个?[周月])/, '那一'),
    ) ?? []
  const named = (count === '几' ? 4 : numberIn(count)) * { 天: 1, 周: 7, 月: 30 }[unit as '天' | '周' | '月']
  // 受伤以前一周一般跑多少: what was usual needs some months.
  const isUsual = !isCompared && (asked.turn === 'each' || asked.turn === 'last')
  const length = count ? named : isUsual ? 84 : isCompared ? days : Math.max(days, 7)
  if (/(疼|伤)(起来|开始)?的?那天(?!到|起|以来|开始|以后|之后)/.test(asked.text))
    return { ...asked, turn: 'what', periods: [{ from, to: from, name: dayText(from, today), of: 'day' }] }
  // 停跑前最后一次跑了多远
  const isLast = isBefore && /最后一[次趟]|上一?[次趟]/.test(asked.text)
  const since: Period = { from, to: today, name: `${site}疼的这${days}天`, of: 'days' }
  const before: Period = {
    from: shiftDateKey(from, -length),
    to: shiftDateKey(from, -1),
    name: `之前${length}天`,
    of: 'days',
  }
  // 受伤前一周跑多少, whenever 最近一次 says which injury
  if (isBefore && count && asked.turn === 'last') return { ...asked, turn: 'sum', periods: [before] }
  if (isBefore && isCompared) return { ...asked, turn: 'compare', periods: [since, before] }
  const isOfRest = isBefore && asked.turn === 'rest' && !/歇|休|没[跑练]/.test(asked.text)
  const turn = isLast ? 'last' : isOfRest ? 'sum' : asked.turn
  return { ...asked, turn, periods: [isBefore ? before : since] }
}

const OF_AMOUNTS = new Set<FigureAsked['turn']>(['sum', 'count', 'each', 'did', 'rest'])
/** A tenth of a time without records is no false figure yet. */
const REACHES = 0.1

/** 去年 12 月, of which only two days were recorded */
function reachOf(teller: Teller, { turn, periods: [period] }: FigureAsked): string[] {
  const [first] = teller.activities
  const begun = first && dayOf(first)
  if (!begun || !period || !OF_AMOUNTS.has(turn) || period.from >= begun || period.to < begun) return []
  const missing = daysBetween(period.from, begun) / lengthOf(period)
  return missing > REACHES ? [`记录从${dayText(begun, teller.glance.today)}才开始，在那以前的我看不到。`] : []
}

export function figuresTold(teller: Teller, given: FigureAsked): string[] {
  const told = toldOf(teller, given)
  const [reach] = given.periods.length === 1 ? reachOf(teller, given) : []
  const [first = '', ...more] = told
  return reach ? [`${first.replace(/。$/, '')}，${reach}`, ...more] : told
}

function toldOf(teller: Teller, given: FigureAsked): string[] {
  if (teller.isOwn && !teller.activities.length)
    return [
      given.turn === 'sum' || given.turn === 'count'
        ? '你还没有跑步记录。'
        : '还没有，跑步记录里一次都没有。',
      '[做：在「设备管理」里绑上手表，或者在「运动录入」里记一次]，我就数得出来。',
    ]
  const sport = given.isMain && !runsMeant(teller, given).length ? otherSport(teller, given) : null
  // 早上跑还是晚上跑 names both.
  const hours = given.turn === 'clock' ? null : given.hours
  const read = [weekOfRace, beforeRace, sincePreparing, sinceRace, sinceHurt, atFirst].reduce<FigureAsked>(
    (one, inTime) => inTime(teller, one),
    { ...given, hours, sport: sport ?? given.sport },
  )
  // 上次跑 30 公里 may have been a marathon.
  const isFurther = read.turn === 'last' && read.km !== null && !runsMeant(teller, read).length
  const asked = isFurther ? { ...read, isAtLeast: true } : read
  if (asked.periods.length > 1 && !OF_SEVERAL.has(asked.turn))
    // 昨天没跑，前天呢: the last one is what the question came to.
    return toldOf(teller, { ...asked, periods: asked.periods.slice(-1) })
  // 赛前一个月跑了多少: a month has no monthly mean.
  const [span] = asked.periods
  if (asked.turn === 'each' && span?.of === 'day' && !asked.weekdays)
    return toldOf(teller, { ...asked, turn: 'sum' })
  if (
    asked.turn === 'each' &&
    asked.unit &&
    span &&
    !asked.weekdays &&
    lengthOf(span) <= 1.1 * DAYS_IN[asked.unit]
  )
    return toldOf(teller, { ...asked, turn: 'sum' })
  if (
    asked.turn === 'sets' &&
    /最快/.test(asked.text) &&
    !span &&
    !asked.isThis &&
    !/上次|最近|那[次天]|哪/.test(asked.text)
  )
    return fastestRepTold(teller, asked)
  if (asked.sports.length > 1 && OF_SPORTS.has(asked.turn)) return sportsTold(teller, asked)
  const isEmpty =
    !WITHOUT_RUNS.has(asked.turn) &&
    !isOfUnits(asked) &&
    !asked.periods[1] &&
    !runsMeant(teller, asked).length &&
    asked.turn !== 'what'
  const isIdle = asked.turn === 'what' && !activitiesMeant(teller, asked).length
  return isEmpty || isIdle ? nothingTold(teller, asked) : TELLINGS[asked.turn](teller, asked)
}
