import type { LoggedExercise, StrengthLogPayload } from '@/lib/api/strength'
import { isWholeNumber } from '@/lib/checks'
import { isDateKey, type DateKey } from '@/lib/time'
import type { ExerciseLibraryEntry } from '@/training/strength/library'
import {
  keepLinkedStrengthPlan,
  LOG_LIMITS,
  setCountOf,
  type StrengthExerciseDraft,
  type StrengthLogDraft,
} from './draft'
import { strengthSetFault, strengthSetPayload } from '@/training/strength/sets'

/** Checks a strength log, and builds what is sent to the service. */

export interface StrengthLogFault {
  text: string
  /** The exercise with the fault; undefined if it concerns the whole session */
  exercise?: StrengthExerciseDraft
  setId?: number
}

/** The first fault; null if there is none */
export function strengthLogFault(draft: StrengthLogDraft, today: DateKey): StrengthLogFault | null {
  const { date, durationMin, rpe, title, kind, exercises } = draft
  if (!isDateKey(date) || date > today) return { text: '日期不能晚于今天' }
  if (!isWholeNumber(durationMin, 1, 240)) return { text: '请选 1–240 分钟时长' }
  if (!isWholeNumber(rpe, 1, 10)) return { text: '请选 1–10 整课 RPE' }
  if (!title.trim()) return { text: '请填课名' }
  if (setCountOf(draft) > LOG_LIMITS.sets) return { text: `最多 ${LOG_LIMITS.sets} 组` }
  for (const exercise of exercises) {
    if (!exercise.name.trim()) return { text: '请填动作名称', exercise }
    for (const set of exercise.sets) {
      const text = strengthSetFault(strengthSetPayload(kind, set, exercise.filled))
      if (text) return { text, exercise, setId: set.id }
    }
  }
  return null
}

type ExerciseIdentity = Omit<LoggedExercise, 'sets'>

/** What the library knows about an exercise; only the name if the library doesn't find it by this id and name. */
export async function verifyExerciseIdentity(
  { exerciseId, name }: Pick<StrengthExerciseDraft, 'exerciseId' | 'name'>,
  lookup: (id: string) => Promise<ExerciseLibraryEntry | null>,
): Promise<ExerciseIdentity> {
  const free = {
    exerciseId: null,
    name: name.trim(),
    nameZh: null,
    target: null,
    bodyPart: null,
    equipment: null,
  }
  const entry = exerciseId ? await lookup(exerciseId).catch(() => null) : null
  if (!entry || ![entry.name, entry.name_zh].includes(free.name)) return free
  const { id, name_zh, target, body_part, equipment } = entry
  return { ...free, exerciseId: id, nameZh: name_zh || null, target, bodyPart: body_part, equipment }
}

/** Only for a draft without faults. `identities` has one entry for each exercise, from `verifyExerciseIdentity`. */
export function buildStrengthLogPayload(
  draft: StrengthLogDraft,
  identities: readonly ExerciseIdentity[],
): StrengthLogPayload {
  const { draftId, date, startTime, title, kind, durationMin, rpe, note, exercises } = draft
  const plan = keepLinkedStrengthPlan(draft.plan, date, kind)
  return {
    draftId,
    ...(plan?.id && { correspondingTrainSetId: plan.id }),
    date,
    startTime: startTime || null,
    title: title.trim(),
    kind,
    durationMin: durationMin!,
    rpe: rpe!,
    note: note.trim() || null,
    exercises: exercises.map(({ sets, filled }, index) => ({
      ...identities[index]!,
      sets: sets.map((set) => strengthSetPayload(kind, set, filled)),
    })),
  }
}
