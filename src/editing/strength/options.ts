/*
 * Turns short lists of amounts into labelled choices, and a weight into two wheel columns. One
 * builder makes the fields for repetitions, hold and rest, so a preset and a typed value share one
 * formatter, and the limits come from `STRENGTH_LIMITS`. The wheel counts whole kilograms and
 * hundredths; two functions at the end convert between that pair and a single number.
 */
import { formatHoursMinutes } from '@/lib/durations'
import type { WheelSpec } from '@/training/inputs/wheels'
import { COMMON_EXERCISE_NAMES, STRENGTH_LIMITS } from '@/training/strength/prescription'

/** The quick editor's options, and the limits for values that are typed */

export const MODE_OPTIONS = [
  { value: 'REPS', label: '按次数' },
  { value: 'TIME', label: '按时长' },
] as const
export const EXERCISE_NAME_OPTIONS = COMMON_EXERCISE_NAMES.map((name) => ({ value: name, label: name }))

const repsText = (reps: number) => `${reps} 次`
/**
 * `||` also replaces an empty string from the formatter, which `??` would keep as a blank label.
 */
const restText = (seconds: number) => formatHoursMinutes(seconds) || '不休息'

function numberField<Field extends 'reps' | 'holdSeconds' | 'restSeconds'>(
  field: Field,
  label: string,
  values: readonly number[],
  format: (value: number) => string,
) {
  const steps = field === 'reps' ? { step: 1, unit: '次' } : { step: 5, unit: '秒' }
  const options = values.map((value) => ({ value, label: format(value) }))
  return { field, label, options, custom: { ...STRENGTH_LIMITS[field], ...steps, format } }
}
export const AMOUNT_FIELDS = {
  REPS: numberField('reps', '次数', [5, 8, 10, 12, 15], repsText),
  TIME: numberField('holdSeconds', '时长', [20, 30, 45, 60], formatHoursMinutes),
}
export const REST_FIELD = numberField('restSeconds', '组间休息', [0, 30, 60, 90, 120], restText)

// ---- The planned weight ----

const countedTo = (last: number, digits: number) =>
  Array.from({ length: last + 1 }, (_, value) => ({ value, label: String(value).padStart(digits, '0') }))

export const WEIGHT_WHEEL: WheelSpec = {
  columns: [
    { key: 'kilograms', label: '公斤', options: countedTo(STRENGTH_LIMITS.targetWeightKg.max, 1) },
    { key: 'hundredths', label: '小数', options: countedTo(99, 2) },
  ],
  separators: ['', '.'],
}

export function weightWheelValues(kg: number | null): [kilograms: number, hundredths: number] {
  // Rounding before the split absorbs floating-point error: 1.15 * 100 is 114.99999999999999,
  // which becomes 115 and then [1, 15]. Null gives [0, 0].
  const hundredths = Math.round((kg ?? 0) * 100)
  return [Math.floor(hundredths / 100), hundredths % 100]
}
/**
 * A missing column counts as zero. [62, 50] becomes 6250 / 100 = 62.5.
 */
export const weightOfValues = ([kilograms = 0, hundredths = 0]: readonly number[]) =>
  (kilograms * 100 + hundredths) / 100
