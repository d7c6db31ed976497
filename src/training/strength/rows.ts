/*
 * Turns a planned session into rows of name, dose, note and matching move. The workout tree is
 * tried first: a root repeated in rounds gives a row per named step, and a list of one-step groups
 * a row per named group. If that yields no rows, the plain text is cut into sentences and at plus
 * signs, and each part with a name before its dose becomes a row. Both paths look up the move
 * through `coachMoveOf`.
 */
import { type TrainSetDetails, type TrainTaskNode } from '@/lib/api/records'
import { positiveNumberOrNull, trimmedText } from '@/lib/checks'
import { trimMatching } from '@/lib/typed-text'
import { plainSessionText } from '@/training/session/display'
import { childrenOf } from '@/training/workout/tree'
import { isNonDistanceLeaf, taskDurationSeconds, taskReps } from '@/training/workout/targets'
import type { CoachMove } from './coach-moves'
import { coachMoveOf } from './move-of'

/** The exercises of a planned session, read from its workout or else from its text */

export interface StrengthRow {
  name: string
  /** 3 × 12 次 · 休息 60s; from a text, everything after the name */
  prescription: string
  /** `dose` is the amount in `prescription`, `note` everything else in it. */
  dose: string
  /**
   * From a workout this is the rest alone; from a text, whatever surrounds the dose.
   */
  note: string
  /** 20 kg */
  weight?: string
  detail?: string
  move: CoachMove | null
}

export interface StrengthCircuit {
  rounds: number
  description?: string
}

type MaybeNode = TrainTaskNode | null | undefined
type MaybeDetails = Pick<TrainSetDetails, 'trainTask' | 'description'> | null | undefined

export function strengthRowsOfSession(details: MaybeDetails): StrengthRow[] {
  const rows = strengthRowsFromTrainTask(details?.trainTask)
  return rows.length ? rows : strengthRowsFromDescription(plainSessionText(details?.description))
}

// ---- From the workout ----

/** The workout itself if it repeats a list of exercises in rounds; otherwise null */
export function strengthCircuitNode(root: MaybeNode): TrainTaskNode | null {
  const steps = childrenOf(root)
  const repeats = (positiveNumberOrNull(root?.repeatance) ?? 0) > 1
  // `every` is true for an empty list, so the length check keeps a repeated root without steps
  // from counting as a circuit.
  return repeats && steps.length && steps.every(isNonDistanceLeaf) ? root! : null
}

export function strengthCircuitOf(root: MaybeNode): StrengthCircuit | null {
  const circuit = strengthCircuitNode(root)
  if (!circuit) return null
  const description = trimmedText(circuit.description)
  // `strengthCircuitNode` has already required a repeat count above 1, so the value is present
  // here.
  return { rounds: circuit.repeatance!, ...(description && { description }) }
}

export function strengthRowFromLeaf(
  name: string,
  sets: string,
  leaf: TrainTaskNode,
  exerciseId?: unknown,
): StrengthRow {
  const { targetValue: target, restSeconds, targetWeightKg, description } = leaf
  const reps = taskReps(leaf) ?? positiveNumberOrNull(target?.reps)
  const seconds = taskDurationSeconds(leaf) ?? positiveNumberOrNull(target?.seconds)
  // Reps win if a step has both reps and seconds.
  const amount = reps ? `${reps} 次` : seconds && `${seconds} 秒`
  // Circuits pass their unit along, as in 3 轮, while sets arrive as a bare number such as 4 and
  // get 组 here.
  const setsAlone = sets.endsWith('轮') ? sets : `${sets} 组`
  // Empty `sets` leave the dose empty, even if an amount is known.
  const dose = sets && (amount ? `${sets} × ${amount}` : setsAlone)
  const note = positiveNumberOrNull(restSeconds) ? `休息 ${restSeconds}s` : ''
  const detail = trimmedText(description)
  // The weight stays out of `prescription`, so whoever shows the full dose must add it, as
  // `plannedStrengthExercises` does.
  return {
    name,
    prescription: [dose, note].filter(Boolean).join(' · '),
    dose,
    note,
    ...(positiveNumberOrNull(targetWeightKg) && { weight: `${targetWeightKg} kg` }),
    ...(detail && { detail }),
    move: coachMoveOf(name, exerciseId),
  }
}

export function strengthRowsFromTrainTask(root: MaybeNode): StrengthRow[] {
  const children = childrenOf(root)
  const circuit = strengthCircuitOf(root)
  if (circuit) return children.flatMap((step) => rowOf(step, `${circuit.rounds} 轮`))

  // One group with two steps or with a distance step rejects the whole list, so that no partial
  // list hides the session's text.
  const isListOfExercises = children.every((group) => {
    const [set, another] = childrenOf(group)
    return !another && isNonDistanceLeaf(set)
  })
  if (!isListOfExercises) return []
  return children.flatMap((group) => {
    // A missing count means one set; 0 becomes an empty string and suppresses the dose.
    const sets = positiveNumberOrNull(group.repeatance ?? 1)
    return rowOf(childrenOf(group)[0]!, String(sets ?? ''), group)
  })
}

/** An exercise without a name is left out. */
function rowOf(step: TrainTaskNode, sets: string, exercise = step): StrengthRow[] {
  // In a list of sets `exercise` is the group, whose name and library id are used; in a circuit it
  // is the step itself.
  const name = trimmedText(exercise.name ?? step.name)
  return name ? [strengthRowFromLeaf(name, sets, step, exercise.exerciseId)] : []
}

// ---- From the text ----

export const splitPlanSentences = (text: string): string[] =>
  text
    .split(/[\n\r；;。]/)
    .map((sentence) => sentence.trim())
    .filter(Boolean)

export const planTextSentences = (details: MaybeDetails): string[] =>
  splitPlanSentences(plainSessionText(details?.description))

/** If a text names an exercise twice, only the first counts. */
export function strengthRowsFromDescription(text: string): StrengthRow[] {
  // A map keeps insertion order, so the rows follow the text.
  const rows = new Map<string, StrengthRow>()
  for (const row of splitPlanSentences(text).flatMap(strengthRowsFromText)) {
    if (!rows.has(row.name)) rows.set(row.name, row)
  }
  return [...rows.values()]
}

/**
 * Captures sets, amount or range, and unit: 3×8-10次 gives 3, 8-10 and 次. An s counts as a unit
 * only if no lower-case letter follows.
 */
const DOSE =
  /(\d{1,9})\s{0,9}[×xX*＊]\s*(\d+(?:\.\d+)?(?:\s*[-–~～]\s*\d+(?:\.\d+)?)?)(?:\s*(次|秒|分钟|米|s(?![a-z])))?/
const OUTER_SIGNS = /[，,、:：\s]/

/** Removes a bullet, number or letter before the first exercise: • 1. 二、 A) */
const stripListMarker = (text: string) =>
  text
    .replace(/^[\s·•\-—]+/, '')
    .replace(/^(?:\d+|[一二三四五六七八九十]+)[.、)．]\s*/, '')
    .replace(/^[A-Za-z](?:[.、)]\s*|\s+)/, '')
    .trim()

/** 深蹲 3×10 + 臀桥 3×12 */
export const strengthRowsFromText = (text: string): StrengthRow[] =>
  stripListMarker(text)
    .split(/[+＋]/)
    .flatMap((part): StrengthRow[] => {
      const [dose, sets, amount, unit] = DOSE.exec(part) ?? []
      // Full-width digits end the name too, although `DOSE` doesn't read them. The pattern can
      // match nothing, so `exec` never returns null here.
      const head = /^[^\d０-９]*/.exec(part)![0]
      const name = trimMatching(OUTER_SIGNS, head)
      if (!dose || name.length < 2) return []
      const prescription = part.slice(head.length).trim()
      // The dose starts at or after the first digit, where `prescription` begins, so it is always
      // found.
      const index = prescription.indexOf(dose)
      // In 20kg 3×8-10次，慢放 the dose is cut out, and 20kg and 慢放 are joined as 20kg · 慢放.
      const note = [prescription.slice(0, index), prescription.slice(index + dose.length)]
        .map((besides) => trimMatching(OUTER_SIGNS, besides))
        .filter(Boolean)
        .join(' · ')
      const figure = [sets, '×', amount, unit === 's' ? '秒' : unit].filter(Boolean).join(' ')
      return [{ name, prescription, dose: figure, note, move: coachMoveOf(name) }]
    })
