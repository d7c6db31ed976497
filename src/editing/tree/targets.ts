/*
 * Turns stored or newly chosen targets into the entries of a step and copies the main one back
 * into the step's own fields. Stored entries pass through `readTargetEntry`, while `toggleTarget`
 * drops an entry or appends one from `newEntry`. Both leave the shape of amounts and zones to the
 * functions in `values`. `toggleTarget` hands its list to `setTargets`, which derives the step's
 * target and intensity from it, so the list is the source and those fields are the copy.
 */
import type { TaskIntensityValue } from '@/lib/api/records'
import { primaryTarget } from '@/training/workout/targets'
import type { TaskStep, TrainingTargetEntry } from './nodes'
import {
  amountValue,
  freeTarget,
  heartRateValue,
  isAmountType,
  isZoneTable,
  noIntensity,
  paceValue,
} from './values'

/** The targets that a step can have */

export const TARGET_TYPES = [
  { type: 'TIME', label: '时间' },
  { type: 'DISTANCE', label: '距离' },
  { type: 'PACE', label: '配速' },
  { type: 'LOAD', label: '训练负荷' },
  { type: 'REPS', label: '次数' },
  { type: 'HEART_RATE_PERCENT', label: '最大心率百分比' },
] as const

export type TargetType = (typeof TARGET_TYPES)[number]['type']

export const targetLabel = (type: string): string =>
  TARGET_TYPES.find((target) => target.type === type)?.label ?? ''

function newEntry(type: TargetType): TrainingTargetEntry {
  if (isAmountType(type)) return { type, targetValue: amountValue(type) }
  // A pace starts without stored data, so `paceValue` falls back to the mode `ZONE` with zone
  // `Z1`.
  const intensityValue = type === 'PACE' ? paceValue('RUNNING_PACE') : heartRateValue({ from: 70, to: 85 })
  return { type, intensityValue }
}

/** Some entries are stored with their amount or zone outside `targetValue` and `intensityValue`. */
export function readTargetEntry(stored: TrainingTargetEntry): TrainingTargetEntry {
  const { type } = stored
  if (isAmountType(type)) {
    const { targetValue, value, unit, duration, ...others } = stored
    const amount = typeof targetValue === 'number' ? { value: targetValue } : targetValue
    // The spread order decides: fields inside `targetValue` win over those beside it. `{ type:
    // 'DISTANCE', targetValue: 5, unit: 'KM' }` is thus read as value 5 with unit KM.
    return { ...others, targetValue: amountValue(type, { value, unit, duration, ...amount }) }
  }
  const { intensityValue: own, ...others } = stored
  if (type === 'HEART_RATE_PERCENT') return { ...others, intensityValue: heartRateValue(own) }
  if (type !== 'PACE') return stored
  const { zone, ...rest } = others
  const kind = own?.intensityType
  // The zone beside the value is used only if the entry has no intensity value of its own. A kind
  // that isn't a zone table is read as `RUNNING_PACE`.
  return {
    ...rest,
    intensityValue: paceValue(isZoneTable(kind) ? kind : 'RUNNING_PACE', own ?? { mode: 'ZONE', zone }),
  }
}

// ---- The step's own fields, which repeat its main target and intensity ----

/** The first entry with an amount, else the first that could have one */
export function targetFieldsOf(entries: readonly TrainingTargetEntry[]) {
  const amounts = entries.filter(({ type }) => isAmountType(type))
  const main = amounts.find((entry) => primaryTarget({ trainingTargets: [entry] })) ?? amounts[0]
  return main ? { targetType: main.type, targetValue: main.targetValue } : freeTarget()
}

/** If a step has both a pace and a heart rate, whichever was its main intensity remains so. */
function intensityFieldsOf(entries: readonly TrainingTargetEntry[], typeBefore: unknown) {
  const values = entries.flatMap((entry): TaskIntensityValue[] =>
    entry.intensityValue ? [entry.intensityValue] : [],
  )
  // Zone tables count as the same intensity here, so changing a pace from `RUNNING_PACE` to
  // `SWIMMING_PACE` doesn't make a heart rate the main one.
  const isAsBefore = ({ intensityType: type }: TaskIntensityValue) =>
    type === typeBefore || (isZoneTable(type) && isZoneTable(typeBefore))
  const main = values.find(isAsBefore) ?? values[0]
  return main ? { intensityType: main.intensityType, intensityValue: main } : noIntensity()
}

export function setTargets(step: TaskStep, trainingTargets: TrainingTargetEntry[]) {
  // The arguments are evaluated before anything is assigned, so `step.intensityType` is still the
  // old main intensity when `intensityFieldsOf` compares with it.
  Object.assign(
    step,
    targetFieldsOf(trainingTargets),
    intensityFieldsOf(trainingTargets, step.intensityType),
    {
      trainingTargets,
    },
  )
}

export function toggleTarget(step: TaskStep, type: TargetType) {
  const others = step.trainingTargets.filter((entry) => entry.type !== type)
  const isSet = others.length < step.trainingTargets.length
  // A new entry goes to the end, so in the searches for the main target and intensity the existing
  // entries come first.
  setTargets(step, isSet ? others : [...others, newEntry(type)])
}
