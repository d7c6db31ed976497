import { paceHeightScale } from '@/training/activity/pace-bars'
import { ticksWithin, type Point } from '@/charts/plot'
import { medianOf, sumOf } from '@/lib/checks'
import { formatClockDuration } from '@/training/format'
import { paceText, paceWithoutUnit } from '@/training/quantities'
import { fieldsIn, listOrEmpty, numberIn, recordsIn, textIn, type Fields } from '../frame/record'

/** What one session consisted of: its reps or its kilometres, and the heart rate */

export interface Rep {
  number: number
  pace: number | null
  /** Seconds since the start of the session */
  start: number
  end: number
  peakBpm?: number
  /** Seconds until about two thirds of the heart rate's rise were done */
  riseTau?: number
  /** The same for the fall after the rep */
  recoveryTau?: number
  /** How far the heart rate fell in the `recoverySeconds` after the rep, in beats per minute */
  recoveryDrop?: number
  recoverySeconds: number
  /** The heart rate by seconds since the rep's start */
  curve: Point[]
}

interface Split {
  index: number
  pace: number
  seconds: number
  avgHr?: number
  partial: boolean
}

export interface Anatomy {
  isReps: boolean
  reps: Rep[]
  phases: { role: string; start: number; end: number }[]
  splits: Split[]
  heart: Point[]
  duration: number
  /** `index` of the kilometres on which the runner probably stopped or the watch was wrong */
  outliers: ReadonlySet<number>
  halves: Halves | null
}

interface Halves {
  first: number
  second: number
  secondStartsAt: number
}

// ---- Reading ----

/** A missing value or time breaks the line. */
function heartIn(samples: unknown): Point[] {
  let last = 0
  return listOrEmpty(samples).map((sample): Point => {
    const [time, beats] = listOrEmpty(sample).map(numberIn)
    last = time ?? last
    return [last, (time !== undefined && beats) || null]
  })
}

const repIn = (fields: Fields, recordIndex: number): Rep => ({
  number: numberIn(fields.n) ?? recordIndex + 1,
  pace: numberIn(fields.pace) || null,
  start: numberIn(fields.start) ?? 0,
  end: numberIn(fields.end) ?? numberIn(fields.start) ?? 0,
  peakBpm: numberIn(fields.peakBpm),
  riseTau: numberIn(fields.riseTau),
  recoveryTau: numberIn(fields.recoveryTau),
  recoveryDrop: numberIn(fields.recoveryDrop),
  recoverySeconds: numberIn(fields.recoverySeconds) ?? 0,
  curve: heartIn(fields.curve),
})

function splitIn({ index, pace, seconds, avgHr, partial }: Fields, recordIndex: number): Split[] {
  const known = numberIn(pace)
  return known
    ? [
        {
          index: numberIn(index) ?? recordIndex + 1,
          pace: known,
          seconds: numberIn(seconds) ?? 0,
          avgHr: numberIn(avgHr) || undefined,
          partial: partial === true,
        },
      ]
    : []
}

const MIN_TO_JUDGE = 4

/** Kilometres that are so much slower than the others that the runner must have stopped, or the watch was wrong */
function outliersOf(splits: readonly Split[]): number[] {
  const whole = splits.filter(({ partial }) => !partial)
  const median = medianOf(whole.map(({ pace }) => pace))
  if (!median || whole.length < MIN_TO_JUDGE) return []
  return whole.filter(({ pace }) => pace > Math.max(1.25 * median, median + 45)).map(({ index }) => index)
}

const averagePace = (splits: readonly Split[]) => sumOf(splits.map(({ pace }) => pace)) / splits.length

function halvesOf(splits: readonly Split[], outliers: ReadonlySet<number>): Halves | null {
  const whole = splits.filter(({ partial }) => !partial)
  const usual = whole.filter(({ index }) => !outliers.has(index))
  const counted = usual.length ? usual : whole
  if (counted.length < 2) return null
  const middle = Math.floor(counted.length / 2)
  return {
    first: averagePace(counted.slice(0, middle)),
    second: averagePace(counted.slice(middle)),
    secondStartsAt: counted[middle]!.index,
  }
}

function halvesIn(value: unknown): Halves | null {
  const halves = fieldsIn(value)
  const [first, second, secondStartsAt] = [halves.first, halves.second, halves.secondStartsAt].map(numberIn)
  return first && second && secondStartsAt ? { first, second, secondStartsAt } : null
}

export function readAnatomy(data: Fields): Anatomy {
  const splits = recordsIn(data.splits).flatMap(splitIn)
  const heart = heartIn(data.hr)
  const outliers = new Set(
    Array.isArray(data.outliers)
      ? data.outliers.flatMap((index) => numberIn(index) ?? [])
      : outliersOf(splits),
  )
  return {
    isReps: (textIn(data.mode) || 'reps') === 'reps',
    reps: recordsIn(data.reps).map(repIn),
    phases: recordsIn(data.timeline).map(({ role, start, end }) => ({
      role: textIn(role),
      start: numberIn(start) ?? 0,
      end: numberIn(end) ?? 0,
    })),
    splits,
    heart,
    duration: numberIn(data.durationS) || heart.at(-1)?.[0] || 1,
    outliers,
    halves: data.halves === undefined ? halvesOf(splits, outliers) : halvesIn(data.halves),
  }
}

// ---- Words ----

export function repReading({ number, pace, ...rep }: Rep) {
  const { peakBpm, riseTau, recoveryDrop, recoverySeconds, recoveryTau } = rep
  const minutes = Math.round(recoverySeconds / 6) / 10
  const facts = [
    peakBpm !== undefined && `最高心率 ${peakBpm}`,
    riseTau !== undefined && `心率爬升时间常数 ${riseTau} 秒`,
    recoveryDrop !== undefined && `之后 ${minutes} 分钟降了 ${recoveryDrop} 次`,
    recoveryTau !== undefined && `回落时间常数 ${recoveryTau} 秒`,
  ].filter(Boolean)
  return {
    title: `第 ${number} 组${pace ? ` · ${paceText(pace)}` : ''}`,
    text: facts.length ? `${facts.join('，')}。` : '',
  }
}

export function splitReading({ index, pace, seconds, avgHr }: Split, outliers: ReadonlySet<number>) {
  const heart = avgHr ? `，平均心率 ${avgHr}` : ''
  const odd = outliers.has(index) ? '显著偏慢（停下或失真），未计入前后半程。' : ''
  return {
    title: `第 ${index} 公里 · ${paceText(pace)}`,
    text: `用时 ${formatClockDuration(seconds)}${heart}。${odd}`,
  }
}

export const halvesText = ({ first, second }: Halves) =>
  `虚线是前后半程平均：前半 ${paceWithoutUnit(first)} · 后半 ${paceWithoutUnit(second)}`

// ---- The drawing ----

export const PACE_SCALE = { low: 0, high: 100, ticks: [] }
const LOWEST_BAR = 38

/** If the heart rate ends less than this above a grid line, it would cross a label there. */
const BESIDE = 30
/**
 * A label stands on its line, or below it if the heart rate ends just above the line. Then the labels of all lower lines
 * are below theirs, too, or two labels would touch.
 */
export function heartScale(heart: readonly Point[]) {
  const beats = heart.flatMap(([, value]) => value ?? [])
  const [min, max, last] = [Math.min(120, ...beats), Math.max(180, ...beats), beats.at(-1) ?? 0]
  const lines = ticksWithin({ min: Math.max(min, 100), max }, [40], 40)
  const crossed = lines.find((line) => last >= line && last < line + BESIDE) ?? 0
  return { low: min, high: max, ticks: [], lines: lines.map((at) => ({ at, isLabelBelow: at <= crossed })) }
}

/** The more seconds per kilometre a rep is slower than the first, the redder it is. */
const FADES: readonly (readonly [most: number, color: string])[] = [
  [2, 'fill-intensity-threshold'],
  [6, 'fill-intensity-critical'],
  [10, 'fill-intensity-interval'],
  [Infinity, 'fill-intensity-speed'],
]

interface RepBar {
  rep: Rep
  pace: number
  /** Per cent */
  height: number
  color: string
}

export function repBars(reps: readonly Rep[]): RepBar[] {
  const paced = reps.flatMap((rep) => (rep.pace ? [{ rep, pace: rep.pace }] : []))
  const heightOf = paceHeightScale(
    paced.map(({ pace }) => pace),
    LOWEST_BAR,
  )
  return paced.map(({ rep, pace }) => ({
    rep,
    pace,
    height: heightOf(pace),
    color: FADES.find(([most]) => pace - paced[0]!.pace <= most)![1],
  }))
}

const ENOUGH = 28
const SCARCE = 22
/** Green if the heart rate fell as far as it should between two reps */
export function dropColor(drop: number): string {
  if (drop >= ENOUGH) return 'fill-success-foreground'
  return drop >= SCARCE ? 'fill-warning-foreground' : 'fill-destructive-foreground'
}

export const PHASE_CLASSES: Readonly<Record<string, string>> = {
  warmup: 'fill-intensity-recovery opacity-40',
  cooldown: 'fill-intensity-recovery opacity-40',
  work: 'fill-intensity-interval',
  recovery: 'fill-intensity-aerobic opacity-40',
}

const PHASE_NAMES: Readonly<Record<string, string>> = {
  warmup: '热身',
  work: '主课',
  recovery: '恢复',
  cooldown: '放松',
}
/** One entry for each colour: warm-up and cool-down have the same. */
export function phaseLegend(phases: Anatomy['phases']): { name: string; color: string }[] {
  const names = new Map<string, string[]>()
  for (const role of new Set(phases.map((phase) => phase.role))) {
    const color = PHASE_CLASSES[role]
    if (color) names.set(color, [...(names.get(color) ?? []), PHASE_NAMES[role]!])
  }
  return [...names].map(([color, some]) => ({ name: some.join('、'), color }))
}

const MAX_NAMED = 10
const MAX_NUMBERED = 12
const CLEARLY_SLOWER = 12

export function splitPlot({ splits, outliers, halves, heart }: Anatomy) {
  const isUsual = ({ index }: Split) => !outliers.has(index)
  const isWhole = (split: Split) => isUsual(split) && !split.partial
  const usual = splits.some(isUsual) ? splits.filter(isUsual) : splits
  const heightOf = paceHeightScale(
    usual.map(({ pace }) => pace),
    LOWEST_BAR,
  )
  const median = medianOf(splits.filter(isWhole).map(({ pace }) => pace)) ?? 0
  const fastest = Math.min(...splits.filter(isWhole).map(({ pace }) => pace))
  const fastestColumn = splits.findIndex((split) => isWhole(split) && split.pace === fastest)
  const second = halves ? splits.findIndex(({ index }) => index >= halves.secondStartsAt) : -1
  return {
    bars: splits.map((split, column) => ({
      split,
      isOutlier: !isUsual(split),
      height: isUsual(split) ? heightOf(split.pace) : LOWEST_BAR,
      isSlow: isUsual(split) && median > 0 && split.pace - median > CLEARLY_SLOWER,
      isNamed: splits.length <= MAX_NAMED || column === fastestColumn || !isUsual(split),
    })),
    halves:
      halves && second > 0
        ? [
            { from: 0, to: second, height: heightOf(halves.first) },
            { from: second, to: splits.length, height: heightOf(halves.second) },
          ]
        : [],
    numbers: splits.flatMap(({ index }, column) =>
      splits.length <= MAX_NUMBERED || index === 1 || index % 5 === 0 || column === splits.length - 1
        ? [{ at: column + 0.5, text: String(index) }]
        : [],
    ),
    heart: heartInColumns(heart, splits),
  }
}

/** Places each sample in the column of its kilometre. All columns are equally wide, however long the kilometre took. */
function heartInColumns(heart: readonly Point[], splits: readonly Split[]): Point[] {
  let column = 0
  let start = 0
  return heart.map(([time, beats]): Point => {
    while (column < splits.length && time > start + splits[column]!.seconds)
      start += splits[column++]!.seconds
    const split = splits[column]
    return split?.seconds ? [column + (time - start) / split.seconds, beats] : [splits.length, null]
  })
}
