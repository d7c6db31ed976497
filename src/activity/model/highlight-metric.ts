/*
 * Picks the one figure that stands out in an activity. A rep with a usable pace wins over the
 * fastest kilometre, and among kilometre figures a speed wins over a pace. The supporting text of
 * a kilometre gives the matching average, or else the duration, and may be empty.
 */
import { distance, pace, quantityText, type Quantity } from '@/training/quantities'
import type { RepBout } from '@/training/zones/reps'
import { summarizeReps } from './rep-rows'
import type { ActivityViewModel } from './view-model'

export interface HighlightMetric extends Quantity {
  kind: 'rep' | 'fastest-km'
  label: string
  /** The rep's distance */
  size?: string
  support: string
}

/** 400 米, 1.00 公里; empty without a distance */
export function formatMetersOrKm(metres: number | null | undefined): string {
  // `Number.isFinite` is false for null and undefined too, so the non-null assertions after it
  // hold.
  if (!Number.isFinite(metres) || metres! <= 0) return ''
  return metres! < 1000 ? `${Math.round(metres!)} 米` : quantityText(distance(metres! / 1000, 2))
}

const joined = (...parts: (string | null | undefined)[]) => parts.filter(Boolean).join(' · ')

function fastestRep(reps: readonly RepBout[]): HighlightMetric | null {
  const { avgPaceSecPerKm, bestPaceSecPerKm } = summarizeReps(reps)
  const fastest = pace(bestPaceSecPerKm)
  if (!fastest) return null
  const average = pace(avgPaceSecPerKm)
  // Of reps with equal pace the last is taken. The comparison is exact, so it needs the unrounded
  // pace of a rep; without a match `size` is empty and `joined` leaves it out of the label.
  const best = reps.filter(({ paceSecPerKm }) => paceSecPerKm === bestPaceSecPerKm).at(-1)
  const size = formatMetersOrKm(best?.distanceM)
  return {
    kind: 'rep',
    label: joined('最快一组', size),
    size,
    ...fastest,
    support: joined(average && `组均 ${quantityText(average)}`, `共 ${reps.length} 组`),
  }
}

/** The fastest rep, or else the fastest kilometre */
export function activityHighlightMetric(
  activityData: Pick<ActivityViewModel, 'fastestKm' | 'fastestKmSpeed' | 'avgPace' | 'avgSpeed' | 'duration'>,
  reps: readonly RepBout[],
): HighlightMetric | null {
  const { fastestKm, fastestKmSpeed, avgPace, avgSpeed, duration } = activityData
  const time = duration ? `用时 ${duration}` : ''
  const rep = fastestRep(reps)
  if (rep) return rep
  if (fastestKmSpeed) {
    const support = avgSpeed ? `均速 ${quantityText(avgSpeed)}` : time
    return { kind: 'fastest-km', label: '最快 1 公里', ...fastestKmSpeed, support }
  }
  if (!fastestKm) return null
  const support = avgPace ? `均配 ${quantityText(avgPace)}` : time
  return { kind: 'fastest-km', label: '最快公里', ...fastestKm, support }
}
