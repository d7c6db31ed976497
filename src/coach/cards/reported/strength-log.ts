import { newStrengthExerciseDraft, newStrengthLogDraft, type StrengthLogDraft } from '@/strength/log/draft'
import { filledFields, nextSetId } from '@/training/strength/sets'
import type { StrengthKind } from '@/training/strength/category'
import type { StrengthReport } from './reported'

/** Fills in the form for strength sessions. It keeps the `draftId`, by which the card recognises the stored session. */
export function asStrengthLog(draftId: string, report: StrengthReport): StrengthLogDraft {
  const { date, startTime, title, kind, durationMin, rpe, note, exercises } = report
  return {
    ...newStrengthLogDraft(date, kind as StrengthKind),
    draftId,
    startTime: startTime ?? '',
    title,
    durationMin,
    rpe,
    note: note ?? '',
    exercises: exercises.map(({ name, nameZh, exerciseId, sets }) => ({
      ...newStrengthExerciseDraft(nameZh || name, exerciseId ?? ''),
      mode: sets.some(({ reps }) => reps) ? 'reps' : 'time',
      filled: filledFields(sets),
      sets: sets.map((set) => ({ ...set, id: nextSetId() })),
    })),
  }
}
