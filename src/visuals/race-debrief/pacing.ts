import { sumOf } from '@/lib/checks'

/** Whether a race was begun too fast, and how it might have gone otherwise. Paces are in seconds per kilometre. */

interface Split {
  pace: number
}

const EARLY = 5

const early = (count: number) => Math.max(1, Math.round(count))

/**
 * Whether the first splits gained at least 10 s/km in total on the reference, and the later ones lost at least 20. If
 * fewer than five splits count as the first ones, less is enough. False if there are too few splits to tell.
 */
export function detectFastStart(splits: readonly Split[], reference: number, earlyCount = EARLY): boolean {
  const count = early(earlyCount)
  const isLong = count >= EARLY
  const fewest = isLong ? 8 : Math.max(4, 2 * count)
  if (splits.length < fewest || !Number.isFinite(reference) || reference <= 0) return false
  const [first, rest] = [splits.slice(0, count), splits.slice(count)]
  const gained = -sumOf(first.map(({ pace }) => pace - reference))
  const lost = sumOf(rest.map(({ pace }) => Math.max(0, pace - reference)))
  return isLong
    ? gained >= 10 && lost >= 20
    : gained >= Math.max(4, 2 * count) && lost >= Math.max(6, 3 * count)
}

/**
 * The pace of each split after a slower start. The time that this start costs, times `payback`, is regained in the
 * later splits slower than `reference`, but never more than was lost there.
 */
export function simulateEvenStart(
  splits: readonly Split[],
  reference: number,
  { slowerBy, payback, earlyCount = EARLY }: { slowerBy: number; payback: number; earlyCount?: number },
): number[] {
  const paces = splits.map(({ pace }) => pace)
  if (slowerBy <= 0) return paces
  const count = Math.max(1, Math.min(paces.length, early(earlyCount)))
  const fadeOf = (pace: number) => Math.max(0, pace - reference)
  const fade = sumOf(paces.slice(count).map(fadeOf))
  const share = fade > 0 ? Math.min(1, (count * slowerBy * payback) / fade) : 0
  return paces.map((pace, index) => (index < count ? pace + slowerBy : pace - fadeOf(pace) * share))
}
