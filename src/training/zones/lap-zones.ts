/*
 * Gives each lap the zone of the load segments computed for it. Load segments are first narrowed
 * to those valid for the segmentation, then indexed by segment id, and each lap looks up its own
 * ids there. A lap gets null as soon as a segment is uncovered, the revisions differ or its loads
 * disagree, so a doubtful intensity isn't shown.
 */
import type { IntensityZone, LoadSegment } from '@/lib/api/records'
import { zoneIntensityClass, type IntensityClass } from './anchors'
import { usableRevision, type MaybeSegmentation, type SegmentSpan } from './segmentation'

/** How hard each lap was, if its load segments agree */

export interface LapIntensity {
  zone: IntensityZone | null
  label: string
  intensity: IntensityClass
}

/**
 * Both spellings of the field are accepted; the camel-case one wins if both are set.
 */
export const revisionOf = (load: LoadSegment) => load.segmentationRevision ?? load.segmentation_revision
export const segmentIdsOf = (load: LoadSegment) => load.segmentIds ?? load.segment_ids ?? []

const CANONICAL_ID = /^seg-[0-9a-f]{64}$/

export function matchSegmentationRevision(
  segmentation: MaybeSegmentation,
  loadSegments: readonly LoadSegment[] | null | undefined,
): LoadSegment[] {
  const revision = usableRevision(segmentation)
  if (!revision || !loadSegments?.length) return []
  const current = loadSegments.filter((load) => revisionOf(load) === revision)
  if (current.length) return current
  // A canonical id depends only on what its segment covers, so older results still hold for unchanged segments.
  const known = new Set(
    segmentation?.segments?.map((segment) => segment.segmentId).filter((id) => CANONICAL_ID.test(id)),
  )
  // The load must name a revision and at least one id. Without the length check an empty list
  // would pass, since `every` is true for it.
  return loadSegments.filter((load) => {
    const ids = segmentIdsOf(load)
    return revisionOf(load) && ids.length > 0 && ids.every((id) => known.has(id))
  })
}

/**
 * Expects at least one load. A single load agrees with itself.
 */
function agree(loads: readonly LoadSegment[]): boolean {
  const [first, ...others] = loads
  return others.every(
    (load) =>
      revisionOf(load) === revisionOf(first!) &&
      load.zone === first!.zone &&
      load.trainingClass === first!.trainingClass,
  )
}

/** For each lap the load segment that gives its zone; null unless load segments cover the whole lap and agree */
export function segmentZonesFor(
  laps: readonly SegmentSpan[],
  loadSegments: readonly LoadSegment[] | null | undefined,
  segmentation?: MaybeSegmentation,
): (LoadSegment | null)[] {
  const candidates = segmentation
    ? matchSegmentationRevision(segmentation, loadSegments)
    : (loadSegments ?? [])
  const loadsById = new Map<string, LoadSegment[]>()
  for (const load of candidates) {
    for (const id of segmentIdsOf(load)) {
      const loads = loadsById.get(id)
      if (loads) loads.push(load)
      else loadsById.set(id, [load])
    }
  }

  return laps.map((lap) => {
    const revision = lap.segmentationRevision
    const ids = lap.segmentIds ?? (lap.segmentId ? [lap.segmentId] : [])
    // A lap cut from another revision has ids that may not belong to this segmentation.
    if (!ids.length || !revision || (segmentation && revision !== segmentation.revision)) return null
    const covering = ids.map((id) => {
      const loads = loadsById.get(id) ?? []
      // With a segmentation the candidates are already matched and may rightly carry an older
      // revision, so comparing again would drop them. Without one, this is the only check of the
      // revision.
      return segmentation ? loads : loads.filter((load) => revisionOf(load) === revision)
    })
    // One uncovered segment is enough to leave the whole lap without a zone.
    if (covering.some((loads) => !loads.length)) return null
    const loads = covering.flat()
    return agree(loads) ? loads[0]! : null
  })
}

export function lapIntensities(
  laps: readonly SegmentSpan[],
  loadSegments: readonly LoadSegment[] | null | undefined,
  segmentation?: MaybeSegmentation,
): (LapIntensity | null)[] {
  return segmentZonesFor(laps, loadSegments, segmentation).map(
    (load) =>
      load && {
        zone: load.zone ?? null,
        label: load.trainingClassName || load.zoneName || '强度未知',
        intensity: zoneIntensityClass(load.zone, load.trainingClass),
      },
  )
}
