/*
 * Gives a planned session and a run shapes whose widths can be compared. The longer distance takes
 * the full width and the other its share of it: 8 km planned and 10 km run give 80% and 100%.
 */
import { computed } from 'vue'
import type { MatchPlan } from '@/lib/api/plan-match'
import type { TrainResultItem } from '@/lib/api/records'
import { sumOf } from '@/lib/checks'
import { activityShape } from '@/training/entries/activity-shape'
import { plannedShape } from '@/training/session/planned-shape'
import { zoneIntensityClass } from '@/training/zones/anchors'

/** The shapes of the planned session and of the run, on one scale */
export function useMatchShapes(plan: () => MatchPlan, activity: () => TrainResultItem | null) {
  const planned = computed(() => plannedShape(plan().details?.trainTask))
  const run = computed(() => {
    const item = activity()
    return item ? activityShape(item, zoneIntensityClass(item.summary?.dominantZone)) : []
  })
  const plannedKm = computed(() => sumOf(planned.value.map(({ grow }) => grow)))
  const runKm = computed(() => activity()?.summary?.distance ?? 0)
  // The 0.1 km keeps the division defined while both distances are 0, as before the run is there.
  const widthOf = (km: number) => ({
    width: `${(100 * km) / Math.max(plannedKm.value, runKm.value, 0.1)}%`,
  })
  return {
    planned,
    run,
    plannedWidth: computed(() => widthOf(plannedKm.value)),
    runWidth: computed(() => widthOf(runKm.value)),
  }
}
