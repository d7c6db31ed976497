import type { AiStrengthSession } from '@/training/strength/ai-sessions'
import {
  isWithinLimits,
  newPrescribedExercise,
  type PrescribedExercise,
} from '@/training/strength/prescription'

const KILOGRAMS = /^(\d+(?:\.\d+)?)\s?(?:kg|公斤|千克)?$/i

/** The session's exercises with the sets that the coach planned; what he leaves open is as for any new one. */
export const prescribedByCoach = ({
  exercises,
  session,
}: AiStrengthSession): Omit<PrescribedExercise, 'id'>[] =>
  exercises.map(({ name }) => {
    const { id: _, ...exercise } = newPrescribedExercise(name)
    const asked = session.exercises?.find((other) => other.name?.trim() === name)
    if (!asked) return exercise
    const take = (
      field: 'sets' | 'reps' | 'holdSeconds' | 'restSeconds' | 'targetWeightKg',
      value: unknown,
    ) => {
      const amount = Number(value ?? NaN)
      if (isWithinLimits(amount, field)) exercise[field] = amount
    }
    take('sets', asked.sets ?? session.rounds)
    take('reps', asked.reps)
    take('holdSeconds', asked.durationS ?? asked.workS)
    take('restSeconds', asked.restS ?? asked.restSeconds)
    take('targetWeightKg', KILOGRAMS.exec(String(asked.load ?? '').trim())?.[1])
    if (!asked.reps && (asked.durationS ?? asked.workS)) exercise.mode = 'TIME'
    return exercise
  })
