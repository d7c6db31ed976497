import type { AuxBlock, AuxItem } from '@/training/session/blocks'

/** One exercise whose sets may be of several kinds, such as three light and two heavy ones */
export interface ExerciseStageGroup {
  primary: AuxItem
  stages: AuxItem[]
}

const isSameExercise = (one: AuxItem, other: AuxItem) =>
  one.name.trim() === other.name.trim() && (one.moveKey ?? '').trim() === (other.moveKey ?? '').trim()

/** Only neighbours are grouped: an exercise that comes back later is done again. */
export function groupExerciseStages(exercises: readonly AuxItem[]): ExerciseStageGroup[] {
  const groups: ExerciseStageGroup[] = []
  for (const exercise of exercises) {
    const last = groups.at(-1)
    if (last && isSameExercise(last.primary, exercise)) last.stages.push(exercise)
    else groups.push({ primary: exercise, stages: [exercise] })
  }
  return groups
}

/** 3 × 12 */
export function prescriptionText({ sets, repsLabel, dose }: AuxItem): string {
  if (!sets) return dose
  return repsLabel ? `${sets} × ${repsLabel}` : `${sets} 组`
}

export const hasContent = ({ exercises, items, blocks, note, meta }: AuxBlock): boolean =>
  Boolean(exercises?.length || items?.length || blocks?.length || note?.trim() || meta?.trim())

export const exerciseRestText = ({ rest }: AuxItem) => rest && `休 ${rest}`
