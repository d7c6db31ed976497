import type { AiStrengthSession } from '@/training/strength/ai-sessions'
import {
  isWithinLimits,
  newPrescribedExercise,
  type PrescribedExercise,
} from '@/training/strength/prescription'

const KILOGRAMS = /^(\d+(?:\.\d+)?)\s?(?:kg|公斤|千克)?$/i

/**
 * The exercises of a session from the coach's plan, for the editor. Values that the coach leaves open, or that are
 * outside the editor's limits, keep their defaults.
 */
export const exercisesOfCoach = ({
  exercises,
  session,
}: AiStrengthSession): Omit<PrescribedExercise, 'id'>[] =>
  exercises.map(({ name }) => {
    const { id: _, ...exercise } = newPrescribedExercise(name)
    const planned = session.exercises?.find((other) => other.name?.trim() === name)
    if (!planned) return exercise
    const take = (
      field: 'sets' | 'reps' | 'holdSeconds' | 'restSeconds' | 'targetWeightKg',
      value: unknown,
    ) => {
      const amount = Number(value ?? NaN)
      if (isWithinLimits(amount, field)) exercise[field] = amount
    }
    take('sets', planned.sets ?? session.rounds)
    take('reps', planned.reps)
    take('holdSeconds', planned.durationS ?? planned.workS)
    take('restSeconds', planned.restS ?? planned.restSeconds)
    take('targetWeightKg', KILOGRAMS.exec(String(planned.load ?? '').trim())?.[1])
    if (!planned.reps && (planned.durationS ?? planned.workS)) exercise.mode = 'TIME'
    return exercise
  })
