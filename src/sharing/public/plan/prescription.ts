/*
 * Works out the figures and bars of a training group from one task tree, which the two exports
 * read differently. The figures look at the leaves once, however often they are repeated, and
 * leave the repeats to countSets. The bars come from a walk with everyRound set. What can't be
 * worked out becomes an empty string or null, so a figure is left out or the bars lose their
 * widths.
 */
import type { TrainSetDetails, TrainTaskNode } from '@/lib/api/records'
import { formatKm2 } from '@/lib/durations'
import { formatPaceText } from '@/training/workout/coach-words'
import { shapeBar } from '@/training/entries/activity-shape'
import type { ProfileBar } from '@/training/session/bars'
import { taskDistanceKm, taskDurationSeconds } from '@/training/workout/targets'
import { stepIntensity } from '@/training/workout/task-summary'
import { childrenOf, intensityText, isGroupNode, repeatCountOf } from '@/training/workout/tree'
import { treeDistanceKm, walkWorkout } from '@/training/workout/walk'

/** What a training group runs: up to three figures, and a bar for each step */

const leavesOf = (node: TrainTaskNode): TrainTaskNode[] =>
  isGroupNode(node) ? childrenOf(node).flatMap(leavesOf) : [node]

/** Counts the sets of innermost groups that repeat: 2 × (3 × 400 米) are six. */
function countSets(node: TrainTaskNode | null | undefined, times = 1): number {
  const children = childrenOf(node)
  const repeats = repeatCountOf(node)
  const groups = children.filter(isGroupNode)
  // An outer group only hands its factor down: for 2 × (3 × 400 米), times becomes 2 and the inner
  // group returns 3 × 2 = 6. Plain steps beside inner groups add nothing.
  if (groups.length) return groups.reduce((sum, group) => sum + countSets(group, times * repeats), 0)
  // A group that runs once gives 0, and so does a leaf, even one with a repeat count.
  return children.length && repeats > 1 ? repeats * times : 0
}

function paceOf({ paceRange }: TrainSetDetails, leaves: readonly TrainTaskNode[]): string {
  const paces = leaves.filter(
    ({ intensityType, intensityValue }) =>
      intensityType === 'RUNNING_PACE' && intensityValue?.mode === 'ABSOLUTE',
  )
  // Steps with the same pace text collapse into one. Two different texts give 分段, and none at all
  // falls back to the range of the whole session.
  const texts = new Set(paces.map(intensityText).filter(Boolean))
  return texts.size > 1 ? '分段' : ([...texts][0] ?? formatPaceText(paceRange))
}

const MAX_STEPS = 60

function secondsOf(step: TrainTaskNode): number | null {
  const { intensityType, intensityValue } = step
  const km = taskDistanceKm(step)
  const isPaced = intensityType === 'RUNNING_PACE' && intensityValue?.mode === 'ABSOLUTE'
  // The middle of the range: 240 to 260 gives 250, so 2 km take 500 seconds. A limit that isn't a
  // number makes this NaN, which fails the check below and leaves the duration unknown.
  const pace = isPaced ? (Number(intensityValue.from) + Number(intensityValue.to)) / 2 : 0
  return taskDurationSeconds(step) ?? (km && pace > 0 ? km * pace : null)
}

/** The longer a step takes, the wider its bar. If the duration of one isn't known, all have the same width. */
export function workoutBars(task: TrainTaskNode | null | undefined) {
  const steps: { seconds: number | null; bar: ProfileBar }[] = []
  walkWorkout(
    task,
    ({ node, zone, isWarmupOrRest }) => {
      const bar = shapeBar(String(steps.length), 1, stepIntensity(node, zone), isWarmupOrRest)
      // push returns the new length, so the answer turns false with the 60th bar.
      return steps.push({ seconds: secondsOf(node), bar }) < MAX_STEPS
    },
    { everyRound: true },
  )
  // The length is checked because every() is true for an empty list. A duration of 0 counts as
  // unknown, too.
  const isTimed = steps.length > 0 && steps.every(({ seconds }) => seconds)
  return { isTimed, bars: steps.map(({ seconds, bar }) => (isTimed ? { ...bar, grow: seconds! } : bar)) }
}

export function prescriptionFigures(details: TrainSetDetails): { label: string; value: string }[] {
  const task = details.trainTask
  const leaves = task ? leavesOf(task) : []
  const km = treeDistanceKm(task)
  const sets = countSets(task)
  // The label of the distance changes as soon as one leaf has a duration.
  return [
    { label: leaves.some(taskDurationSeconds) ? '距离合计' : '总距离', value: km > 0 ? formatKm2(km) : '' },
    { label: '组数', value: sets ? `${sets} 组` : '' },
    { label: '目标配速', value: paceOf(details, leaves) },
  ].filter(({ value }) => value)
}
