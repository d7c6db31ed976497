/*
 * Finds the leading figure of a workout built around one repeated block, and formats planned
 * amounts. `repsFigure` takes the block's work step, formats it with `stepAmount`, and gives null
 * if short repeats merely accompany a run.
 */
import type { TrainTaskNode } from '@/lib/api/records'
import type { Quantity } from '../quantities'
import { isAroundWork, KEY_REP_MIN_KM, singleRepeatBlock } from '../workout/sport'
import { taskDistanceKm, taskDurationSeconds } from '../workout/targets'
import { walkWorkout } from '../workout/walk'

/** One decimal, none for a whole distance: 12.5, 8 */
export const plannedKilometres = (km: number): Quantity => ({
  value: String(Math.round(km * 10) / 10),
  unit: '公里',
})

/**
 * 120 seconds become 2 分, but 90 stay 90 秒.
 */
export const plannedTime = (seconds: number): Quantity =>
  seconds % 60 ? { value: String(seconds), unit: '秒' } : { value: String(seconds / 60), unit: '分' }

const LONGEST_IN_METRES = 3

/** 1000 米, 5 公里, 90 秒 */
export function stepAmount(step: TrainTaskNode): Quantity | null {
  // Distance wins if a step has both: 2.5 km gives 2500 米, 3 km gives 3 公里.
  const km = taskDistanceKm(step)
  if (km)
    return km < LONGEST_IN_METRES
      ? { value: String(Math.round(km * 1000)), unit: '米' }
      : plannedKilometres(km)
  const seconds = taskDurationSeconds(step)
  return seconds ? plannedTime(seconds) : null
}

/** Strides after a run are no interval session. */
function hasOwnRun(task: TrainTaskNode | null | undefined): boolean {
  let found = false
  walkWorkout(task, ({ node, isRepeated }) => {
    found ||= !isRepeated && !isAroundWork(node)
  })
  return found
}

/** 6×1000 米 for a workout that is built around its repeats */
export function repsFigure(task: TrainTaskNode | null | undefined): Quantity | null {
  const block = singleRepeatBlock(task)
  const rep = block && stepAmount(block.work)
  // Repeats by time have no distance and count as 0 km, so any run of its own beside them hides
  // the figure.
  if (!rep || ((taskDistanceKm(block.work) ?? 0) < KEY_REP_MIN_KM && hasOwnRun(task))) return null
  return { value: `${block.repeats}×${rep.value}`, unit: rep.unit }
}
