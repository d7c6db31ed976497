import type { TrainTaskNode } from '@/lib/api/records'
import { shapeBar } from '../entries/activity-shape'
import { EASY_PACE } from '../quantities'
import type { ProfileBar } from './bars'
import { stepIntensity } from '../workout/task-summary'
import { taskDistanceKm, taskDurationSeconds } from '../workout/targets'
import { walkWorkout } from '../workout/walk'

const MAX_BARS = 160

/** A planned workout as bars, one for each step with a distance or time, round after round, up to `MAX_BARS` */
export function plannedShape(task: TrainTaskNode | null | undefined): ProfileBar[] {
  const bars: ProfileBar[] = []
  walkWorkout(
    task,
    ({ node, zone, isWarmupOrRest }) => {
      const grow = taskDistanceKm(node) ?? (taskDurationSeconds(node) ?? 0) / EASY_PACE
      if (grow) bars.push(shapeBar(String(bars.length), grow, stepIntensity(node, zone), isWarmupOrRest))
      return bars.length < MAX_BARS
    },
    { everyRound: true },
  )
  return bars
}
