import type { StrengthSet } from '@/lib/api/strength'

/** An exercise as a row of blocks, one for each set: the width shows how much was done, the height the weight. */

export interface SetBlock {
  /** Its width, relative to the other blocks */
  grow: number
  /** Per cent */
  height: number
  /** 60 × 6 */
  text: string
}

/** The height of the heaviest set, which leaves room above it */
const TALLEST = 82
const WITHOUT_WEIGHT = 36

const amountOf = ({ reps, durationSec, distanceM, rounds }: StrengthSet) =>
  reps ?? durationSec ?? distanceM ?? rounds ?? 0

/** What was done, short enough to fit under a block */
function setText({ weightKg, reps, durationSec, distanceM, rounds }: StrengthSet): string {
  if (weightKg !== null && reps) return `${weightKg} × ${reps}`
  if (reps) return distanceM ? `${reps} × ${distanceM} 米` : `${reps} 次`
  if (durationSec) return `${durationSec} 秒`
  if (distanceM) return `${distanceM} 米`
  return rounds ? `${rounds} 轮` : ''
}

export function strengthSetBlocks(sets: readonly StrengthSet[]): SetBlock[] {
  const heaviest = Math.max(0, ...sets.map(({ weightKg }) => weightKg ?? 0))
  const amounts = sets.map(amountOf)
  const most = Math.max(1, ...amounts)
  return sets.map((set, index) => ({
    // A set without an amount is as wide as the widest.
    grow: amounts[index] || most,
    height: heaviest ? Math.max(4, (TALLEST * (set.weightKg ?? 0)) / heaviest) : WITHOUT_WEIGHT,
    text: setText(set),
  }))
}
