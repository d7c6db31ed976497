import {
  intensityColor,
  intensityColoursUsable,
  paceZoneOf,
  zoneIntensityClass,
  type IntensityClass,
  type LoadProfile,
} from './anchors'
import { isAtLeastZero } from '@/lib/checks'
import { paceOf } from './reps'
import type { ActivitySegment, SegmentRole } from './segmentation'

/** The colour of a segment, by its intensity or its role */

/** For segments that aren't coloured by intensity */
export const SEGMENT_ROLE_COLORS: Record<SegmentRole, string> = {
  WARMUP: '#c4b500',
  WORK: '#d44848',
  RECOVERY: '#248b55',
  COOLDOWN: '#3982d6',
}

type MeasuredSegment = Pick<ActivitySegment, 'distanceM' | 'durationS'>

const segmentPaceIntensity = (
  segment: MeasuredSegment,
  profile: LoadProfile | null | undefined,
): IntensityClass => zoneIntensityClass(paceZoneOf(paceOf(segment.durationS, segment.distanceM), profile))

/**
 * By intensity if it is known and the anchors allow it, otherwise by role. If `intensity` is undefined, it is derived
 * from the pace; null means that it isn't known.
 */
export function segmentRoleColor(
  role: string | null | undefined,
  segment: MeasuredSegment,
  profile: LoadProfile | null | undefined,
  intensity?: IntensityClass | null,
): string {
  if (intensityColoursUsable(profile)) {
    const shown = intensity === undefined ? segmentPaceIntensity(segment, profile) : intensity
    if (shown && shown !== 'unknown') return intensityColor(shown)
  }
  return SEGMENT_ROLE_COLORS[role as SegmentRole] ?? intensityColor('unknown')
}

/** The roles that the segment could have instead, the likeliest first. */
export function segmentRoleChoices(
  segment: ActivitySegment,
  profile: LoadProfile | null | undefined,
): { role: SegmentRole; color: string }[] {
  const paceColor = intensityColoursUsable(profile) && intensityColor(segmentPaceIntensity(segment, profile))
  const likelihood = (role: SegmentRole) => {
    const probability = segment.roleProbabilities?.[role]
    return isAtLeastZero(probability) && probability <= 1 ? probability : -1
  }
  return (Object.keys(SEGMENT_ROLE_COLORS) as SegmentRole[])
    .filter((role) => role !== segment.role)
    .sort((a, b) => likelihood(b) - likelihood(a))
    .map((role) => ({ role, color: paceColor || SEGMENT_ROLE_COLORS[role] }))
}
