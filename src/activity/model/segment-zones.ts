/*
 * Finds the intensity zones of bouts and segments by matching them with load segments. A bout
 * takes its direct match if there is one; otherwise the times of its segments are added up per
 * zone and the longest wins. Results are stored under a key of kind and start index, by which they
 * must also be looked up. Segment ids only mean something within one revision, so a bout from
 * another revision gets no summed zone.
 */
import type { LoadSegment } from '@/lib/api/records'
import { isContinuousStructure, type RepBout } from '@/training/zones/reps'
import { lapIntensities, type LapIntensity } from '@/training/zones/lap-zones'
import type { ActivitySegmentation, MaybeSegmentation } from '@/training/zones/segmentation'

/** How hard the bouts and segments of an activity were. */

export type SegmentZone = Pick<LapIntensity, 'intensity' | 'label'>
/** By `segmentKey` */
export type SegmentZones = ReadonlyMap<string, SegmentZone | null>

type Bout = Pick<RepBout, 'kind' | 'fromIndex'>

export const segmentKey = ({ kind, fromIndex }: Bout) => `${kind}:${fromIndex}`

/**
 * A bout that isn't in the map and one stored without a zone both give null.
 */
export const segmentZoneOf = (zones: SegmentZones, bout: Bout): SegmentZone | null =>
  zones.get(segmentKey(bout)) ?? null

/** For a bout of several segments: the zone with the longest time; null unless each segment has a zone */
export function dominantSegmentZone(
  { segmentIds, segmentationRevision }: RepBout,
  segmentation: MaybeSegmentation,
  loadSegments: readonly LoadSegment[],
): LapIntensity | null {
  const revision = segmentation?.revision
  // A bout with a single segment has nothing to add up and is left to the direct match in
  // `boutZones`.
  if (!revision || revision !== segmentationRevision || !segmentIds || segmentIds.length < 2) return null
  // An unknown duration becomes 0, so that undefined below can only mean that the segment doesn't
  // exist.
  const secondsOf = new Map(
    segmentation.segments?.map((segment) => [segment.segmentId, segment.durationS ?? 0]),
  )
  const members = segmentIds.map((segmentId) => ({ segmentId, segmentationRevision }))
  const zones = lapIntensities(members, loadSegments, segmentation)

  const totals = new Map<string, { zone: LapIntensity; seconds: number }>()
  for (const [index, segmentId] of segmentIds.entries()) {
    const zone = zones[index]
    const seconds = secondsOf.get(segmentId)
    if (!zone || seconds === undefined) return null
    // Zones are compared by their content, so segments with equal intensity and label share one
    // total.
    const key = `${zone.intensity}:${zone.label}`
    totals.set(key, { zone, seconds: seconds + (totals.get(key)?.seconds ?? 0) })
  }
  // There is at least one total here, so `reduce` needs no initial value. On a tie the zone that
  // occurs first in the bout stays, as a Map keeps the order of insertion even when a total is
  // updated.
  return [...totals.values()].reduce((most, next) => (next.seconds > most.seconds ? next : most)).zone
}

export function boutZones(
  bouts: readonly RepBout[],
  segmentation: MaybeSegmentation,
  loadSegments: readonly LoadSegment[],
): SegmentZones {
  const zones = lapIntensities(bouts, loadSegments, segmentation)
  return new Map(
    bouts.map((bout, index) => [
      segmentKey(bout),
      zones[index] ?? dominantSegmentZone(bout, segmentation, loadSegments),
    ]),
  )
}

// ---- Roles ----

/** Null if it can't be shown segment by segment */
export function segmentationWithRoles(segmentation: MaybeSegmentation): ActivitySegmentation | null {
  if (!segmentation || segmentation.status === 'UNAVAILABLE') return null
  const segments = segmentation.segments ?? []
  const hasRoles = isContinuousStructure(segmentation)
    ? segments.length > 0
    : segments.some(({ evidenceRefs }) => evidenceRefs?.length)
  return hasRoles ? segmentation : null
}

export function zonesBySegmentId(
  snapshot: ActivitySegmentation | null,
  loadSegments: readonly LoadSegment[],
): ReadonlyMap<string, LapIntensity | null> {
  // Without a revision nothing can be matched, so the map stays empty. This is also why `snapshot`
  // can't be null in the callback below.
  const segments = snapshot?.revision ? (snapshot.segments ?? []) : []
  const members = segments.map(({ segmentId }) => ({ segmentId, segmentationRevision: snapshot!.revision }))
  const zones = lapIntensities(members, loadSegments, snapshot)
  return new Map(segments.map(({ segmentId }, index) => [segmentId, zones[index] ?? null]))
}
