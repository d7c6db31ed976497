import type { IntensityZone, TrainTaskNode } from '@/lib/api/records'
import { childrenOf, isCooldownStep, isRestStep, isWarmupStep, repeatCountOf } from './tree'
import { zoneFromRunningName } from './zone-names'
import { taskDistanceKm, taskDurationSeconds } from './targets'

/**
 * Goes through the steps of a workout, and adds up its totals. Each round counts in full: the recovery after the last
 * one is planned and run, too.
 */

export interface WalkedStep {
  /** A step, a group without steps, or a group for which `whole` is true */
  node: TrainTaskNode
  /** How often it is run in all; 1 with `everyRound` */
  times: number
  /** The running zone that its name says, or else that of the nearest group that names one */
  zone: IntensityZone | undefined
  isRepeated: boolean
  /** Warm-up, cool-down or a recovery */
  isWarmupOrRest: boolean
}

interface WalkOptions {
  /** Visits the steps round after round, as they are run, and not only once. */
  everyRound?: boolean
  /** Groups to visit as a single step */
  whole?: (group: TrainTaskNode, isRepeated: boolean) => boolean
}

interface Surroundings extends Omit<WalkedStep, 'node'> {
  /** The only step of a workout is the run itself, whatever it is called. */
  isAlone: boolean
}

const DEEPEST_LEVEL = 32
const MAX_NODES = 10_000

/**
 * Visits the steps of a workout in order. Returns false if it was stopped: by `visit`, which returned false, or because
 * the tree is too deep, too large or contains itself.
 */
export function walkWorkout(
  task: TrainTaskNode | null | undefined,
  visit: (step: WalkedStep) => boolean | void,
  { everyRound = false, whole = () => false }: WalkOptions = {},
): boolean {
  let visited = 0

  function walk(node: TrainTaskNode, { isAlone, ...around }: Surroundings, depth: number): boolean {
    if (depth > DEEPEST_LEVEL || ++visited > MAX_NODES) return false
    const zone = zoneFromRunningName(node.name) ?? around.zone
    const hasSuchName = isWarmupStep(node) || isCooldownStep(node) || isRestStep(node)
    const isWarmupOrRest = around.isWarmupOrRest || (!isAlone && hasSuchName)
    const children = childrenOf(node).filter(Boolean)
    if (!children.length || whole(node, around.isRepeated)) {
      return visit({ ...around, node, zone, isWarmupOrRest }) !== false
    }

    const repeats = repeatCountOf(node)
    const inside = {
      times: everyRound ? 1 : around.times * repeats,
      zone,
      isRepeated: around.isRepeated || repeats > 1,
      isWarmupOrRest,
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

/**
 * The distance and time of a workout with all its repeats. Steps without an amount count as 0; null if the tree is too
 * large or too deep.
 */
export function trainTaskTotals(task: TrainTaskNode | null | undefined): TaskTotals | null {
  const totals = { km: 0, seconds: 0 }
  const isWhole = walkWorkout(task, ({ node, times }) => {
    totals.km += (taskDistanceKm(node) ?? 0) * times
    totals.seconds += (taskDurationSeconds(node) ?? 0) * times
  })
  return isWhole && Number.isFinite(totals.km) && Number.isFinite(totals.seconds) ? totals : null
}

/** The same, but null if any step has neither distance nor time: the total would look like less than is planned. */
export const completeTotals = (task: TrainTaskNode | null | undefined): TaskTotals | null =>
  walkWorkout(task, ({ node }) => Boolean(taskDistanceKm(node) ?? taskDurationSeconds(node)))
    ? trainTaskTotals(task)
    : null

export const treeDistanceKm = (task: TrainTaskNode | null | undefined): number =>
  trainTaskTotals(task)?.km ?? 0
