import type { ActivityTrack } from '@/training/track'
import { pausedSeconds, type Pauses } from './pauses'

export interface KmSplit {
  /** From 1 */
  km: number
  /** Without longer pauses */
  seconds: number
  /** The samples at which the kilometre starts and ends */
  fromIndex: number
  toIndex: number
}

const LONGEST_STEP_S = 15
const STANDING_M = 15

/** The full kilometres; none if there are fewer than two, or if the samples are unusable */
export function kmSplitsFromSamples(
  { count, seconds, distance }: ActivityTrack,
  /**
   * The pauses that the watch reported. Samples that are far apart don't show them, because the runner has already
   * moved on before the next sample.
   */
  pauses: Pauses = [],
): KmSplit[] {
  const splits: KmSplit[] = []
  let fromIndex = -1
  let last = -1
  let moving = 0
  for (let index = 0; index < count; index += 1) {
    const metres = distance[index]!
    if (Number.isNaN(metres)) continue
    if (last < 0) {
      fromIndex = last = index
      continue
    }
    const step = seconds[index]! - seconds[last]!
    const run = metres - distance[last]!
    if (step < 0) return []
    const isLong = step > LONGEST_STEP_S
    const paused = isLong ? pausedSeconds(pauses, seconds[last]!, seconds[index]!) : 0
    const moved = isLong && run < STANDING_M ? 0 : step - paused
    moving += moved
    last = index

    const km = splits.length + 1
    const beyond = metres - km * 1000
    if (beyond < 0) continue
    // The step that crosses the kilometre mark is divided between both kilometres.
    const next = (moved * beyond) / (run || 1)
    if (moving <= next || beyond >= 1000) return []
    splits.push({ km, seconds: moving - next, fromIndex, toIndex: index })
    fromIndex = index
    moving = next
  }
  return splits.length > 1 ? splits : []
}
