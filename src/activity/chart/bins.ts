import type { SampleSpan } from '@/training/track'
import type { Bounds } from '@/charts/axis-range'
import { firstSampleFrom } from './samples'

/** What is drawn of the samples in sight: some hundred points a lane, however long the activity was. */

export type Point = [x: number, y: number]

/** Interrupts a line */
export const BREAK: Point = [NaN, NaN]

const BINS = 300
const PARTS = 240
const STEADY_SAMPLES = 15
/** Most watches write at least so often, unless they are paused. */
const LONGEST_SILENCE_SECONDS = 30

/** One that writes sparsely is silent for longer, but never for three times as long as usual. */
const longestSilence = (seconds: Float64Array) =>
  Math.max(LONGEST_SILENCE_SECONDS, (3 * seconds.at(-1)!) / (seconds.length - 1))

/** The samples in sight, with one on either side so that a line reaches the edges. */
function samplesInSight(x: Float64Array, { min, max }: Bounds): SampleSpan {
  const from = Math.max(0, firstSampleFrom(x, min) - 1)
  return { from, to: Math.min(firstSampleFrom(x, max), x.length - 1) }
}

/**
 * A line with every peak: where samples crowd, the lowest and the highest of a bin remain. It runs on over gaps, unless
 * it `breaks` there.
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
  for (let place = from; place <= to; place += 1) {
    const value = values[place]!
    if (Number.isNaN(value)) {
      if (!breaks || low < 0) continue
      draw()
      points.push(BREAK)
      low = -1
      continue
    }
    const here = Math.floor((x[place]! - visible.min) * scale)
    if (here !== bin || low < 0) {
      draw()
      bin = here
      low = high = place
    } else if (value < values[low]!) low = place
    else if (value > values[high]!) high = place
  }
  draw()
  return points
}

const isKnown = (value: number) => value > 0

/** Neither the steps in which a runner gets going nor a lost signal count in it. A few dozen values tell as much. */
function usualOf(values: Float64Array): number {
  const stride = Math.ceil(values.length / 40)
  const some = stride > 1 ? values.filter((_, place) => place % stride === 0) : values
  const known = some.filter(isKnown).sort()
  return known[known.length >> 1] ?? NaN
}

/** The best mean over some samples in a row */
function bestOf(values: Float64Array): number {
  let [best, sum] = [NaN, 0]
  for (let place = 0; place < values.length; place += 1) {
    sum += values[place]! || 0
    if (place >= STEADY_SAMPLES) sum -= values[place - STEADY_SAMPLES]! || 0
    if (place >= STEADY_SAMPLES - 1 && !(sum / STEADY_SAMPLES <= best)) best = sum / STEADY_SAMPLES
  }
  return best
}

export interface Outline {
  usual: Point[]
  /** Where a part is long, the best that was held for some seconds in it */
  best: Point[]
}

/**
 * Speeds and cadences jump from sample to sample; what a runner means by them is how the next seconds went. The outline
 * of a stretch has that for each of its parts, and breaks where nobody moved.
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
  const partAt = (place: number) => Math.floor(((seconds[place]! - start) / length) * parts + 1e-9)
  const silence = longestSilence(seconds)
  const isPause = (place: number) => seconds[place + 1]! - seconds[place]! > silence

  const outline: Outline = { usual: [], best: [] }
  let place = Math.max(span.from, sight.from)
  while (place < last) {
    const first = place
    const part = partAt(first)
    if (isPause(first)) {
      outline.usual.push(BREAK)
      outline.best.push(BREAK)
      place += 1
      continue
    }
    do place += 1
    while (place < last && partAt(place) === part && !isPause(place))
    // A sample tells of the way to it.
    const held = values.subarray(first + 1, place + 1)
    const usual = usualOf(held)
    const best = held.length < 2 * STEADY_SAMPLES ? usual : bestOf(held)
    for (const end of place === last || isPause(place) ? [first, place] : [first]) {
      outline.usual.push([x[end]!, usual])
      outline.best.push([x[end]!, best])
    }
  }
  return outline
}
