/*
 * Turns runs into sums, weighted averages and the Chinese phrases that state them. Small readers
 * such as kmOf and secondsOf feed total, on which the paces, averages and texts are built. The
 * measured table then picks the phrase for the measure asked, and measuredAsAsked puts pace and
 * heart rate together when the question names both. Missing values count as 0 in sums but are left
 * out of averages, and a result of 0 is told as nothing recorded.
 */
import { sumOf } from '../../../src/lib/checks.ts'
import type { DateKey } from '../../../src/lib/time.ts'
import { vdotFromEffort } from '../../../src/training/ability/vdot.ts'
import { asRecorded, type Run } from '../../figures/glance.ts'
import { dayText, paceText, shortNumber } from '../../figures/words.ts'
import { seriesOf } from '../../training/diary.ts'
import type { FigureAsked, Measure, Sport } from '../reading/figure-asked.ts'

/** What runs add up to, and how it is said */

export const DID: Record<Sport, string> = { RUN: '跑', RIDE: '骑', SWIM: '游', STRENGTH: '练', WALK: '走' }
export const ONE: Record<Sport, string> = {
  RUN: '跑步',
  RIDE: '骑车',
  SWIM: '游泳',
  STRENGTH: '力量',
  WALK: '走路',
}
export const KIND_NAMES: Record<NonNullable<FigureAsked['kind']>, string> = {
  race: '比赛',
  trail: '越野',
  reps: '间歇',
  long: '长距离',
  easy: '轻松跑',
  tempo: '节奏跑',
  hills: '坡跑',
  hard: '强度课',
}

/**
 * A missing distance becomes 0, so callers that divide by it or look it up have to test for 0
 * first.
 */
export const kmOf = ({ entry }: Run) => entry.distanceKm ?? 0
export const secondsOf = ({ entry }: Run) => entry.durationSeconds ?? 0
/** What a race is worth, so that those over other distances stand beside it */
export const worthOf = (race: Run) => vdotFromEffort(kmOf(race) * 1000, secondsOf(race)) ?? 0
/** Of one run without its drive home, of several as the app's pages add them up */
export const total = (runs: readonly Run[], valueOf: (run: Run) => number) =>
  sumOf((runs.length > 1 ? runs.map(asRecorded) : runs).map(valueOf))
/**
 * Seconds per kilometre from the summed totals, so longer runs weigh more: 5 km in 1500 s and 10
 * km in 3600 s give 340, not the 330 between 300 and 360. It needs a distance above 0, which
 * measured.pace checks before calling.
 */
export const paceOfAll = (runs: readonly Run[]) => total(runs, secondsOf) / total(runs, kmOf)

export const kmText = (km: number) => `${km >= 100 ? Math.round(km) : shortNumber(km)}公里`
/** 半马 and 全马 have names. */
export const distanceText = (km: number) =>
  Math.abs(km - 21.1) < 0.1 ? '半马' : Math.abs(km - 42.2) < 0.1 ? '全马' : kmText(km)
/** 心率最高, 心率第二高 */
export const rankText = (most: string, rank: number) =>
  rank > 1 ? most.replace('最', `第${'一二三四五'[rank - 1]}`) : most
/** 55 分钟, 3 小时 20 分 */
export function timeText(seconds: number): string {
  // Rounding to minutes comes before the split into hours, so 3599 seconds become 1小时 and not
  // 60分钟.
  const minutes = Math.round(seconds / 60)
  if (minutes < 60) return `${minutes}分钟`
  const hours = Math.floor(minutes / 60)
  // From 20 hours on the minutes are dropped, as they are when the hours come out even.
  return hours >= 20 || !(minutes % 60) ? `${hours}小时` : `${hours}小时${minutes % 60}分`
}

/** Weighted by how long each took; null where nothing measured it */
function meanOver(runs: readonly Run[], valueOf: (run: Run) => number | null): number | null {
  // Runs with no value, or with 0, leave both sums, so they don't pull the average down.
  const known = runs.filter((run) => valueOf(run))
  // A heart rate of 150 over 30 minutes and 140 over 60 gives about 143, not 145.
  return known.length ? total(known, (run) => valueOf(run)! * secondsOf(run)) / total(known, secondsOf) : null
}
export const heartOf = (runs: readonly Run[]) => meanOver(runs, ({ entry }) => entry.heartRate)
export const cadenceOf = (runs: readonly Run[]) => meanOver(runs, ({ entry }) => entry.cadence)

/**
 * Reads the recorded series, not the run's average, and comes to 0 when no point has a heart rate.
 */
export const highestHeart = ({ activity }: Run) =>
  seriesOf(activity.outings).reduce((most, { heartRate }) => Math.max(most, heartRate ?? 0), 0)

export const isByDistance = (sport: Sport) => sport !== 'STRENGTH'
export const amountOf = (runs: readonly Run[], sport: Sport) =>
  isByDistance(sport) ? kmText(total(runs, kmOf)) : timeText(total(runs, secondsOf))

/**
 * 12,345 steps are said as 12300步, and from 100,000 the count goes over to 万, so 123,456 becomes
 * 12万步.
 */
export const stepsText = (steps: number) =>
  steps < 100_000 ? `${Math.round(steps / 100) * 100}步` : `${Math.round(steps / 10_000)}万步`

/**
 * The 平均 is cut from the name for the empty case, which gives 没有心率的记录.
 */
const measuredText = (value: number | null, name: string, unit = '') =>
  value ? `${name}${Math.round(value)}${unit}` : `没有${name.replace('平均', '')}的记录`

/** As it stands after a time: 昨天跑了 8 公里, 昨天平均 5:20/公里 */
export const measured: Record<Measure, (runs: readonly Run[], sport: Sport) => string> = {
  km: (runs, sport) => `${DID[sport]}了${amountOf(runs, sport)}`,
  time: (runs, sport) => `${DID[sport]}了${timeText(total(runs, secondsOf))}`,
  // Rides are told as speed, kilometres over seconds times 3600, and other sports as pace. The
  // distance is tested before either division; without one the answer is that no pace was
  // recorded.
  pace: (runs, sport) =>
    sport === 'RIDE' && total(runs, kmOf)
      ? `平均时速${shortNumber((total(runs, kmOf) / total(runs, secondsOf)) * 3600)}公里`
      : total(runs, kmOf)
        ? `平均${paceText(paceOfAll(runs))}`
        : '没有配速的记录',
  heart: (runs) => measuredText(heartOf(runs), '平均心率'),
  climb: (runs) =>
    measuredText(
      total(runs, ({ entry }) => entry.elevationMeters ?? 0),
      '爬升',
      '米',
    ),
  energy: (runs) =>
    measuredText(
      total(runs, ({ entry }) => entry.calories ?? 0),
      '消耗',
      '大卡',
    ),
  cadence: (runs) => measuredText(cadenceOf(runs), '平均步频'),
  steps(runs) {
    // Cadence is per minute, hence the division by 60: 170 over 1800 seconds makes 5100 steps.
    // Runs without a cadence add nothing, so the sum can fall short.
    const steps = total(runs, (run) => ((run.entry.cadence ?? 0) * secondsOf(run)) / 60)
    return steps ? `跑了大约${stepsText(steps)}` : '没有步频的记录'
  },
}

/** 配速多少心率多少 */
export const namesBoth = ({ sport, text }: FigureAsked) =>
  sport === 'RUN' && /配速\D{0,5}心率|心率\D{0,5}配速/.test(text)

export const measuredAsAsked = (runs: readonly Run[], asked: FigureAsked) =>
  namesBoth(asked)
    ? `${measured.pace(runs, asked.sport)}，${measured.heart(runs, asked.sport)}`
    : measured[asked.measure](runs, asked.sport)

/** 10.2 公里，55 分钟，平均 5:20/公里，心率 148 */
export function runInWords({ entry }: Run, sport: Sport = 'RUN', without?: Measure): string {
  // Facts that are missing, 0 or named by `without` come out falsy and are filtered before
  // joining, so no stray comma is left. Pace is given for runs alone.
  const facts = [
    without !== 'km' && entry.distanceKm && kmText(entry.distanceKm),
    without !== 'time' && entry.durationSeconds && timeText(entry.durationSeconds),
    without !== 'pace' &&
      sport === 'RUN' &&
      entry.paceSecondsPerKm &&
      `平均${paceText(entry.paceSecondsPerKm)}`,
    without !== 'heart' && entry.heartRate && `心率${Math.round(entry.heartRate)}`,
  ]
  return facts.filter(Boolean).join('，')
}

/** 昨天的 6 × 1000 米 */
export const nameOf = (run: Run, today: DateKey) => `${dayText(run.day, today)}的${run.entry.name}`

const PARTS: Record<string, string> = { '0-11': '早上', '11-14': '中午', '13-18': '下午', '17-24': '晚上' }
/**
 * Known pairs get a word for the part of the day. Otherwise one bound is said: [20, 24] becomes
 * 20点以后 and [0, 9] becomes 早上9点以前.
 */
const hoursText = ([from, to]: readonly [number, number]) =>
  PARTS[`${from}-${to}`] ?? (from ? `${from}点以后` : `早上${to}点以前`)

/**
 * Only the first period is named, and with no period the phrase is 有记录以来. Callers that fill in a
 * default period should pass the filled-in question, so that the words match the runs counted.
 */
export const whenOf = ({ periods: [period], isIndoor, hours, place }: FigureAsked) =>
  `${period?.name ?? '有记录以来'}${hours ? hoursText(hours) : ''}${isIndoor ? '在跑步机上' : ''}${place ? `在${place}` : ''}`

export const countText = (runs: readonly Run[], sport: Sport) =>
  `${runs.length}次${sport === 'STRENGTH' ? ONE[sport] : ''}`
