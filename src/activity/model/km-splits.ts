import type { ActivityTrack } from '../track'

export interface KmSplit {
  /** From 1 */
  km: number
  /** Without pauses */
  seconds: number
  /** The samples of its start and its end */
  fromIndex: number
  toIndex: number
}

const LONGEST_STEP_S = 15
const STANDING_M = 15

/** The full kilometres; none where there are fewer than two, or the record contradicts itself. */
export function kmSplitsFromSamples({ count, seconds, distance }: ActivityTrack): KmSplit[] {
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
    const isPause = step > LONGEST_STEP_S && metres - distance[last]! < STANDING_M
    if (step < 0) return []
    if (!isPause) moving += step
    last = index

    const km = splits.length + 1
    if (metres < km * 1000) continue
    if (!moving || metres >= (km + 1) * 1000) return []
    splits.push({ km, seconds: moving, fromIndex, toIndex: index })
    fromIndex = index
    moving = 0
  }
  return splits.length > 1 ? splits : []
}
