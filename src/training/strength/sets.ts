import type { StrengthSet } from '@/lib/api/strength'
import type { StrengthKind } from './category'

/** One set of an exercise: its values, how a press changes them, and which kinds of training use them. */

export type SetField = keyof StrengthSet
export interface StrengthSetDraft extends StrengthSet {
  id: number
}

/** Starts with the current time, so that ids from earlier visits aren't used again */
let lastId = Date.now()
export const nextSetId = () => (lastId += 1)

export const newStrengthSetDraft = (): StrengthSetDraft => ({
  id: nextSetId(),
  weightKg: null,
  reps: null,
  rpe: null,
  durationSec: null,
  restSec: null,
  distanceM: null,
  rounds: null,
})

// ---- One press more or less ----

export const SET_FIELD_STEPS = {
  weightKg: { label: '重量', unit: 'kg', step: 2.5, first: 10, min: 0, max: 10_000 },
  reps: { label: '次数', unit: '次', step: 1, first: 10, min: 1, max: 1000 },
  durationSec: { label: '时长', unit: '秒', step: 5, first: 30, min: 1, max: 86_400 },
  restSec: { label: '休息', unit: '秒', step: 15, first: 60, min: 0, max: 3600 },
  distanceM: { label: '距离', unit: '米', step: 5, first: 20, min: 1, max: 100_000 },
  rounds: { label: '轮次', unit: '轮', step: 1, first: 3, min: 1, max: 1000 },
} as const
export type SteppedField = keyof typeof SET_FIELD_STEPS

/** The values expected of a set, from the plan or from the last time the exercise was done */
export type PlannedSet = Partial<Record<SteppedField, number>>

/** In an empty field, a press enters `planned`, if there is such a value. Below `min`, the field becomes empty. */
export function stepSetField(
  set: StrengthSet,
  field: SteppedField,
  direction: 1 | -1,
  planned?: number,
): void {
  const { step, first, min, max } = SET_FIELD_STEPS[field]
  const value = set[field]
  if (value === null) {
    set[field] = planned ?? (direction > 0 ? first : min)
    return
  }
  const next = Math.round((value + direction * step) * 10) / 10
  set[field] = next < min ? null : Math.min(next, max)
}

// ---- The values that each kind of training uses ----

const OF_KIND: Readonly<Record<StrengthKind, readonly SetField[]>> = {
  STRENGTH: ['weightKg', 'reps', 'rpe', 'durationSec', 'restSec'],
  POWER: ['reps', 'durationSec', 'restSec', 'distanceM'],
  AGILITY: ['reps', 'durationSec', 'restSec', 'distanceM'],
  METCON: ['reps', 'durationSec', 'restSec', 'distanceM', 'rounds'],
  CORE: ['reps', 'durationSec', 'restSec'],
  MOBILITY: ['reps', 'durationSec', 'restSec'],
}

const ALL_FIELDS = ['weightKg', 'reps', 'rpe', 'durationSec', 'restSec', 'distanceM', 'rounds'] as const
export const filledFields = (sets: readonly StrengthSet[]): SetField[] =>
  ALL_FIELDS.filter((field) => sets.some((set) => set[field] !== null))

/**
 * Values that were typed for another kind stay in the draft and aren't sent. Those in the fields `filled`, which the
 * coach filled in, are always sent.
 */
export function strengthSetPayload(
  kind: StrengthKind,
  set: StrengthSet,
  filled: readonly SetField[] = [],
): StrengthSet {
  const kept = (field: SetField) =>
    OF_KIND[kind].includes(field) || filled.includes(field) ? set[field] : null
  return {
    weightKg: kept('weightKg'),
    reps: kept('reps'),
    rpe: kept('rpe'),
    durationSec: kept('durationSec'),
    restSec: kept('restSec'),
    distanceM: kept('distanceM'),
    rounds: kept('rounds'),
  }
}

export type ExerciseMode = 'reps' | 'time'

const COLUMNS: Readonly<Record<StrengthKind, readonly [SteppedField, SteppedField]>> = {
  STRENGTH: ['weightKg', 'reps'],
  POWER: ['reps', 'distanceM'],
  AGILITY: ['reps', 'distanceM'],
  METCON: ['reps', 'rounds'],
  CORE: ['reps', 'restSec'],
  MOBILITY: ['reps', 'restSec'],
}

/** The two main fields */
export const setFieldColumns = (mode: ExerciseMode, kind: StrengthKind): readonly SteppedField[] =>
  mode === 'time' ? ['durationSec', 'restSec'] : COLUMNS[kind]

const FURTHER = ['weightKg', 'restSec', 'durationSec', 'distanceM', 'rounds'] as const
/** The stepped fields that are offered besides the two main ones; a weight only if the coach has filled it in */
export function additionalSetFields(
  mode: ExerciseMode,
  kind: StrengthKind,
  filled: readonly SetField[] = [],
): SteppedField[] {
  const columns = setFieldColumns(mode, kind)
  const isUsed = (field: SetField) =>
    filled.includes(field) || (field !== 'weightKg' && OF_KIND[kind].includes(field))
  return FURTHER.filter((field) => isUsed(field) && !columns.includes(field))
}

// ---- Checks ----

const isWhole = (value: number | null) => value === null || (Number.isInteger(value) && value > 0)

/** What is wrong with a set that is to be sent; empty if nothing is */
export function strengthSetFault(set: StrengthSet): string {
  const { weightKg, reps, rpe, durationSec, restSec, distanceM, rounds } = set
  const isSound =
    [weightKg, restSec].every((value) => value === null || (Number.isFinite(value) && value >= 0)) &&
    [reps, durationSec, rounds].every(isWhole) &&
    (distanceM === null || (Number.isFinite(distanceM) && distanceM > 0)) &&
    (rpe === null || (isWhole(rpe) && rpe <= 10))
  if (!isSound) return '次数/时长/距离/轮次需 > 0，除距离外用整数'
  const isTooMuch = Object.entries(SET_FIELD_STEPS).some(
    ([field, { max }]) => (set[field as SteppedField] ?? 0) > max,
  )
  if (isTooMuch) return '单组超限：重≤10000kg、次≤1000、休≤3600s、距≤100km、轮≤1000、时≤86400s'
  if (weightKg !== null && reps === null) return '有重量时需选次数'
  // Rest alone is no work.
  return reps || durationSec || distanceM || rounds ? '' : '每组至少填一项完成量'
}
