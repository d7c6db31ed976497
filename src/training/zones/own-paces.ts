import type { PaceBand, PaceRange } from '@/training/inputs/pace-range'

/** The runner's own pace for a zone, from the fastest to the slowest of its bands */
export function ownPaceOf(
  bands: readonly PaceBand[] | null,
  zone: string | null | undefined,
): PaceRange | null {
  const own = (bands ?? []).filter((band) => band.zone === zone)
  if (!own.length) return null
  return {
    fast: Math.round(Math.min(...own.map(({ fast }) => fast))),
    slow: Math.round(Math.max(...own.map(({ slow }) => slow))),
  }
}
