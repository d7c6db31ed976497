import type { RepBout } from '@/training/zones/reps'

/** A rep for tests, by its distance and its time */
export const rep = (distanceM: number, durationS: number, more: Partial<RepBout> = {}): RepBout => ({
  kind: 'work',
  fromIndex: 0,
  toIndex: 0,
  groupIds: [],
  evidenceRefs: [],
  canonicalSourceRanges: [],
  distanceM,
  durationS,
  paceSecPerKm: distanceM ? (durationS * 1000) / distanceM : null,
  avgHeartRate: null,
  avgCadence: null,
  ...more,
})
