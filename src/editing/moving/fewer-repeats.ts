import type { TrainSetDetails, TrainTaskNode } from '@/lib/api/records'
import { updatedSessionName } from '@/training/session/reps'
import { strengthPlanOf } from '@/training/workout/targets'
import { repeatCountOf } from '@/training/workout/tree'

/** A block that is run only once has no repeats. */
const MIN = 2

const isBlock = (node: TrainTaskNode): boolean =>
  repeatCountOf(node) > 1 &&
  Boolean(node.children?.length) &&
  node.children!.every(({ children }) => !Array.isArray(children))

function findBlock(node: TrainTaskNode): TrainTaskNode | null {
  if (isBlock(node)) return node
  for (const child of node.children ?? []) {
    const found = findBlock(child)
    if (found) return found
  }
  return null
}

const replaced = (node: TrainTaskNode, old: TrainTaskNode, next: TrainTaskNode): TrainTaskNode => {
  if (node === old) return next
  const children = node.children?.map((child) => replaced(child, old, next))
  return children?.some((child, index) => child !== node.children![index]) ? { ...node, children } : node
}

/** How often the first block of repeats is run; 1 if there is none */
export const repeatsIn = ({ trainTask }: TrainSetDetails): number =>
  repeatCountOf(trainTask && findBlock(trainTask))

/**
 * Takes one repeat from the first block of repeats, so that `left` remain. Returns null if there is none to spare, and
 * for a list of exercises, where it would only shorten the first one; a circuit loses a whole round.
 */
export function withFewerRepeats({
  trainTask,
  name,
  ...details
}: TrainSetDetails): { details: TrainSetDetails; left: number } | null {
  const strength = strengthPlanOf(trainTask, details.activityType)
  if (strength && !strength.rounds) return null
  const block = trainTask && findBlock(trainTask)
  const count = repeatCountOf(block)
  if (!block || count <= MIN) return null
  const left = count - 1
  const eased = replaced(trainTask, block, { ...block, repeatance: left })
  return {
    details: { ...details, name: name && updatedSessionName(name, trainTask, eased), trainTask: eased },
    left,
  }
}
