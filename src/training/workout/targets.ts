/*
 * Reads the targets of workout steps and sums up a whole workout as short texts, strength
 * exercises or a shape. Raw targets come in several forms, so they are first normalized to one
 * union; the distance, time, load and repetition readers and the texts all build on that. The tree
 * of steps is then read by recursion for the structure text, or matched against two strength
 * layouts, circuit and list. `trainTaskShape` brings these together: it tries strength first, then
 * a single block of repeats, and otherwise calls the workout plain. Nothing here changes the nodes
 * it is given.
 */
import { type TaskTrainingTarget, type TrainTaskNode } from '@/lib/api/records'
import { isRecord, trimmedText } from '@/lib/checks'
import { formatHoursMinutes, formatMetres, parseDurationSeconds } from '@/lib/durations'
import {
  childrenOf,
  isGroupNode,
  isRecoveryStep,
  repeatCountOf,
  singleRepeatBlock,
  type RepeatBlock,
} from './tree'
import { localizeUnits } from './coach-words'

/** What the steps of a workout ask for, and what the workout as a whole looks like. */

type MaybeNode = TrainTaskNode | null | undefined

// ---- The target of a step ----

export type TrainingTarget =
  | { targetType: 'DISTANCE'; value: number; unit: 'KM' | 'M' }
  | { targetType: 'TIME'; duration: string }
  | { targetType: 'LOAD'; value: number; unit: 'TL'; method?: unknown }
  | { targetType: 'REPS'; value: number }

type RawTarget = Record<string, unknown>

/**
 * Takes m and km in upper or lower case; a missing unit becomes the text "undefined" and fails.
 */
const isDistanceUnit = (unit: unknown) => /^k?m$/i.test(String(unit))

/** Null unless the type is distance, time, load or repetitions and the amount is readable; times aren't parsed */
export function normalizeTrainTarget(type: unknown, raw: unknown): TrainingTarget | null {
  if (!isRecord(raw)) return null
  // Must come before the amount is converted, since a time has a duration and no numeric `value`.
  if (type === 'TIME') {
    return typeof raw.duration === 'string' ? { targetType: type, duration: raw.duration } : null
  }
  // Text such as "5" is accepted. Null turns into 0, which stays a target here but later fails
  // `isValid`; a missing value is NaN and gives null.
  const value = Number(raw.value)
  if (!Number.isFinite(value)) return null
  if (type === 'DISTANCE') {
    // Whatever isn't metres counts as kilometres, so a value of 2 without a unit is 2 km.
    return { targetType: type, value, unit: String(raw.unit).toUpperCase() === 'M' ? 'M' : 'KM' }
  }
  if (type === 'LOAD') return { targetType: type, value, unit: 'TL', method: raw.method }
  return type === 'REPS' ? { targetType: type, value } : null
}

/**
 * The type on the node wins over the one inside the value. Without either, a duration means time
 * and a unit of length means distance; repetitions and loads can't be inferred and need a type.
 */
function typeOfSingleTarget(node: TrainTaskNode, value: RawTarget): unknown {
  if (node.targetType) return node.targetType
  if (value.targetType) return value.targetType
  if (typeof value.duration === 'string') return 'TIME'
  return isDistanceUnit(value.unit) ? 'DISTANCE' : null
}

/**
 * The amount may stand in the entry itself or in its `targetValue`, whose fields win: type REPS
 * with a nested value of 8 becomes 8 repetitions. Spreading a missing `targetValue` adds nothing.
 * Unreadable entries are dropped and the order is kept, which matters to the callers that take the
 * first.
 */
const readTargetList = (list: readonly unknown[]): TrainingTarget[] =>
  list
    .filter(isRecord)
    .map((entry) => normalizeTrainTarget(entry.type, { ...entry, ...(entry.targetValue as object | null) }))
    .filter((target) => target !== null)

function targetsOf(node: MaybeNode): TrainingTarget[] {
  // A list that isn't empty replaces the single target altogether, even if none of its entries can
  // be read.
  if (Array.isArray(node?.trainingTargets) && node.trainingTargets.length) {
    return readTargetList(node.trainingTargets)
  }
  const value = node?.targetValue
  if (!isRecord(value)) return []
  const target = normalizeTrainTarget(typeOfSingleTarget(node!, value), value)
  return target ? [target] : []
}

const isValid = (target: TrainingTarget): boolean =>
  (target.targetType === 'TIME' ? parseDurationSeconds(target.duration) : target.value) > 0

/** The first target with an amount above 0, of whatever type */
export const primaryTarget = (node: MaybeNode): TrainingTarget | null => targetsOf(node).find(isValid) ?? null

/**
 * Passes over targets of other types, unlike `primaryTarget`: for a step with 10 minutes and then
 * 2 km, the primary target is the time, yet a distance of 2 km is found here.
 */
function firstTarget<T extends TrainingTarget['targetType']>(node: MaybeNode, type: T) {
  const isOfType = (target: TrainingTarget): target is Extract<TrainingTarget, { targetType: T }> =>
    target.targetType === type && isValid(target)
  return targetsOf(node).find(isOfType)
}

const inKm = ({ value, unit }: { value: number; unit: 'KM' | 'M' }) => (unit === 'M' ? value / 1000 : value)

/**
 * The result is null or above 0, never 0, because `firstTarget` skips such amounts; 400 m gives
 * 0.4.
 */
export function taskDistanceKm(node: MaybeNode): number | null {
  const target = firstTarget(node, 'DISTANCE')
  return target ? inKm(target) : null
}

export function taskDurationSeconds(node: MaybeNode): number | null {
  const target = firstTarget(node, 'TIME')
  return target ? parseDurationSeconds(target.duration) : null
}

export function taskLoad(node: MaybeNode): { value: number; method?: unknown } | null {
  const target = firstTarget(node, 'LOAD')
  return target ? { value: target.value, method: target.method } : null
}

export const taskReps = (node: MaybeNode): number | null => firstTarget(node, 'REPS')?.value ?? null

/** The first target with an amount above 0, or else the first of all; FREE if there is none */
export function toTargetFields(list: readonly TaskTrainingTarget[] | null | undefined) {
  const targets = readTargetList(list ?? [])
  // The fallback may have an amount of 0, so that a step keeps its type even while the amount is
  // still empty.
  const target = targets.find(isValid) ?? targets[0]
  return target
    ? { targetType: target.targetType, targetValue: target }
    : { targetType: 'FREE' as const, targetValue: { targetType: 'FREE' as const, any: 0 } }
}

// ---- Short texts ----

export function trainTargetText(target: TrainingTarget | null | undefined): string | null {
  if (!target || !isValid(target)) return null
  if (target.targetType === 'TIME') return formatHoursMinutes(parseDurationSeconds(target.duration))
  if (target.targetType === 'DISTANCE') return formatMetres(inKm(target) * 1000)
  // Time and distance have returned by now, so this is repetitions or a load.
  return `${target.value} ${target.targetType === 'REPS' ? '次' : 'TL'}`
}

export const taskTargetText = (node: MaybeNode): string | null => trainTargetText(primaryTarget(node))

/** 400 米 for a step named "400m@90s"; null if the part before @ is long or has no digit */
export function nameAmountText(node: MaybeNode): string | null {
  // Splits at the ordinary and the full-width @. The limit of 8 characters applies to the text
  // after its units have been translated.
  const amount = localizeUnits(trimmedText(node?.name).split(/[@＠]/, 1)[0]!.trim())
  return amount.length <= 8 && /\d/.test(amount) ? amount : null
}

/**
 * Calls `structureText` for each node, which calls this again for nested groups. Brackets are
 * added just for two or more texts, so a single step reads 6 × 400 米.
 */
const structureTexts = (nodes: readonly TrainTaskNode[]): string | null => {
  const texts = nodes.map(structureText).filter(Boolean)
  return texts.length > 1 ? `(${texts.join(' + ')})` : (texts[0] ?? null)
}

/** 6 × (400 米 + 恢复 200 米) */
export function structureText(node: MaybeNode): string | null {
  if (!isGroupNode(node)) {
    // The name is a fallback for steps without a usable target; if it gives no amount either, the
    // step vanishes from the text.
    const amount = taskTargetText(node) ?? nameAmountText(node)
    return amount && isRecoveryStep(node) ? `恢复 ${amount}` : amount
  }
  const body = structureTexts(childrenOf(node))
  const repeats = repeatCountOf(node)
  // A count of 1 isn't written out, and a group whose steps have no text gives null, whatever its
  // count.
  return body && repeats > 1 ? `${repeats} × ${body}` : body
}

// ---- Strength exercises ----

export interface StrengthExercise {
  name: string
  sets: number
  /**
   * At most one of `reps` and `durationS` is set; repetitions win if a step asks for both.
   */
  reps?: number
  durationS?: number
  restS?: number
  load?: string
}

export interface StrengthPlan {
  exercises: StrengthExercise[]
  /** Of a circuit */
  rounds?: number
  /**
   * In seconds; left out if the description names no rest.
   */
  roundRestS?: number
}

/** Whether this can be a strength or technique exercise */
export function isNonDistanceLeaf(node: MaybeNode): boolean {
  if (!isRecord(node) || isGroupNode(node) || taskDistanceKm(node) !== null) return false
  const targets = Array.isArray(node.trainingTargets) ? node.trainingTargets : []
  // The check above finds just distances with a usable amount. This one also catches those that
  // are 0 or unreadable, by type or by unit, so that an unfinished running step isn't taken for an
  // exercise.
  const asksForDistance = [node.targetValue, ...targets].some(
    (target) =>
      isRecord(target) &&
      (target.type === 'DISTANCE' || target.targetType === 'DISTANCE' || isDistanceUnit(target.unit)),
  )
  // An absent type is allowed, as many exercises have nothing but a name; LOAD isn't in the list
  // and fails.
  return (
    !asksForDistance &&
    ['', 'REPS', 'TIME', 'FREE', 'NO_SET'].includes(trimmedText(node.targetType).toUpperCase())
  )
}

/**
 * Returns a list of one or none, so that callers can flatten the results and steps without a name
 * drop out.
 */
function exerciseOf(step: TrainTaskNode, name: string | null | undefined, sets: number): StrengthExercise[] {
  const exercise: StrengthExercise = { name: trimmedText(name), sets }
  if (!exercise.name) return []
  const reps = taskReps(step)
  const durationS = taskDurationSeconds(step)
  if (reps) exercise.reps = reps
  else if (durationS) exercise.durationS = durationS
  if (step.restSeconds && step.restSeconds > 0) exercise.restS = step.restSeconds
  if (step.targetWeightKg) exercise.load = `${step.targetWeightKg} kg`
  return [exercise]
}

/** In a circuit, each round goes through all exercises. */
function circuitOf(node: TrainTaskNode, steps: readonly TrainTaskNode[]): StrengthPlan | null {
  if (!steps.every(isNonDistanceLeaf)) return null
  const rounds = repeatCountOf(node)
  // A circuit has no sets of its own: each exercise is done once a round, so 3 rounds count as 3
  // sets of each.
  const plan: StrengthPlan = {
    exercises: steps.flatMap((step) => exerciseOf(step, step.name, rounds)),
    rounds,
  }
  // Takes the number right before 秒: "轮间休息 90 秒" gives 90. Without a match the result is NaN,
  // which fails the comparison below.
  const roundRestS = Number(/(\d{1,9})\s{0,9}秒/.exec(node.description ?? '')?.[1])
  if (roundRestS > 0) plan.roundRestS = roundRestS
  return plan
}

/** In a list, all sets of an exercise come before the next exercise. */
function exerciseListOf(groups: readonly TrainTaskNode[]): StrengthPlan | null {
  const exercises: StrengthExercise[] = []
  for (const group of groups) {
    // A group must hold exactly one step. An empty one leaves `step` undefined, which
    // `isNonDistanceLeaf` rejects, and one bad group rejects the whole list.
    const [step, another] = childrenOf(group)
    if (another || !isNonDistanceLeaf(step)) return null
    // Just a missing group name falls back to that of the step; an empty one is kept, and
    // `exerciseOf` then drops the exercise.
    exercises.push(...exerciseOf(step!, group.name ?? step!.name, repeatCountOf(group)))
  }
  return { exercises }
}

export function strengthExercisesFromTask(node: MaybeNode): StrengthPlan | null {
  const children = childrenOf(node)
  if (!node || !children.length) return null
  // A repeated group that contains groups is read as a list, as is one done once.
  const isCircuit = repeatCountOf(node) > 1 && !children.some(isGroupNode)
  const plan = isCircuit ? circuitOf(node, children) : exerciseListOf(children)
  // A plan in which no exercise has a name counts as none, so that `trainTaskShape` can go on to
  // look for intervals.
  return plan?.exercises.length ? plan : null
}

// ---- The shape of a workout ----

export interface TrainTaskShape {
  shape: 'strength' | 'interval' | 'plain'
  headline: string | null
  short: string | null
  /**
   * Rounds of a circuit, all sets of a list added up, or repeats of an interval; 0 for a plain
   * workout.
   */
  setCount: number
  exercises: StrengthExercise[] | null
  interval: RepeatBlock | null
}

function strengthShape({ exercises, rounds = 1, roundRestS }: StrengthPlan): TrainTaskShape {
  const shape = { shape: 'strength', exercises, interval: null } as const
  const moves = `${exercises.length} 个动作`
  // Just circuits have rounds, and those are above 1, so the default of 1 sends lists on to the
  // sum of sets: 4 and 3 sets give 7.
  if (rounds > 1) {
    const rest = roundRestS ? ` · 轮间休 ${formatHoursMinutes(roundRestS)}` : ''
    return { ...shape, headline: `${rounds} 轮 × ${moves}${rest}`, short: `${rounds} 轮`, setCount: rounds }
  }
  const sets = exercises.reduce((sum, exercise) => sum + exercise.sets, 0)
  return { ...shape, headline: `${moves} · 共 ${sets} 组`, short: `${sets} 组`, setCount: sets }
}

function intervalShape(interval: RepeatBlock): TrainTaskShape {
  const { repeats, recovery, steps } = interval
  // Relies on the recovery being the last step of the block. It is cut from the body because the
  // headline names it separately, as in 6 × 400 米 · 休息 200 米.
  const body = structureTexts(recovery ? steps.slice(0, -1) : steps)
  const short = body ? `${repeats} × ${body}` : `${repeats} 组`
  const rest = taskTargetText(recovery)
  const headline = rest ? `${short} · 休息 ${rest}` : short
  return { shape: 'interval', headline, short, setCount: repeats, exercises: null, interval }
}

/** The exercises of a session; null if it has none, or if its type is neither STRENGTH nor OTHER */
export const strengthPlanOf = (node: MaybeNode, activityType: string | null | undefined) =>
  ['STRENGTH', 'OTHER'].includes(trimmedText(activityType).toUpperCase())
    ? strengthExercisesFromTask(node)
    : null

export function trainTaskShape(
  node: MaybeNode,
  { activityType }: { activityType?: string | null } = {},
): TrainTaskShape {
  // Strength has to be tried before intervals, since a circuit of 3 rounds is also a block of
  // repeats. For a run the plan is null, and the same tree goes on to the interval check.
  const plan = strengthPlanOf(node, activityType)
  if (plan) return strengthShape(plan)
  const interval = singleRepeatBlock(node)
  if (interval) return intervalShape(interval)
  return { shape: 'plain', headline: null, short: null, setCount: 0, exercises: null, interval: null }
}
