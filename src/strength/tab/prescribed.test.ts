/*
 * Checks how an exercise from the coach's plan arrives in the editor: each row is wrapped in a
 * one-day plan, read by `aiStrengthSessions` and converted by `exercisesOfCoach`.
 */
import { expect, test } from 'vitest'
import type { SessionExercise } from '@/lib/api/plan-sessions'
import { aiStrengthSessions } from '@/training/strength/ai-sessions'
import { exercisesOfCoach } from './prescribed'

// In the last row, 40 sets are outside the limits, `Number('每侧 8')` is NaN, and `70% 1RM` doesn't
// match the pattern for kilograms.
test.each<[SessionExercise, object]>([
  [
    { name: '平板支撑', sets: 3, durationS: 40, restS: 30 },
    { sets: 3, mode: 'TIME', holdSeconds: 40, restSeconds: 30 },
  ],
  [
    { name: '硬拉', sets: 4, reps: '6', load: '62.5 kg' },
    { sets: 4, mode: 'REPS', reps: 6, targetWeightKg: 62.5 },
  ],
  // Values that the editor can't hold keep their defaults.
  [
    { name: '深蹲', sets: 40, reps: '每侧 8', load: '70% 1RM' },
    { sets: 3, mode: 'REPS', reps: 10, targetWeightKg: null },
  ],
])(
  'the coach’s exercise %o is planned with the same values, as far as the editor can hold them',
  (exercise, planned) => {
    const day = { date: '2026-12-24', sessions: [{ activityType: 'STRENGTH', exercises: [exercise] }] }
    const [session] = aiStrengthSessions({ weeks: [{ week: 1, days: [day] }] })
    // `toMatchObject` compares only the fields that a row names, so the second row says nothing
    // about rest.
    expect(exercisesOfCoach(session!)).toMatchObject([{ name: exercise.name, ...planned }])
  },
)
