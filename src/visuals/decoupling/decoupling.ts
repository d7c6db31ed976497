/*
 * Raw records become typed runs and a trend band, which the other functions turn into filter
 * results, a sentence about one run, and the geometry of the drawing. `readDecoupling` comes
 * first: it drops incomplete entries and fills in defaults, so the rest can rely on a day and a
 * decoupling value for each run. Distance and time may still be null, and each function decides
 * what that means.
 */
import { clamp } from '@/lib/checks'
import type { Point } from '@/charts/plot'
import type { DateKey } from '@/lib/time'
import { formatPaceText } from '@/training/workout/coach-words'
import { formatSignatureDate } from '../frame/format'
import { dayIn, numberIn, recordsIn, textIn, type Fields } from '../frame/record'

/** How far the heart rate drifts away from the pace on long runs, and whether that gets better */

interface LongRun {
  /** Days since the first day shown */
  day: number
  date: DateKey
  /** Per cent */
  decoupling: number
  km: number | null
  minutes: number | null
  /**
   * Empty if unknown; the average pace is then left out of the text.
   */
  pace: string
}

export interface Decoupling {
  /** Oldest first */
  runs: LongRun[]
  trend: { day: number; low: number; middle: number; high: number }[]
  /**
   * At least 1, so the time axis is never empty.
   */
  spanDays: number
  /** A decoupling of up to this many per cent is good. */
  good: number
  from: DateKey
  to: DateKey
}

export function readDecoupling(data: Fields): Decoupling {
  return {
    runs: recordsIn(data.runs).flatMap((run) => {
      const [day, decoupling] = [numberIn(run.day), numberIn(run.decoupling)]
      // The comparison is with undefined, so day 0 and a decoupling of 0 are kept.
      if (day === undefined || decoupling === undefined) return []
      return [
        {
          day,
          date: dayIn(run.date),
          decoupling,
          km: numberIn(run.km) ?? null,
          minutes: numberIn(run.minutes) ?? null,
          pace: textIn(run.pace),
        },
      ]
    }),
    trend: recordsIn(data.trend).flatMap(({ day, lo, mid, hi }) => {
      const [at, low, middle, high] = [day, lo, mid, hi].map(numberIn)
      // A trend point needs all four numbers. One missing bound drops the whole point, which keeps
      // the three lines equally long.
      return at === undefined || low === undefined || middle === undefined || high === undefined
        ? []
        : [{ day: at, low, middle, high }]
    }),
    spanDays: Math.max(1, numberIn(data.spanDays) ?? 112),
    good: numberIn(data.goodPercent) ?? 5,
    from: dayIn(data.from),
    to: dayIn(data.to),
  }
}

// ---- Which runs ----

export type RunFilter = 'all' | 'long' | 'recent'
export const FILTERS: readonly { key: RunFilter; label: string }[] = [
  { key: 'all', label: '全部' },
  { key: 'long', label: '20 公里以上' },
  { key: 'recent', label: '最近 8 周' },
]

const LONG_KM = 20
const EIGHT_WEEKS = 56
/**
 * A run of unknown distance counts as 0 km and so is not long. With a span of 112 days, recent
 * runs start at day 112 − 56 = 56, inclusive; a span shorter than eight weeks gives a negative
 * limit, so every run shown passes.
 */
export function matchesFilter({ km, day }: LongRun, filter: RunFilter, { spanDays }: Decoupling): boolean {
  if (filter === 'long') return (km ?? 0) >= LONG_KM
  return filter === 'all' || day >= spanDays - EIGHT_WEEKS
}

// ---- Words ----

const MUCH = 8
/**
 * `good` is tested first and wins if it is set above `MUCH`. With the default of 5, exactly 5 is
 * still good, 7.9 is slight and 8 is much.
 */
function verdictOf(decoupling: number, good: number): string {
  if (decoupling <= good) return '后半程心率基本没漂。'
  return decoupling >= MUCH ? '后半程明显吃力。' : '略有漂移。'
}

/**
 * `??` keeps a real 0 and shows a dash only for null.
 */
export function runReading({ date, decoupling, km, minutes, pace }: LongRun, good: number) {
  const average = pace ? ` · 均配 ${formatPaceText(pace)}` : ''
  return {
    title: formatSignatureDate(date),
    text: `${km ?? '—'} 公里 · ${minutes ?? '—'} 分钟${average}。解耦 ${decoupling}%，${verdictOf(decoupling, good)}`,
  }
}

// ---- The drawing ----

/** Longer runs have warmer colours. */
export const DISTANCE_BANDS: readonly { from: number; label: string; color: string }[] = [
  { from: 0, label: '<14', color: '--intensity-recovery' },
  { from: 14, label: '14+', color: '--metric-speed' },
  { from: 18, label: '18+', color: '--intensity-threshold' },
  { from: 24, label: '24+', color: '--intensity-interval' },
]
/**
 * Takes the last band whose start is reached, so the bands must stay in ascending order: 19 km
 * reaches 0, 14 and 18 and gets the colour of 18+. The band from 0 guarantees a match for any
 * distance that is not negative, and null counts as 0.
 */
const colorOf = (km: number | null) => DISTANCE_BANDS.filter(({ from }) => (km ?? 0) >= from).at(-1)!.color

/** In pixels: 3 up to 50 minutes, 7 from two and a half hours on */
const radiusOf = (minutes: number | null) => 3 + clamp(((minutes ?? 60) - 50) / 25, 0, 4)

export function decouplingPlot({ runs, trend, spanDays, good }: Decoupling) {
  const values = [
    ...runs.map(({ decoupling }) => decoupling),
    ...trend.flatMap(({ low, high }) => [low, high]),
  ]
  // Rounded up to an even number and at least 10, so small values don't fill the height: 6 gives
  // 10, 13.1 gives 14. The zeros here and in `low` also keep the scale finite when there are no
  // values.
  const high = Math.max(10, 2 * Math.ceil(Math.max(0, ...values) / 2))
  const low = Math.min(0, Math.floor(Math.min(0, ...values)))
  const lineOf = (read: (point: (typeof trend)[number]) => number) =>
    trend.map((point): Point => [point.day, read(point)])
  // The set removes a repeated tick, for example when `good` is 10 and the scale ends at 10, too.
  return {
    span: { from: 0, to: spanDays },
    scale: { low, high, ticks: [...new Set([0, good, high])].map((at) => ({ at, text: `${at}%` })) },
    stops: runs.map(({ day }) => day),
    dots: runs.map((run) => ({ run, radius: radiusOf(run.minutes), color: colorOf(run.km) })),
    middle: lineOf((point) => point.middle),
    upper: lineOf((point) => point.high),
    lower: lineOf((point) => point.low),
    /** Per cent at the end of the trend */
    now: trend.at(-1)?.middle ?? null,
  }
}
