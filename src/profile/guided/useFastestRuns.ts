/*
 * Reduces the best efforts to one run for each distance that has a usable one, and offers them by
 * distance or as the single best by VDOT. Both follow `efforts`, and find nothing while it has no
 * value.
 */
import { computed } from 'vue'
import type { DateKey } from '@/lib/time'
import { PB_PACE_FACTORS, type BestTimeKey } from '@/training/ability/estimate'
import { useBestEfforts } from '@/training/ability/useBestEfforts'
import { vdotFromEffort } from '@/training/ability/vdot'

interface FastestRun {
  key: BestTimeKey
  seconds: number
  date: DateKey
  vdot: number
}

/** The runner's fastest run over each distance, a recent one if possible, for steps that ask for a time */
export function useFastestRuns() {
  const { efforts } = useBestEfforts()
  const runs = computed(() =>
    PB_PACE_FACTORS.flatMap(({ key, km }): FastestRun[] => {
      const metres = km * 1000
      // Allows a difference of under a metre, since a half marathon is 21097.5 m here.
      const over = efforts.value?.distances.find(({ distanceM }) => Math.abs(distanceM - metres) < 1)
      const run = over?.recent ?? over?.best
      if (!run?.trainResultId || !run.date) return []
      const seconds = Math.round(run.elapsedSeconds)
      // A run without a VDOT counts as 0, so it can't displace another in `best`; of equal runs,
      // the earlier one stays.
      return [{ key, seconds, date: run.date.slice(0, 10), vdot: vdotFromEffort(metres, seconds) ?? 0 }]
    }),
  )
  return {
    fastestOver: (distance: BestTimeKey) => runs.value.find(({ key }) => key === distance),
    best: computed(() =>
      runs.value.reduce<FastestRun | null>((best, run) => (best && best.vdot >= run.vdot ? best : run), null),
    ),
  }
}
