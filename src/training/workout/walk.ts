import type { IntensityZone, TrainTaskNode } from '@/lib/api/records'
import { childrenOf, isCooldownStep, isRestStep, isWarmupStep, repeatCountOf } from './tree'
import { zoneFromRunningName } from './zone-names'
import { taskDistanceKm, taskDurationSeconds } from './targets'

/**
 * The one way through a workout's tree, and what it adds up to. A workout counts every round whole, with the recovery
 * after the last one: it is planned and run.
 */

export interface WalkedStep {
  /** A step, a group without steps, or a group that was asked for whole */
  node: TrainTaskNode
  /** How often it is run in all; 1 where every round is told */
  times: number
  /** The running zone that it is named after, or else the nearest group around it */
  zone: IntensityZone | undefined
  isRepeated: boolean
  /** Warm-up, cool-down or a recovery */
  isWarmupOrRest: boolean
}

interface Ways {
  /** Tells the steps round after round, as they are run, rather than once */
  everyRound?: boolean
  /** Groups to tell as one step */
  whole?: (group: TrainTaskNode, isRepeated: boolean) => boolean
}

interface Surroundings extends Omit<WalkedStep, 'node'> {
  /** Nothing stands beside it: then it is the run, whatever it is called. */
  isAlone: boolean
}

const DEEPEST_LEVEL = 32
const MOST_NODES = 10_000

/**
 * Tells the steps of a workout in order, until `visit` answers false. Whether it told them all: a workout that is too
 * deep, too large or tied in a knot has no end.
 */
export function walkWorkout(
  task: TrainTaskNode | null | undefined,
  visit: (step: WalkedStep) => boolean | void,
  { everyRound = false, whole = () => false }: Ways = {},
): boolean {
  let visited = 0

  function walk(node: TrainTaskNode, { isAlone, ...around }: Surroundings, depth: number): boolean {
    if (depth > DEEPEST_LEVEL || ++visited > MOST_NODES) return false
    const zone = zoneFromRunningName(node.name) ?? around.zone
    const isNamedSo = isWarmupStep(node) || isCooldownStep(node) || isRestStep(node)
    const isAround = around.isWarmupOrRest || (!isAlone && isNamedSo)
    const children = childrenOf(node).filter(Boolean)
    if (!children.length || whole(node, around.isRepeated)) {
      return visit({ ...around, node, zone, isWarmupOrRest: isAround }) !== false
    }

    const repeats = repeatCountOf(node)
    const inside = {
      times: everyRound ? 1 : around.times * repeats,
      zone,
      isRepeated: around.isRepeated || repeats > 1,
      isWarmupOrRest: isAround,
      isAlone: isAlone && children.length === 1,
    }
    for (let round = 0; round < (everyRound ? repeats : 1); round += 1) {
      if (!children.every((child) => walk(child, inside, depth + 1))) return false
    }
    return true
  }

  const outside = { times: 1, zone: undefined, isRepeated: false, isWarmupOrRest: false, isAlone: true }
  return !task || walk(task, outside, 0)
}

export interface TaskTotals {
  km: number
  seconds: number
}

/** The distance and time of a workout with all its repeats; a step that doesn't say how much counts for nothing. */
export function trainTaskTotals(task: TrainTaskNode | null | undefined): TaskTotals | null {
  const totals = { km: 0, seconds: 0 }
  const isWhole = walkWorkout(task, ({ node, times }) => {
    totals.km += (taskDistanceKm(node) ?? 0) * times
    totals.seconds += (taskDurationSeconds(node) ?? 0) * times
  })
  return isWhole && Number.isFinite(totals.km) && Number.isFinite(totals.seconds) ? totals : null
}

/** The same, but null as soon as a step doesn't say how much: what is planned would look like less than it is. */
export const measuredTotals = (task: TrainTaskNode | null | undefined): TaskTotals | null =>
  walkWorkout(task, ({ node }) => Boolean(taskDistanceKm(node) ?? taskDurationSeconds(node)))
    ? trainTaskTotals(task)
    : null

export const treeDistanceKm = (task: TrainTaskNode | null | undefined): number =>
  trainTaskTotals(task)?.km ?? 0
