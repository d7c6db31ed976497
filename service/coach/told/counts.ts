/*
 * Turns questions of how much, how often and what into sentences. sumTold tells amounts, countTold
 * numbers of runs, didTold whether there was any, whatTold the runs themselves, and sportsTold
 * several sports side by side. They share one path: runsMeant picks the runs for the question, and
 * the helpers of amounts.ts word them. Special wordings are tested before general ones, so the
 * order of the early returns matters. Where the latest run is taken from the end of a list, the
 * runs have to come in order of date.
 */
import { shiftDateKey } from '../../../src/lib/time.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { runOf, type Run } from '../../figures/glance.ts'
import { lengthOf, type Period } from '../../figures/periods.ts'
import { kilometresOf } from '../../figures/runs.ts'
import { isEasy, isHard, isRace, isRaceNamed, repsOf } from '../../figures/which-run.ts'
import { dayText, paceText } from '../../figures/words.ts'
import { dayOf, isRun } from '../../runs/activity.ts'
import type { FigureAsked, Measure } from '../reading/figure-asked.ts'
import { distanceIn } from '../reading/figure-parts.ts'
import { OF_WEEKS } from '../reading/figure-wording.ts'
import {
  amountOf,
  countText,
  DID,
  distanceText,
  highestHeart,
  isByDistance,
  KIND_NAMES,
  kmOf,
  kmText,
  measured,
  measuredAsAsked,
  nameOf,
  namesBoth,
  ONE,
  runInWords,
  secondsOf,
  timeText,
  total,
  whenOf,
} from './amounts.ts'
import { compareTold, currentOf } from './beside.ts'
import { fadedTold, OF_FADED } from './faded.ts'
import { repsHeartTold } from './heart.ts'
import { recordedSince, runsMeant, within, type Teller } from './runs.ts'
import { besideUsual } from './usual.ts'
import { overTold, WEEKS_OFTEN } from './units.ts'

/** How much, how often, and what it was */

const LATE = 28

/** What a longer time comes to a week, and its longest run */
function beside(runs: readonly Run[], { sport, periods: [period], kind }: FigureAsked, teller: Teller) {
  // A single run is its own longest, so there is nothing to add.
  if (!isByDistance(sport) || runs.length < 2) return []
  const { today } = teller.glance
  const longest = Math.max(...runs.map(kmOf))
  const from = recordedSince(period?.from ?? runs[0]!.day, teller)
  // A period that reaches past today is cut there, so that days still to come don't lower the
  // weekly mean.
  const to = period && period.to < today ? period.to : today
  const weeks = lengthOf({ from, to }) / 7
  // Only beyond three weeks and for no particular kind: 120 km over 28 days is 4 weeks, told as 30
  // a week.
  const weekly = weeks > 3 && !kind ? `平均一周${kmText(total(runs, kmOf) / weeks)}，` : ''
  return [`${weekly}最长的一次${kmText(longest)}。`]
}

/**
 * Null unless a judgement was asked for and the runs are the asker's own. Callers then fall back
 * to plain figures.
 */
const judged = (teller: Teller, asked: FigureAsked, runs: readonly Run[]) =>
  asked.isJudged && teller.isOwn ? besideUsual(teller, asked, runs) : null

function oneTold(teller: Teller, asked: FigureAsked, run: Run): string[] {
  const { sport, measure, periods, text } = asked
  const ofReps =
    measure === 'heart' && asked.isJudged && teller.isOwn ? repsHeartTold(teller.glance, run) : null
  if (ofReps) return ofReps
  const when = `${teller.name}${nameOf(run, teller.glance.today)}`
  const verdict = judged(teller, asked, [run])
  // A race's heart rate gets fixed words in place of the verdict's level, though the usual figure
  // still follows if there is one.
  const isRaced = asked.isJudged && measure === 'heart' && isRace(run)
  const level = isRaced ? '，高，比赛就该这样' : verdict ? `，${verdict.level}` : ''
  const usual = verdict ? [verdict.usual] : []
  // This has to stand before the next test, which would also match the 最高 in it and leave the
  // choice unanswered.
  if (measure === 'heart' && /平均还是最高|最高还是平均/.test(text))
    return [`平均${Math.round(run.entry.heartRate ?? 0)}，最高到${highestHeart(run)}。`, `说的是${when}。`]
  if (measure === 'heart' && /最[高大]|到(了)?多高|[冲飙]到/.test(text)) {
    const most = highestHeart(run)
    // Without a highest value the answer goes on to the average further down.
    if (most) return [`${when}心率最高到${most}。`, `平均${Math.round(run.entry.heartRate ?? 0)}。`]
  }
  // 那个十公里跑了几分几秒
  if (/几秒|几分(?!配)/.test(text) && run.entry.durationSeconds)
    return [`${when}跑了${formatClockDuration(run.entry.durationSeconds)}，${measured.pace([run], sport)}。`]
  if (namesBoth(asked)) return [`${when}${measuredAsAsked([run], asked)}。`]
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

/** 跑量 alone is that of this month and this week, and no sum of all years. */
function volumeTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const [month, week] = [currentOf('month', today), currentOf('week', today)].map(
    (one) => `${one.name}跑了${amountOf(runsMeant(teller, asked, one), asked.sport)}`,
  )
  return [`${teller.name}${month}，${week}。`]
}

const IS_VOLUME = /跑量/
const OF_ALL = /总|一共|累计|历史|所有|加起来|以来|到现在|年/

export function sumTold(teller: Teller, given: FigureAsked): string[] {
  // 跑量 with no period, kind or word for a total takes the short answer. With such a word, as in
  // 总跑量, it goes on to a real sum.
  if (!given.periods.length && !given.kind && IS_VOLUME.test(given.text) && !OF_ALL.test(given.text))
    return volumeTold(teller, given)
  const { today } = teller.glance
  // Both ends count, so going back 27 days makes 28 with today.
  const late: Period = { from: shiftDateKey(today, 1 - LATE), to: today, name: '最近四周', of: 'days' }
  // The four weeks are used only if they hold a run. After a longer break the question stays
  // without a period rather than finding nothing.
  const isNow =
    isOfLate.has(given.measure) &&
    !given.periods.length &&
    !given.isThis &&
    !/历史|有记录|一直/.test(given.text) &&
    runsMeant(teller, given, late).length > 0
  const asked = isNow ? { ...given, periods: [late] } : given
  const { sport, measure, periods } = asked
  // Asking for a total has to be caught before the other answers for several periods, which keep
  // them apart.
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
  const all = runsMeant(teller, asked)
  const [period] = periods
  // 八月那次长跑跑了多久: one of several
  const isOfOne =
    period && period.of !== 'day' && /(?<!在|的)那一?[次趟场回]/.test(asked.text) && all.length > 1
  // Sorted from short to long, so that taking the last one below gives the longest for long runs
  // and the latest for other kinds. The copy keeps the order of all.
  const byLength = asked.kind === 'long' ? [...all].sort((a, b) => kmOf(a) - kmOf(b)) : all
  const runs = isOfOne ? byLength.slice(-1) : all
  const isOfYear = period?.of === 'year'
  // A year with one run is still told as a sum of the year.
  if (runs.length === 1 && !isOfYear) return oneTold(teller, asked, runs.at(-1)!)
  // In January a year's kilometres are whole ones too.
  const isWhole = isOfYear && measure === 'km' && isByDistance(sport)
  const first = isWhole ? `${DID[sport]}了${Math.round(total(runs, kmOf))}公里` : measuredAsAsked(runs, asked)
  // A pace or heart rate alone doesn't show how much running is behind it, so the amount goes
  // along. With kilometres it would be said twice.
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
  // A verdict takes the place of the weekly mean and longest run in the second sentence.
  const verdict = judged(teller, asked, runs)
  const said = [first, ...rest, countText(runs, sport), ...(verdict ? [verdict.level] : [])]
  return [
    `${teller.name}${whenOf(asked)}${said.join('，')}。`,
    ...(verdict ? [verdict.usual] : beside(runs, asked, teller)),
  ]
}

/**
 * Tells whether weeks or months are being counted instead of runs. A distance above 42.195 km
 * beside 月 or 周 is read as the sum of such a unit: 几个月过了200公里 asks for months, not for runs of 200
 * km.
 */
export const isOfUnits = ({ turn, km, text }: FigureAsked) =>
  turn === 'count' &&
  (WEEKS_OFTEN.test(text) ||
    OF_WEEKS.test(text) ||
    (km !== null && km > 42.195 && /[几多少]+个?[月周]|[月周](有|是)?(几|多少)个/.test(text)) ||
    /\d{2,3}.*[月周]份?.{0,5}(几|多少)个/.test(text))

/** 跑进 4 分配速的有几公里 */
function fastKilometresTold(teller: Teller, asked: FigureAsked, pace: number): string[] {
  const { today } = teller.glance
  // fasterThan is cleared so that it doesn't choose the runs: a slow run can still have fast
  // kilometres. At a limit of 240 seconds one of 239 counts and one of 240 doesn't.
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

export function countTold(teller: Teller, asked: FigureAsked): string[] {
  if (OF_FADED.test(asked.text)) return fadedTold(teller, asked)
  if (asked.fasterThan && /[几多少]+公里/.test(asked.text))
    return fastKilometresTold(teller, asked, asked.fasterThan)
  const { sport, km, kind, text } = asked
  // 几个全马几个半马
  const lengths = [...new Set(text.match(/(?<![前后上下])半马|全马|\d+公里/g))]
  // Two different lengths each get their own count. The set makes a length named twice count as
  // one, so that alone doesn't lead here.
  if (kind === 'race' && lengths.length > 1)
    return [
      `${teller.name}${whenOf(asked)}${lengths
        .map((name) => `${name}${runsMeant(teller, { ...asked, km: distanceIn(name) }).length}场`)
        .join('，')}。`,
    ]
  if (isOfUnits(asked)) return overTold(teller, asked)
  const all = runsMeant(teller, asked)
  // 西岭越野 is that one, and no other run through the hills.
  const named = kind === 'race' || kind === 'trail' ? all.filter((run) => isRaceNamed(run, text)) : []
  // If no race bears a name from the question, all the runs meant are kept.
  const runs = named.length ? named : all
  const { today } = teller.glance
  // Up to six runs are listed one by one, but only when a distance or kind narrowed the question.
  // Other answers get sums instead.
  const isListed = runs.length <= 6 && (km || kind)
  const timeOf = ({ entry }: Run) =>
    kind === 'race' ? formatClockDuration(entry.durationSeconds) : kmText(entry.distanceKm ?? 0)
  const list = runs.map((run) => `${dayText(run.day, today)} ${timeOf(run)}`).join('，')
  // Two runs on one day make one day here, though they remain two runs in the other counts.
  const days = new Set(runs.map(({ day }) => day)).size
  const heart = asked.heartOver ? `平均心率过${asked.heartOver}的` : ''
  const pace = asked.fasterThan ? `平均快过${paceText(asked.fasterThan)}的` : heart
  // Only one condition is worded: distance goes before pace, and pace before heart rate.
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
  // A race answer leaves out the total amount, and a longer list of races names just the latest
  // with its time.
  return [
    `${teller.name}${whenOf(asked)}${did}${isListed || kind === 'race' ? '' : `，${amountOf(runs, sport)}`}。`,
    ...(isListed
      ? [`${list}。`]
      : kind === 'race'
        ? [`最近一场是${nameOf(runs.at(-1)!, today)}，${timeOf(runs.at(-1)!)}。`]
        : beside(runs, asked, teller)),
  ]
}

export function didTold(teller: Teller, asked: FigureAsked): string[] {
  const runs = runsMeant(teller, asked)
  const { sport, periods } = asked
  // Needs at least one run: this doesn't handle the answer that there was none.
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
const HARD_NAMED = 3

/** All sports, unless one is named */
export const activitiesMeant = (teller: Teller, asked: FigureAsked): Run[] => {
  // RUN without 跑 in the text, a kind or a distance is taken as no sport named, so strength and
  // rides are let in too.
  const isAny = asked.sport === 'RUN' && !asked.kind && !asked.km && !/跑/.test(asked.text)
  const [period] = asked.periods
  return isAny
    ? teller.activities.filter((one) => !period || within(period)({ day: dayOf(one) })).map(runOf)
    : runsMeant(teller, asked)
}

/** 去年这时候我在练啥: what it was made of, before its sums */
function manyTold(teller: Teller, asked: FigureAsked, all: readonly Run[]): string[] {
  const runs = all.filter(({ activity }) => isRun(activity))
  const races = runs.filter(isRace)
  const hard = runs.filter((run) => isHard(run) && !isRace(run))
  // The 0 keeps the maximum finite when there were only races, and then the long run is left out
  // below.
  const longest = Math.max(0, ...runs.filter((run) => !isRace(run)).map(kmOf))
  const others = all.length - runs.length
  // A set keeps the place where a name first came up: A, B, C, D, A stays A, B, C, D, and the last
  // three are B, C, D.
  const names = [...new Set(hard.map(({ entry }) => entry.name))].slice(-HARD_NAMED)
  const far = longest ? `${names.length ? '，' : ''}长跑最长${kmText(longest)}` : ''
  // Counts of zero are falsy and fall out in the filter, so only what was really done is named.
  const counted = [
    `一共跑了${runs.length}次、${kmText(total(runs, kmOf))}`,
    hard.length && `强度课${hard.length}堂`,
    others && `力量、骑车这些${others}次`,
    races.length &&
      `还比了${races
        .slice(-HARD_NAMED)
        .map(({ entry }) => entry.name)
        .join('、')}`,
  ].filter(Boolean)
  return [
    `${teller.name}${asked.periods[0]!.name}${names.length ? `主要练${names.join('、')}` : '几乎都是慢跑，'}${far}。`,
    `${counted.join('，')}。`,
  ]
}

export function whatTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const all = activitiesMeant(teller, asked)
  const isLast = !asked.periods.length && /上一?[次堂节]|最[近后]一[次堂]/.test(asked.text)
  // A number in the question goes first, then 1 for the last one, 10 within a period and 5
  // without. The end of the list is taken, so these are the latest.
  const runs = all.slice(-(asked.last ?? (isLast ? 1 : asked.periods.length ? MOST_LISTED : USUALLY_LISTED)))
  // Whatever has a distance is worded like a run, the rest like strength work.
  const told = (run: Run) =>
    `${run.entry.name}，${runInWords(run, run.entry.distanceKm ? 'RUN' : 'STRENGTH')}`
  const days = new Set(runs.map(({ day }) => day))
  // Activities of a single day are told in sentences, with the date said once. An empty list has
  // no day and passes on.
  if (days.size === 1)
    return [
      `${teller.name}${dayText(runs[0]!.day, today)}是${told(runs[0]!)}。`,
      ...runs.slice(1).map((run) => `还有${told(run)}。`),
    ]
  // manyTold reads the first period unchecked, so it may only be called when there is one. More
  // activities than can be listed are summed up there.
  if (asked.periods.length && all.length > runs.length) return manyTold(teller, asked, all)
  const list = runs.map((run) => {
    // A missing or zero distance gives an empty text, which also keeps pace and heart rate out of
    // that row.
    const km = run.entry.distanceKm ? kmText(run.entry.distanceKm) : ''
    const isOther = km && (asked.measure === 'pace' || asked.measure === 'heart')
    const amount = isOther ? `${km}，${measuredAsAsked([run], asked)}` : km
    return `- ${dayText(run.day, today)} ${run.entry.name}${amount && `，${amount}`}`
  })
  const when = asked.periods[0]?.name ?? '最近'
  return [
    `${teller.name}${when}${all.length > runs.length && asked.periods.length ? `一共${all.length}次，最后${runs.length}次是` : `${runs.length}次`}：`,
    list.join('\n'),
  ]
}

// ---- Several sports ----

/** 上周练了几次，包括力量; 骑车加跑步几小时 */
export function sportsTold(teller: Teller, asked: FigureAsked): string[] {
  // The question is asked again for each sport with the rest unchanged, so period and other
  // conditions hold for all of them.
  const each = asked.sports.map((sport) => ({ sport, runs: runsMeant(teller, { ...asked, sport }) }))
  const all = each.flatMap(({ runs }) => runs)
  if (!all.length)
    return [`${teller.name}${whenOf(asked)}没有${each.map(({ sport }) => ONE[sport]).join('和')}的记录。`]
  const [times, hours] = [`${all.length}次`, timeText(total(all, secondsOf))]
  // A sport without records is still named, so that the total isn't taken to include it.
  const told = each.map(({ sport, runs }) =>
    runs.length ? `${ONE[sport]}${runs.length}次，${timeText(total(runs, secondsOf))}` : `${ONE[sport]}没有`,
  )
  // Hours lead when time was asked for, otherwise the number of times does. Both are told either
  // way.
  return [
    `${teller.name}${whenOf(asked)}一共练了${asked.measure === 'time' ? `${hours}，${times}` : `${times}，${hours}`}。`,
    `${told.join('；')}。`,
  ]
}
