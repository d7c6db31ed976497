import { formatHoursMinutes } from '@/lib/durations'

/** A strength session in the editor: a flat list of exercises. It is stored as a workout tree. */

export interface StrengthPrescription {
  exercises: PrescribedExercise[]
}

/** An exercise that was chosen, but whose sets aren't planned yet */
export interface ChosenExercise {
  name: string
  exerciseId?: string
}

export interface PrescribedExercise {
  /** Identifies the exercise in the editor */
  id: string
  /** The id in the exercise library, if known */
  exerciseId?: string
  name: string
  sets: number
  /** `reps` and `holdSeconds` are both kept, so that switching back restores the earlier amount. */
  mode: 'REPS' | 'TIME'
  reps: number
  holdSeconds: number
  /** Between two sets; 0 means no rest */
  restSeconds: number
  targetWeightKg: number | null
}

export const STRENGTH_LIMITS = {
  exercises: { min: 1, max: 12 },
  sets: { min: 1, max: 12 },
  reps: { min: 1, max: 100 },
  holdSeconds: { min: 5, max: 600 },
  restSeconds: { min: 0, max: 600 },
  targetWeightKg: { min: 0, max: 1000 },
  nameLength: { max: 80 },
} as const

export const COMMON_EXERCISE_NAMES = [
  '深蹲',
  '硬拉',
  '弓步',
  '臀桥',
  '平板支撑',
  '俯卧撑',
  '提踵',
  '保加利亚分腿蹲',
] as const

let exerciseCount = 0

export function newPrescribedExercise(name = '', exerciseId?: string): PrescribedExercise {
  exerciseCount += 1
  return {
    id: `ex${exerciseCount}`,
    ...(exerciseId && { exerciseId }),
    name,
    sets: 3,
    mode: 'REPS',
    reps: 10,
    holdSeconds: 30,
    restSeconds: 60,
    targetWeightKg: null,
  }
}

// ---- Checks ----

type Limited = Exclude<keyof typeof STRENGTH_LIMITS, 'nameLength'>

export function isWithinLimits(value: number, field: Limited): boolean {
  const { min, max } = STRENGTH_LIMITS[field]
  return Number.isFinite(value) && value >= min && value <= max
}
const isCount = (value: number, field: Limited) => Number.isInteger(value) && isWithinLimits(value, field)
const isWeight = (kg: number) => isWithinLimits(kg, 'targetWeightKg') && Math.round(kg * 100) / 100 === kg

export function validatePrescribedExercise(exercise: PrescribedExercise): string | null {
  const { mode, sets, reps, holdSeconds, restSeconds, targetWeightKg } = exercise
  const name = exercise.name.trim()
  const { max: longestName } = STRENGTH_LIMITS.nameLength
  if (!name) return '给动作起个名字'
  if (name.length > longestName) return `动作名最多 ${longestName} 个字`
  if (!isCount(sets, 'sets')) return '组数不对'
  if (mode === 'REPS' && !isCount(reps, 'reps')) return '次数不对'
  if (mode === 'TIME' && !isWithinLimits(holdSeconds, 'holdSeconds')) return '时长不对'
  if (!isWithinLimits(restSeconds, 'restSeconds')) return '休息时间不对'
  if (targetWeightKg !== null && !isWeight(targetWeightKg)) return '计划重量不对'
  return null
}

/** 3 组 × 10 次 · 20 kg · 休息 1 分钟 */
export function prescribedExerciseSummary(exercise: PrescribedExercise): string {
  const { sets, mode, reps, holdSeconds, restSeconds, targetWeightKg } = exercise
  const amount = mode === 'REPS' ? `${reps} 次` : formatHoursMinutes(holdSeconds)
  return [
    `${sets} 组 × ${amount}`,
    targetWeightKg !== null && `${targetWeightKg} kg`,
    restSeconds > 0 && `休息 ${formatHoursMinutes(restSeconds)}`,
  ]
    .filter(Boolean)
    .join(' · ')
}
