import type { CorrectionWindow } from '@/lib/api/corrections'

export type HeartRateWindow = Pick<CorrectionWindow, 'fromSecond' | 'toSecond'>

export const isWithinWindows = (second: number, windows: readonly HeartRateWindow[]) =>
  windows.some(({ fromSecond, toSecond }) => second >= fromSecond && second < toSecond)

/** How many seconds are averaged on each side of a window */
const ANCHOR_SECONDS = 30

/**
 * The corrected heart rate: in each window, a straight line from the average just before it to the one just after it,
 * or a level line if only one is known. NaN outside the windows, for samples without a heart rate, and if neither
 * average is known. The service corrects runs by the same rule.
 */
export function correctedHeartRate(
  seconds: ArrayLike<number>,
  heartRate: ArrayLike<number>,
  windows: readonly HeartRateWindow[],
): Float64Array {
  const repaired = new Float64Array(seconds.length).fill(NaN)
  const meanBetween = (from: number, to: number) => {
    let [sum, count] = [0, 0]
    for (let index = 0; index < seconds.length; index += 1) {
      const second = seconds[index]!
      if (second < from || second >= to || isWithinWindows(second, windows) || !(heartRate[index]! > 0))
        continue
      sum += heartRate[index]!
      count += 1
    }
    return count ? sum / count : null
  }
  for (const { fromSecond, toSecond } of windows) {
    const before = meanBetween(fromSecond - ANCHOR_SECONDS, fromSecond)
    const after = meanBetween(toSecond, toSecond + ANCHOR_SECONDS)
    const [start, end] = [before ?? after, after ?? before]
    if (start === null || end === null) continue
    for (let index = 0; index < seconds.length; index += 1) {
      const second = seconds[index]!
      if (second < fromSecond || second >= toSecond || !(heartRate[index]! > 0)) continue
      repaired[index] = start + ((end - start) * (second - fromSecond)) / (toSecond - fromSecond)
    }
  }
  return repaired
}
