import { type TrainSet, type TrainSetDetails, type TrainTaskNode } from '@/lib/api/records'
import { trimmedText } from '@/lib/checks'
import { childrenOf, isGroupNode } from '@/training/workout/tree'
import { strengthRowsOfSession, type StrengthRow } from './rows'
import type { AiStrengthSession } from './ai-sessions'

/** An exercise of a planned session; `exerciseId` is its id in the exercise library, if known. */
export interface TaskExerciseIdentity {
  exerciseId: string | null
  name: string
}

export interface PlannedStrengthExercise extends TaskExerciseIdentity {
  /** 3 × 12 次 · 20 kg · 休息 60s */
  dose?: string
}

// ---- Which exercises the workout names ----

const idOf = ({ exerciseId }: TrainTaskNode): string | null => trimmedText(exerciseId) || null

function exercisesIn(node: TrainTaskNode, isRoot: boolean): TaskExerciseIdentity[] {
  const name = trimmedText(node.name)
  if (!isGroupNode(node)) return name ? [{ exerciseId: null, name }] : []
  const children = childrenOf(node)
  const [step, another] = children
  const setName = step && !another && !isGroupNode(step) ? trimmedText(step.name) : ''
  const exerciseId = idOf(node)
  // A group with an id, or named like its only step, is one exercise with its sets.
  const ownName = exerciseId ? name || setName : !isRoot && name === setName ? name : ''
  return ownName ? [{ exerciseId, name: ownName }] : children.flatMap((child) => exercisesIn(child, false))
}

export const trainTaskExercises = ({ details }: Pick<TrainSet, 'details'>): TaskExerciseIdentity[] =>
  details?.trainTask ? exercisesIn(details.trainTask, true) : []

// ---- Their doses ----

/** Names are compared in lower case. */
export const exerciseNameKey = (name: string) => name.trim().toLowerCase()

const doseOf = ({ prescription, dose, weight, note }: StrengthRow): string =>
  weight ? [dose, weight, note].filter(Boolean).join(' · ') : prescription

const withDose = (exercise: TaskExerciseIdentity, dose: string | undefined): PlannedStrengthExercise => ({
  ...exercise,
  ...(dose && { dose }),
})

/** The exercises of a session in the calendar. What is missing is taken from the coach's plan behind it. */
export function plannedStrengthExercises(
  entry: { details?: TrainSetDetails | null },
  aiSession: Pick<AiStrengthSession, 'exercises'> | null = null,
): PlannedStrengthExercise[] {
  const rows = strengthRowsOfSession(entry.details)
  const planned = aiSession?.exercises ?? []
  const doses = new Map([
    ...[...planned].reverse().map(({ name, dose }) => [exerciseNameKey(name), dose] as const),
    ...rows.flatMap((row) => (doseOf(row) ? [[exerciseNameKey(row.name), doseOf(row)] as const] : [])),
  ])
  const identities = trainTaskExercises(entry)
  if (identities.length)
    return identities.map((exercise) => withDose(exercise, doses.get(exerciseNameKey(exercise.name))))
  if (rows.length)
    return rows.map((row) =>
      withDose({ name: row.name, exerciseId: row.move?.libraryIds[0] ?? null }, doseOf(row)),
    )
  return planned.map(({ name, dose }) => withDose({ name, exerciseId: null }, dose))
}
