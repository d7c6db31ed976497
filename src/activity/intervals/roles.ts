import {
  INTENSITY_LABELS,
  intensityColor,
  intensityColoursUsable,
  type IntensityClass,
  type LoadProfile,
} from '@/training/zones/anchors'
import { segmentRoleColor } from '@/training/zones/segment-colors'
import type { ActivitySegment, ActivitySegmentation, SegmentRole } from '@/training/zones/segmentation'
import type { SegmentZone } from '../model/segment-zones'
import type { IntervalDetailRow } from './detail-rows'

/** The roles of segments in a session, and how they are shown */

const ROLE_LABELS: Record<SegmentRole, string> = {
  WARMUP: '热身',
  WORK: '训练',
  RECOVERY: '恢复',
  COOLDOWN: '冷身',
}

export const isSegmentRole = (role: unknown): role is SegmentRole =>
  typeof role === 'string' && Object.hasOwn(ROLE_LABELS, role)

export const roleLabel = (role: string | null | undefined): string =>
  isSegmentRole(role) ? ROLE_LABELS[role] : '待确认'

/** A chosen role is stored under the segment's `roleKey`, so there is no choice if another segment has the same key. */
export const isRoleEditable = (segment: ActivitySegment, { revision, segments }: ActivitySegmentation) =>
  Boolean(
    revision &&
    segment.roleKey &&
    segments?.every(
      ({ roleKey, segmentId }) => roleKey !== segment.roleKey || segmentId === segment.segmentId,
    ),
  )

type Look = Pick<IntervalDetailRow, 'role' | 'zone' | 'distanceM' | 'durationS'>

interface Session {
  /** False for a continuous run */
  showRoles: boolean
  profile: LoadProfile | null | undefined
}

/** The intensity to name in a row; null for warm-ups and cool-downs, and if it isn't known well enough */
export function namedZone({ role, zone }: Look, { showRoles, profile }: Session): SegmentZone | null {
  if (role === 'WARMUP' || role === 'COOLDOWN') return null
  if (showRoles && !intensityColoursUsable(profile)) return null
  const isNamed =
    zone && zone.intensity !== 'unknown' && zone.label.trim() && zone.label !== INTENSITY_LABELS.unknown
  return isNamed ? zone : null
}

const colorOf = (intensity: IntensityClass | undefined) =>
  intensity && intensity !== 'unknown' ? intensityColor(intensity) : undefined

export const rowColor = (row: Look, session: Session): string | undefined =>
  session.showRoles
    ? segmentRoleColor(row.role, row, session.profile, row.zone?.intensity)
    : colorOf(row.zone?.intensity)

/** Warm-ups, recoveries and cool-downs are drawn paler. */
export const isEasyRole = (role: string | null) => isSegmentRole(role) && role !== 'WORK'
