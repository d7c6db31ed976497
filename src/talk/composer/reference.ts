/*
 * Rebuilds a reference to a plan or activity from a value of unknown shape.
 * normalizeDraftReference decides whether the reference itself is usable, then passes its summary
 * on to normalizeReferenceSummary, which can reject that part alone.
 */
import type { DiscussionReference, DiscussionReferenceSummary, ReferenceKind } from '@/lib/api/talk'
import { finiteNumberOrNull, isRecord, textOrNull } from '@/lib/checks'

/** Stored references may be outdated or damaged, so only fields of the right type are read. */

export function normalizeReferenceSummary(
  value: unknown,
  kind: ReferenceKind,
  id: number,
): DiscussionReferenceSummary | null {
  // The summary must describe the very thing referred to: one with id 8 inside a reference with id
  // 7 gives null.
  if (!isRecord(value) || value.kind !== kind || value.id !== id || typeof value.title !== 'string')
    return null
  return {
    id,
    kind,
    title: value.title,
    planDate: textOrNull(value.planDate),
    activityDate: textOrNull(value.activityDate),
    activityType: textOrNull(value.activityType),
    ownerName: textOrNull(value.ownerName),
    ownerId: finiteNumberOrNull(value.ownerId),
    distanceKm: finiteNumberOrNull(value.distanceKm),
    durationSeconds: finiteNumberOrNull(value.durationSeconds),
    participantCount: finiteNumberOrNull(value.participantCount),
  }
}

export function normalizeDraftReference(value: unknown): DiscussionReference | null {
  if (!isRecord(value) || typeof value.id !== 'number') return null
  if (value.kind !== 'PLAN' && value.kind !== 'ACTIVITY') return null
  const { kind, id } = value
  // A rejected summary becomes null, while the reference survives with its kind and id.
  return { kind, id, summary: normalizeReferenceSummary(value.summary, kind, id) }
}
