/*
 * Sorts samples into bins by their share of the greatest distance and averages each bin.
 */
import type { ActivityTrack } from '@/training/track'

/** Mean elevations of equal parts of the distance; empty if fewer than half of the parts have one */
export function elevationProfileBins({ count, distance, elevation }: ActivityTrack, bins = 60): number[] {
  const total = distance.reduce((most, metres) => (metres > most ? metres : most), 0)
  if (!total) return []
  const sums = new Float64Array(bins)
  const counts = new Float64Array(bins)
  for (let index = 0; index < count; index += 1) {
    const height = elevation[index]!
    // The farthest sample would land one past the end: 1000 of 1000 metres with 4 bins gives 4,
    // clamped to 3.
    const bin = Math.min(bins - 1, Math.floor((distance[index]! / total) * bins))
    if (Number.isNaN(height) || Number.isNaN(bin)) continue
    sums[bin]! += height
    counts[bin]! += 1
  }
  if (counts.filter(Boolean).length < bins / 2) return []

  const profile: number[] = []
  for (let bin = 0; bin < bins; bin += 1) {
    // Empty bins before the first height are skipped, so the profile can be shorter than `bins`.
    const height = counts[bin] ? sums[bin]! / counts[bin]! : profile.at(-1)
    if (height !== undefined) profile.push(height)
  }
  return profile
}
