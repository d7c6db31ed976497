import type { CorrectionWindow } from '../../src/lib/api/corrections.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { firstSampleFrom } from '../../src/activity/chart/samples.ts'
import { heartRateAt, type Body } from '../fitness.ts'
import { round } from '../numbers.ts'
import type { Recording } from './recording.ts'

/** Finds where the watch seems to have taken the runner's steps for heartbeats. */

const BLOCK_SECONDS = 20
const MIN_SECONDS = 120
/**
 * In beats per minute. A heart rate is suspicious if it is this close to the step rate, and `TOO_HIGH` above the
 * expected one.
 */
const AS_STEPS = 4
const TOO_HIGH = 20

export function suspectedWindows(recording: Recording, body: Body): CorrectionWindow[] {
  const { samples, seconds, threshold } = recording
  const blocks = Array.from({ length: Math.floor((seconds.at(-1) ?? 0) / BLOCK_SECONDS) }, () => ({
    heart: [] as number[],
    steps: [] as number[],
    speeds: [] as number[],
  }))
  for (const [index, { heartRate, cadence, enhancedSpeed }] of samples.entries()) {
    const block = blocks[Math.floor(seconds[index]! / BLOCK_SECONDS)]
    if (!block || !heartRate || !cadence || !enhancedSpeed) continue
    block.heart.push(heartRate)
    block.steps.push(cadence * 2)
    block.speeds.push(enhancedSpeed)
  }
  const mean = (values: readonly number[]) => sumOf(values) / values.length
  const suspects = blocks.map(({ heart, steps, speeds }) => {
    const [heartRate, stepRate] = [mean(heart), mean(steps)]
    const referenceHeartRate = heartRateAt((mean(speeds) * threshold) / 1000, body)
    const isSuspect = Math.abs(heartRate - stepRate) <= AS_STEPS && heartRate - referenceHeartRate >= TOO_HIGH
    return isSuspect ? { heartRate, stepRate, referenceHeartRate } : null
  })

  const windows: CorrectionWindow[] = []
  for (let from = 0; from < suspects.length; from++) {
    let to = from
    while (suspects[to]) to++
    if ((to - from) * BLOCK_SECONDS >= MIN_SECONDS) {
      const within = suspects.slice(from, to).flatMap((suspect) => suspect ?? [])
      const span = widened(recording, from * BLOCK_SECONDS, to * BLOCK_SECONDS)
      // The blocks that it has been widened to are no window of their own.
      to = Math.ceil(span.toSecond / BLOCK_SECONDS)
      windows.push({
        ...span,
        heartRate: round(mean(within.map(({ heartRate }) => heartRate))),
        stepRate: round(mean(within.map(({ stepRate }) => stepRate))),
        referenceHeartRate: round(mean(within.map(({ referenceHeartRate }) => referenceHeartRate))),
      })
    }
    from = to
  }
  return windows
}

/** The heart rate may start or stop following the steps in the middle of a block. */
function widened({ samples, seconds }: Recording, fromSecond: number, toSecond: number) {
  const isLocked = (index: number) => {
    const { heartRate, cadence } = samples[index] ?? {}
    return Math.abs((heartRate ?? NaN) - 2 * (cadence ?? NaN)) <= 2 * AS_STEPS
  }
  let first = firstSampleFrom(seconds, fromSecond)
  let last = firstSampleFrom(seconds, toSecond) - 1
  while (isLocked(first - 1)) first--
  while (isLocked(last + 1)) last++
  return { fromSecond: seconds[first]!, toSecond: (seconds[last + 1] ?? seconds[last])! }
}
