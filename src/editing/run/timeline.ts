import { type TrainTaskNode } from '@/lib/api/records'
import { sumOf, trimmedText } from '@/lib/checks'
import { stepIntensity } from '@/training/workout/task-summary'
import { taskDistanceKm, taskDurationSeconds } from '@/training/workout/targets'
import { walkWorkout, type WalkedStep } from '@/training/workout/walk'
import { intensityColor } from '@/training/zones/anchors'
import { paceOfNode } from '@/training/workout/pace'
import { isRecoveryLeaf } from './task-nodes'

/** A run as blocks of time. */

export interface TimelineBlock {
  color: string
  seconds: number
}

const MAX_BLOCKS = 160
/** Seconds per kilometre, for steps without an exact pace */
const USUAL_PACE = { work: 300, recovery: 360 }

const isRecovery = (node: TrainTaskNode) =>
  isRecoveryLeaf(node) || node.kind === 'REST' || node.kind === 'RECOVERY'

function secondsOf(node: TrainTaskNode): number {
  const { fast, slow } = paceOfNode(node) ?? { fast: 0, slow: 0 }
  const usual = USUAL_PACE[isRecovery(node) ? 'recovery' : 'work']
  const pace = fast > 0 && slow > 0 ? (fast + slow) / 2 : usual
  return taskDurationSeconds(node) ?? (taskDistanceKm(node) ?? 0) * pace
}

/** The colour of the step's intensity; standing recoveries are grey */
function colorOf({ node, zone }: WalkedStep): string {
  const stands = node.kind === 'REST' || (isRecovery(node) && /原地|休息|^歇$/.test(trimmedText(node.name)))
  return stands ? 'var(--muted)' : intensityColor(stepIntensity(node, zone))
}

/** Null if the workout is too large or too deep */
function stepsOf(task: TrainTaskNode, everyRound: boolean): TimelineBlock[] | null {
  const steps: TimelineBlock[] = []
  const isWhole = walkWorkout(
    task,
    (step) => {
      const seconds = secondsOf(step.node) * step.times
      if (seconds > 0) steps.push({ color: colorOf(step), seconds })
    },
    { everyRound },
  )
  return isWhole ? steps : null
}

/** The colour that fills most of the next `seconds`, which are removed from `steps` */
function mostOf(steps: TimelineBlock[], seconds: number): string {
  const times = new Map<string, number>()
  for (let left = seconds; left > 1e-6 && steps.length;) {
    const { color, seconds: rest } = steps[0]!
    const taken = Math.min(left, rest)
    times.set(color, (times.get(color) ?? 0) + taken)
    if (taken < rest) steps[0] = { color, seconds: rest - taken }
    else steps.shift()
    left -= taken
  }
  return [...times].reduce((most, time) => (time[1] > most[1] ? time : most))[0]
}

/** Divides the time between the first and the last step into equal slices, each in the colour that fills most of it. */
function sampled([first, ...others]: TimelineBlock[]): TimelineBlock[] {
  const last = others.pop()!
  const seconds = sumOf(others.map((step) => step.seconds)) / (MAX_BLOCKS - 2)
  const slices = Array.from({ length: MAX_BLOCKS - 2 }, () => ({ color: mostOf(others, seconds), seconds }))
  const blocks: TimelineBlock[] = []
  for (const block of [first!, ...slices, last]) {
    const before = blocks.at(-1)
    if (before?.color === block.color) before.seconds += block.seconds
    else blocks.push({ ...block })
  }
  return blocks
}

export function timelineBlocks(task: TrainTaskNode | null | undefined): {
  blocks: TimelineBlock[]
  totalSeconds: number
} {
  const steps = (task && (stepsOf(task, true) ?? stepsOf(task, false))) || []
  return {
    totalSeconds: sumOf(steps.map(({ seconds }) => seconds)),
    blocks: steps.length > MAX_BLOCKS ? sampled(steps) : steps,
  }
}
