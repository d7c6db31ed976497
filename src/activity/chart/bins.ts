import type { SampleSpan } from '@/training/track'
import type { Bounds } from '@/charts/axis-range'
import { firstSampleFrom } from './samples'

/** Reduces the visible samples to a few hundred points for each lane, however long the activity was. */

export type Point = [x: number, y: number]

/** Interrupts a line */
export const LINE_GAP: Point = [NaN, NaN]

const BINS = 300
const PARTS = 240
const STEADY_SAMPLES = 15
/** Most watches record at least this often, unless they are paused. */
const LONGEST_SILENCE_SECONDS = 30

/** If a watch records rarely, only gaps of more than three times the average count as pauses. */
const longestSilence = (seconds: Float64Array) =>
  Math.max(LONGEST_SILENCE_SECONDS, (3 * seconds.at(-1)!) / (seconds.length - 1))

/** The samples in sight, with one on either side so that a line reaches the edges. */
function samplesInSight(x: Float64Array, { min, max }: Bounds): SampleSpan {
  const from = Math.max(0, firstSampleFrom(x, min) - 1)
  return { from, to: Math.min(firstSampleFrom(x, max), x.length - 1) }
}

/**
 * A line through the lowest and the highest sample of each bin, so that peaks stay visible. It bridges missing values,
 * unless `breaks` is set.
 */
export function peakLine(x: Float64Array, values: Float64Array, visible: Bounds, breaks = false): Point[] {
  const { from, to } = samplesInSight(x, visible)
  const scale = BINS / (visible.max - visible.min)
  const points: Point[] = []
  let [bin, low, high] = [0, -1, -1]
  const draw = () => {
    if (low < 0) return
    const [first, last] = low < high ? [low, high] : [high, low]
    points.push([x[first]!, values[first]!])
    if (last > first) points.push([x[last]!, values[last]!])
  }
  for (let index = from; index <= to; index += 1) {
    const value = values[index]!
    if (Number.isNaN(value)) {
      if (!breaks || low < 0) continue
      draw()
      points.push(LINE_GAP)
      low = -1
      continue
    }
    const here = Math.floor((x[index]! - visible.min) * scale)
    if (here !== bin || low < 0) {
      draw()
      bin = here
      low = high = index
    } else if (value < values[low]!) low = index
    else if (value > values[high]!) high = index
  }
  draw()
  return points
}

const isKnown = (value: number) => value > 0

/**
 * The median, so that outliers don't count, such as the first steps after a stop or a lost signal. A few dozen values
 * are enough for it.
 */
function usualOf(values: Float64Array): number {
  const stride = Math.ceil(values.length / 40)
  const some = stride > 1 ? values.filter((_, index) => index % stride === 0) : values
  const known = some.filter(isKnown).sort()
  return known[known.length >> 1] ?? NaN
}

/** The best average of `STEADY_SAMPLES` in a row */
function bestOf(values: Float64Array): number {
  let [best, sum] = [NaN, 0]
  for (let index = 0; index < values.length; index += 1) {
    sum += values[index]! || 0
    if (index >= STEADY_SAMPLES) sum -= values[index - STEADY_SAMPLES]! || 0
    if (index >= STEADY_SAMPLES - 1 && !(sum / STEADY_SAMPLES <= best)) best = sum / STEADY_SAMPLES
  }
  return best
}

export interface Outline {
  usual: Point[]
  /** In long parts the best that was held for some seconds, in short ones the same as `usual` */
  best: Point[]
}

/**
 * Speed and cadence jump from sample to sample. The outline shows the usual and the best value of some seconds at a
 * time instead. It breaks at pauses.
 */
export function outlineOf(
  values: Float64Array,
  seconds: Float64Array,
  x: Float64Array,
  span: SampleSpan,
  visible: Bounds,
): Outline {
  const sight = samplesInSight(x, visible)
  const last = Math.min(span.to, sight.to)
  const start = seconds[span.from]!
  const length = seconds[span.to]! - start
  const parts = Math.max(1, Math.round((length / (seconds[sight.to]! - seconds[sight.from]!)) * PARTS))
  const partAt = (index: number) => Math.floor(((seconds[index]! - start) / length) * parts + 1e-9)
  const silence = longestSilence(seconds)
  const isPause = (index: number) => seconds[index + 1]! - seconds[index]! > silence

  const outline: Outline = { usual: [], best: [] }
  let index = Math.max(span.from, sight.from)
  while (index < last) {
    const first = index
    const part = partAt(first)
    if (isPause(first)) {
      outline.usual.push(LINE_GAP)
      outline.best.push(LINE_GAP)
      index += 1
      continue
    }
    do index += 1
    while (index < last && partAt(index) === part && !isPause(index))
    // A sample's value describes the time since the one before it.
    const held = values.subarray(first + 1, index + 1)
    const usual = usualOf(held)
    const best = held.length < 2 * STEADY_SAMPLES ? usual : bestOf(held)
    for (const end of index === last || isPause(index) ? [first, index] : [first]) {
      outline.usual.push([x[end]!, usual])
      outline.best.push([x[end]!, best])
    }
  }
  return outline
}
