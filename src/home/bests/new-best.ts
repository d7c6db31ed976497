import type { BestEffort, BestEffortsData } from '@/lib/api/schedule'
import { isRecord, positiveNumberOrNull } from '@/lib/checks'
import { gapOf, isEstimatedEffort } from './efforts'

/** A run that was faster than all before it is celebrated, once, on whichever device sees it first. */

/** Seconds by distance, as the runner knows them; the display preference that holds them goes to every device. */
type SeenBests = Readonly<Record<string, number>>
export const SEEN_BESTS = 'seenPersonalBests'

export const seenBestsIn = (stored: unknown): SeenBests | null =>
  isRecord(stored) ? (stored as SeenBests) : null

/** A distance that is missing for now keeps what was known of it. */
export function withBests(seen: SeenBests | null, { distances }: BestEffortsData): SeenBests {
  const known = distances.flatMap(({ best }) => (best && !isEstimatedEffort(best) ? [best] : []))
  return {
    ...seen,
    ...Object.fromEntries(known.map((best) => [best.distanceM, Math.round(best.elapsedSeconds)])),
  }
}

export interface NewBest extends BestEffort {
  /** What the runner had until then, be it by his own word */
  secondsBefore?: number
}

/**
 * The greatest step forward. Only a run of late is one: an old archive that comes in, or a time in the profile, is no
 * news to who ran it.
 */
export function newBestIn({ distances }: BestEffortsData, seen: SeenBests): NewBest | null {
  const steps = distances.flatMap((row) => {
    const { best, distanceM } = row
    const before = positiveNumberOrNull(seen[distanceM])
    if (!best?.trainResultId || isEstimatedEffort(best) || gapOf(row) !== 0 || !before) return []
    return [{ best: { ...best, secondsBefore: before }, gain: before - Math.round(best.elapsedSeconds) }]
  })
  const greatest = steps.sort((a, b) => b.gain - a.gain)[0]
  return greatest && greatest.gain > 0 ? greatest.best : null
}
