import type { TrainResultItem } from '@/lib/api/records'
import { intensityColor, type IntensityClass } from '../zones/anchors'
import { lapIntensities } from '../zones/lap-zones'
import { segmentationLaps, segmentationOf, type SegmentRole } from '../zones/segmentation'
import { INTENSITY_HEIGHTS, type ProfileBar } from '../session/bars'

/** The shape of a finished activity: how far at which intensity */

const EASY_ROLES = new Set<SegmentRole | null | undefined>(['WARMUP', 'RECOVERY', 'COOLDOWN'])

/** A bar for a part of a session or an activity, as high as its intensity */
export const shapeBar = (
  key: string,
  grow: number,
  intensity: IntensityClass,
  rest: boolean,
): ProfileBar => ({
  key,
  grow,
  height: INTENSITY_HEIGHTS[intensity],
  color: intensityColor(intensity),
  rest,
})

/**
 * A bar for each lap with a distance. Neighbours of the same intensity are joined, except the work intervals of an
 * interval session. A single bar if no lap's intensity is known.
 */
export function activityShape(item: TrainResultItem, intensity: IntensityClass): ProfileBar[] {
  const segmentation = segmentationOf(item.trainResult)
  const laps = segmentationLaps(segmentation)
  const intensities = lapIntensities(laps, item.trainingLoadSegments, segmentation)
  if (!intensities.some(Boolean)) return [shapeBar('0', 1, intensity, false)]

  const roles = new Map(segmentation?.segments?.map(({ segmentId, role }) => [segmentId, role]))
  const hasWork = segmentation?.structure?.type === 'INTERVAL'
  const bars: ProfileBar[] = []
  for (const [index, { segmentIds, totalDistanceMeters }] of laps.entries()) {
    const metres = totalDistanceMeters ?? 0
    if (!metres) continue
    const rest = hasWork && EASY_ROLES.has(roles.get(segmentIds[0]!))
    const bar = shapeBar(String(index), metres, intensities[index]?.intensity ?? 'unknown', rest)
    const last = bars.at(-1)
    if (last?.color === bar.color && last.rest === rest && (rest || !hasWork)) last.grow += metres
    else bars.push(bar)
  }
  return bars
}

const SLOWEST_HEIGHT = 40

/** A bar's height for each kilometre of a race, in per cent: 100 for the fastest, down to 40 for slower ones */
export function kilometreHeights(item: TrainResultItem): number[] {
  const splits = segmentationOf(item.trainResult)?.kilometerSplits ?? []
  const times = splits.flatMap(({ durationS }) => (durationS ? [durationS] : []))
  const [fastest, slowest] = [Math.min(...times), Math.max(...times)]
  return times.map(
    (time) => 100 - ((100 - SLOWEST_HEIGHT) * (time - fastest)) / Math.max(1, slowest - fastest),
  )
}
