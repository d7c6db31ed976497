import type { PlanSegment } from '@/lib/api/plan-sessions'
import { zoneCssVar } from '../workout/zone-names'
import { zoneIntensityClass, type IntensityClass } from '../zones/anchors'

export interface ProfileBar {
  key: string
  /** Relative width */
  grow: number
  /** Per cent of the profile's height */
  height: number
  color: string
  rest: boolean
}

const MAX_REPEATS = 20

/** The height of a bar for each intensity, planned or done, in per cent of the highest */
export const INTENSITY_HEIGHTS: Readonly<Record<IntensityClass, number>> = {
  recovery: 22,
  aerobic: 35,
  threshold: 48,
  critical: 61,
  interval: 74,
  speed: 87,
  sprint: 100,
  unknown: 30,
}
export const effortHeight = (zone: string | null | undefined) => INTENSITY_HEIGHTS[zoneIntensityClass(zone)]

const bar = (
  key: string,
  km: number | null | undefined,
  zone: string | null | undefined,
  rest: boolean,
): ProfileBar => ({
  key,
  grow: km ?? 0,
  height: effortHeight(zone),
  color: `var(${zoneCssVar(zone)})`,
  rest,
})

function segmentBars({ repeat, distanceKm, zone, kind, recovery }: PlanSegment, index: number): ProfileBar[] {
  const count = Math.min(repeat ?? 1, MAX_REPEATS)
  return Array.from({ length: count }, (_, round) => {
    const key = `${index}-${round}`
    const work = bar(key, distanceKm, zone, kind === 'recovery')
    const hasRecovery = recovery && round < count - 1
    return hasRecovery ? [work, bar(`${key}-r`, recovery.distanceKm, recovery.zone || 'Z1', true)] : [work]
  }).flat()
}

/** The steps of a session as bars, as high as their intensity; technique isn't drawn. */
export function sessionProfileBarData(segments: readonly PlanSegment[] | null | undefined): ProfileBar[] {
  const steps = (segments ?? []).filter((segment) => segment.kind !== 'technique')
  const bars = steps.flatMap(segmentBars)
  // Times and distances share no scale: if a segment has only a time, all bars are equally wide.
  const isTimed = steps.some(({ durationS, distanceKm }) => (durationS ?? 0) > 0 && !((distanceKm ?? 0) > 0))
  if (isTimed) return bars.map((item) => ({ ...item, grow: 1 }))
  return bars.some((item) => item.grow > 0) ? bars : []
}
