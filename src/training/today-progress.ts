import type { ScheduleData } from '@/lib/api/records'
import type { DateKey } from '@/lib/time'
import { finiteNumberOrNull } from '@/lib/checks'
import { taskLoad } from './workout/targets'
import { treeDistanceKm, walkWorkout } from './workout/walk'

export interface TodayProgress {
  /** km */
  distance: number
  targetDistance: number
  load: number
  /** 0 also if `load` was calculated by another method, so that the two can't be compared */
  targetLoad: number
  loadTargetComparable?: boolean
}

/** What the runner's own plan, not a team's, asks for today, and all that was done today, planned or not */
export function todayProgress(schedule: ScheduleData | null, today: DateKey): TodayProgress {
  if (!schedule) return { distance: 0, targetDistance: 0, load: 0, targetLoad: 0 }

  const planned = { distance: 0, load: 0, methods: new Set<unknown>() }
  for (const { date, details } of schedule.soloTrainSets) {
    if (date !== today || !details?.trainTask) continue
    planned.distance += treeDistanceKm(details.trainTask)
    // Repeats count for the distance, but not for the load.
    walkWorkout(details.trainTask, ({ node }) => {
      const load = taskLoad(node)
      planned.load += load?.value ?? 0
      if (load) planned.methods.add(load.method || '')
    })
  }

  const done = { distance: 0, load: 0, methods: new Set<unknown>() }
  for (const { trainResult, summary } of schedule.trainResults) {
    if (trainResult.date.slice(0, 10) !== today) continue
    const load = finite(summary?.avgTrainLoad)
    done.distance += finite(summary?.distance)
    done.load += load
    if (load > 0) done.methods.add(summary?.trainLoadMethod || '')
  }

  const methods = new Set([...planned.methods, ...done.methods])
  const loadTargetComparable = planned.load <= 0 || !done.methods.size || methods.size === 1
  return {
    distance: toHundredths(done.distance),
    targetDistance: toHundredths(planned.distance),
    load: Math.round(done.load),
    targetLoad: loadTargetComparable ? Math.round(planned.load) : 0,
    loadTargetComparable,
  }
}

const finite = (value: unknown) => finiteNumberOrNull(value) ?? 0
const toHundredths = (value: number) => Math.round(value * 100) / 100
