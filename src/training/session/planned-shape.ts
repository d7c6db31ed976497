import { trimmedText, type TrainTaskNode } from '@/lib/api/records'
import { shapeBar } from '../entries/activity-shape'
import type { ProfileBar } from './bars'
import { childrenOf, isGroupNode, isRecoveryStep, repeatCountOf, zoneFromRunningName } from '../workout/sport'
import { stepIntensity } from '../workout/task-summary'
import { taskDistanceKm, taskDurationSeconds } from '../workout/targets'

/** Seconds per kilometre: a step by time is as wide as an easy run of that long. */
const EASY_PACE = 330
const MOST_STEPS = 160

const isAroundWork = (step: TrainTaskNode) =>
  isRecoveryStep(step) || ['热身', '放松'].includes(trimmedText(step.name))

/** How a planned workout will look: a block for each step, round after round. */
export function plannedShape(task: TrainTaskNode | null | undefined): ProfileBar[] {
  const bars: ProfileBar[] = []
  let visited = 0

  function add(node: TrainTaskNode, groupZone: string | undefined) {
    if (++visited > MOST_STEPS) return
    if (isGroupNode(node)) {
      const zone = zoneFromRunningName(node.name) ?? groupZone
      const steps = childrenOf(node)
      for (let round = 0; steps.length && round < repeatCountOf(node) && visited < MOST_STEPS; round += 1) {
        for (const step of steps) add(step, zone)
      }
      return
    }
    const grow = taskDistanceKm(node) ?? (taskDurationSeconds(node) ?? 0) / EASY_PACE
    if (!grow) return
    bars.push(shapeBar(String(bars.length), grow, stepIntensity(node, groupZone), isAroundWork(node)))
  }

  if (task) add(task, undefined)
  return bars
}
