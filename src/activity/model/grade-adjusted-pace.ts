import type { LoadSegment } from '@/lib/api/records'
import { positiveNumberOrNull, sumOf } from '@/lib/checks'
import { revisionOf, segmentIdsOf } from '@/training/zones/lap-zones'
import type { RepBout } from '@/training/zones/reps'

/** The pace that would have been as hard on level ground, and the actual one; seconds per kilometre */
export interface GradeAdjustedPace {
  gap: number
  actual: number
}

interface PacedStretch {
  metres: number
  actual: number
  /** Null if the slope isn't known */
  gap: number | null
}

function pacedStretch(load: LoadSegment): PacedStretch[] {
  const metres = positiveNumberOrNull(load.distanceM)
  const actual = positiveNumberOrNull(load.paceSecPerKm)
  const isAdjusted = load.gradeAdjustmentStatus === 'applied'
  const gap = isAdjusted ? positiveNumberOrNull(load.equivalentPaceSecPerKm) : null
  return metres && actual ? [{ metres, actual, gap }] : []
}

function meanOverDistance(stretches: readonly PacedStretch[]): GradeAdjustedPace | null {
  if (!stretches.some(({ gap }) => gap)) return null
  const total = sumOf(stretches.map(({ metres }) => metres))
  return {
    gap: sumOf(stretches.map(({ metres, gap, actual }) => metres * (gap ?? actual))) / total,
    actual: sumOf(stretches.map(({ metres, actual }) => metres * actual)) / total,
  }
}

/** Of the whole activity; stretches without a known slope count as level. Null if no slope is known */
export const gradeAdjustedSummary = (
  loadSegments: readonly LoadSegment[] | null | undefined,
): GradeAdjustedPace | null => meanOverDistance((loadSegments ?? []).flatMap(pacedStretch))

/** Null unless the slopes of all the rep's segments are known */
export function segmentGapPace(rep: RepBout, loadSegments: readonly LoadSegment[]): GradeAdjustedPace | null {
  const ids = rep.segmentIds?.length ? rep.segmentIds : rep.segmentId ? [rep.segmentId] : []
  const covering = loadSegments.filter((load) => {
    const revision = revisionOf(load)
    const isCurrent = !revision || !rep.segmentationRevision || revision === rep.segmentationRevision
    return isCurrent && segmentIdsOf(load).some((id) => ids.includes(id))
  })
  const covered = new Set(covering.flatMap(segmentIdsOf))
  const stretches = covering.flatMap(pacedStretch)
  const isComplete = stretches.length === covering.length && stretches.every(({ gap }) => gap)
  return isComplete && ids.every((id) => covered.has(id)) ? meanOverDistance(stretches) : null
}

/** Every rep counts the same; null if fewer than half of them are known */
export function averageGradeAdjusted(
  reps: readonly RepBout[],
  loadSegments: readonly LoadSegment[],
): GradeAdjustedPace | null {
  const known = reps.flatMap((rep) => segmentGapPace(rep, loadSegments) ?? [])
  if (!known.length || known.length * 2 < reps.length) return null
  return {
    gap: sumOf(known.map(({ gap }) => gap)) / known.length,
    actual: sumOf(known.map(({ actual }) => actual)) / known.length,
  }
}
