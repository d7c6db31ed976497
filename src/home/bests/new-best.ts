import type { BestEffort, BestEffortsData } from '@/lib/api/schedule'
import { isRecord, positiveNumberOrNull } from '@/lib/checks'
import { isEstimatedEffort, secondsBehindBest } from './efforts'

/** A new best is celebrated once, on whichever device sees it first. */

/** The bests that the runner has seen on any device: seconds by distance */
type SeenBests = Readonly<Record<string, number>>

export const seenBestsIn = (stored: unknown): SeenBests | null =>
  isRecord(stored) ? (stored as SeenBests) : null

/** Distances whose best is missing or estimated keep the time that was seen before. */
export function addSeenBests(seen: SeenBests | null, { distances }: BestEffortsData): SeenBests {
  const known = distances.flatMap(({ best }) => (best && !isEstimatedEffort(best) ? [best] : []))
  return {
    ...seen,
    ...Object.fromEntries(known.map((best) => [best.distanceM, Math.round(best.elapsedSeconds)])),
  }
}

export interface NewBest extends BestEffort {
  /** The best time until then, which may come from the profile */
  secondsBefore?: number
}

/**
 * The new best with the greatest improvement; null if there is none. Only recent runs count, because runners already
 * know the times in their profile and in old archives that they import.
 */
export function newBestIn({ distances }: BestEffortsData, seen: SeenBests): NewBest | null {
  const steps = distances.flatMap((row) => {
    const { best, distanceM } = row
    const before = positiveNumberOrNull(seen[distanceM])
    if (!best?.trainResultId || isEstimatedEffort(best) || secondsBehindBest(row) !== 0 || !before) return []
    return [{ best: { ...best, secondsBefore: before }, gain: before - Math.round(best.elapsedSeconds) }]
  })
  const greatest = steps.sort((a, b) => b.gain - a.gain)[0]
  return greatest && greatest.gain > 0 ? greatest.best : null
}
