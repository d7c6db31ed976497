import type { ZonePaces } from './zone-paces'

type Band = Pick<ZonePaces, 'fast' | 'slow'>

/** An open end of a band lies beyond all paces: by this share of their range, but at least by this many seconds. */
const OPEN_SHARE = 0.08
const OPEN_SECONDS = 10
const MIN_WIDTH = 2

const isPace = (pace: number | null) => pace !== null

/** All bands on one ruler from slow to fast, in per cent; null for a band without a pace */
export function paceScale(bands: readonly Band[]): ({ left: number; width: number } | null)[] {
  const paces = bands.flatMap(({ fast, slow }) => [fast, slow]).filter(isPace)
  const known = bands.filter(({ fast, slow }) => isPace(fast) || isPace(slow))
  const [fastest, slowest] = [Math.min(...paces), Math.max(...paces)]
  const reach = Math.max(OPEN_SECONDS, (slowest - fastest) * OPEN_SHARE)
  const end = known.some(({ fast }) => !isPace(fast)) ? fastest - reach : fastest
  const start = known.some(({ slow }) => !isPace(slow)) ? slowest + reach : slowest
  const positionOf = (pace: number) => ((start - pace) / Math.max(1, start - end)) * 100
  return bands.map((band) => {
    if (!known.includes(band)) return null
    const left = band.slow === null ? 0 : positionOf(band.slow)
    const right = band.fast === null ? 100 : positionOf(band.fast)
    return { left: Math.min(left, 100 - MIN_WIDTH), width: Math.max(MIN_WIDTH, right - left) }
  })
}
