import { COMMON_EXERCISE_NAMES } from '@/training/strength/prescription'
import type { TrainSet } from '@/lib/api/records'
import type { StrengthRecord } from '@/lib/api/strength'
import { monthDayLabel, type DateKey } from '@/lib/time'
import { strengthPlanOf, type StrengthExercise } from '@/training/workout/targets'
import { strengthCategoryOf, strengthKindLabel, type StrengthKind } from '@/training/strength/category'
import type { AiStrengthSession } from '@/training/strength/ai-sessions'
import { exerciseNameKey, plannedStrengthExercises } from '@/training/strength/exercises'
import {
  newStrengthSetDraft,
  nextSetId,
  type ExerciseMode,
  type PlannedSet,
  type SetField,
  type StrengthSetDraft,
} from '@/training/strength/sets'

/** A strength session while it is being logged */

export interface StrengthExerciseDraft {
  id: number
  /** The exercise's id in the library; empty if unknown */
  exerciseId: string
  name: string
  /** As the plan says it: 4 × 6 次 · 60 kg */
  plannedDose: string
  planned: PlannedSet
  mode: ExerciseMode
  sets: StrengthSetDraft[]
  /** The fields that the coach filled in, if he drafted the session. Not every kind of session has them. */
  filled?: readonly SetField[]
}

/** The planned session that a log fulfils */
export interface LinkedStrengthPlan {
  /** Null if the session is only in the coach's plan, and not in the calendar */
  id: number | null
  /** Only for a session that isn't in the calendar: 第 3 周 · 下肢力量 */
  place?: string
  date: DateKey
  kind: StrengthKind
  minutes: number | null
}

export interface StrengthLogDraft {
  /** By this id the service recognises a log that is sent twice. It may be empty until the log is first sent. */
  draftId: string
  date: DateKey
  /** HH:MM, or empty */
  startTime: string
  title: string
  kind: StrengthKind
  durationMin: number | null
  rpe: number | null
  note: string
  exercises: StrengthExerciseDraft[]
  plan: LinkedStrengthPlan | null
}

export const LOG_LIMITS = { exercises: 12, sets: 40, name: 80, note: 2000 } as const

export const setCountOf = ({ exercises }: Pick<StrengthLogDraft, 'exercises'>) =>
  exercises.reduce((count, { sets }) => count + sets.length, 0)

// ---- Exercises ----

/** The rest after a set. It is ignored, because it is a time even if the exercise is counted in repetitions. */
const REST = /休.*/
const SECONDS = /秒|分钟|\d\s*s\b/i
const HELD = /平板支撑|侧桥|臀桥保持|静力|悬垂|靠墙静蹲/

export const exerciseModeOf = (name: string, dose = ''): ExerciseMode =>
  SECONDS.test(dose.replace(REST, '')) || HELD.test(name) ? 'time' : 'reps'

export const newStrengthExerciseDraft = (
  name = '',
  exerciseId = '',
  plannedDose = '',
  planned: PlannedSet = {},
): StrengthExerciseDraft => ({
  id: nextSetId(),
  exerciseId,
  name,
  plannedDose,
  planned,
  mode: exerciseModeOf(name, plannedDose),
  sets: [newStrengthSetDraft()],
})

export const isSetEmpty = ({ id: _, ...values }: StrengthSetDraft) =>
  Object.values(values).every((value) => value === null)

/** Suggested names for an exercise: recent and common ones that aren't in the log yet */
export function suggestedExerciseNames(
  records: readonly StrengthRecord[],
  { exercises }: StrengthLogDraft,
): string[] {
  const lately = records.flatMap((record) => record.exercises.map(({ name, nameZh }) => nameZh || name))
  const here = new Set(exercises.map(({ name }) => name))
  return [...new Set([...lately, ...COMMON_EXERCISE_NAMES])].filter((name) => !here.has(name)).slice(0, 8)
}

/** The first set of the exercise when it was last done. `records` must have the newest first. */
export function previousFirstSet(records: readonly StrengthRecord[], name: string): PlannedSet {
  const before = records
    .flatMap(({ exercises }) => exercises)
    .find((exercise) =>
      [exercise.name, exercise.nameZh].some(
        (known) => known && exerciseNameKey(known) === exerciseNameKey(name),
      ),
    )
  const known = Object.entries(before?.sets[0] ?? {}).filter(([, value]) => value)
  return Object.fromEntries(known)
}

/** The next set starts with the values of the last one, except for its effort, which nobody can know beforehand. */
export const nextSet = (last: StrengthSetDraft): StrengthSetDraft => ({ ...last, id: nextSetId(), rpe: null })

// ---- Sessions ----

export const newStrengthLogDraft = (date: DateKey, kind: StrengthKind = 'STRENGTH'): StrengthLogDraft => ({
  draftId: '',
  date,
  startTime: '',
  title: '',
  kind,
  durationMin: null,
  rpe: null,
  note: '',
  exercises: [newStrengthExerciseDraft()],
  plan: null,
})

function plannedSetOf({ reps, durationS, restS, load }: StrengthExercise): PlannedSet {
  const weightKg = Number.parseFloat(load ?? '')
  return {
    ...(reps && { reps }),
    ...(durationS && { durationSec: durationS }),
    ...(restS && { restSec: restS }),
    ...(weightKg && { weightKg }),
  }
}

/**
 * Null if the session isn't recognised as strength training. What the calendar doesn't say about it is taken from
 * `session`, the same one in the coach's plan.
 */
export function logDraftOfPlan(plan: TrainSet, session?: AiStrengthSession): StrengthLogDraft | null {
  const kind = strengthCategoryOf(plan)
  if (!kind) return null
  const { name, trainTask, activityType, planCoach } = plan.details!
  const tree = strengthPlanOf(trainTask, activityType)?.exercises ?? []
  const exercises = plannedStrengthExercises(plan, session).map((exercise) => {
    const match = tree.find((other) => exerciseNameKey(other.name) === exerciseNameKey(exercise.name))
    const planned = match && plannedSetOf(match)
    return newStrengthExerciseDraft(exercise.name, exercise.exerciseId ?? '', exercise.dose, planned)
  })
  const date = plan.date.slice(0, 10)
  const draft = newStrengthLogDraft(date, kind)
  return {
    ...draft,
    title: name?.trim() || strengthKindLabel(kind),
    exercises: exercises.length ? exercises : draft.exercises,
    plan: { id: plan.id, date, kind, minutes: planCoach?.durationMin ?? session?.durationMin ?? null },
  }
}

/** For a session that is only in the coach's plan, and not in the calendar */
export function logDraftOfCoach(session: AiStrengthSession): StrengthLogDraft {
  const { date, kind, title, exercises, weekNumber, durationMin: minutes } = session
  const draft = newStrengthLogDraft(date, kind)
  const planned = exercises.map(({ name, dose }) => newStrengthExerciseDraft(name, '', dose))
  const plan = { id: null, place: `第 ${weekNumber} 周 · ${title}`, date, kind, minutes }
  return { ...draft, title, exercises: planned.length ? planned : draft.exercises, plan }
}

const isBegun = ({ name, sets }: StrengthExerciseDraft) => Boolean(name.trim()) || !sets.every(isSetEmpty)

/** Adds the day's planned session to a log that was begun without it. What was typed stays; the kind is the plan's. */
export function addPlannedSession(draft: StrengthLogDraft, planned: StrengthLogDraft): StrengthLogDraft {
  const begun = draft.exercises.filter(isBegun).map((exercise) => {
    const match = planned.exercises.find(
      ({ name }) => exerciseNameKey(name) === exerciseNameKey(exercise.name),
    )
    return match ? { ...match, id: exercise.id, mode: exercise.mode, sets: exercise.sets } : exercise
  })
  const names = new Set(begun.map(({ name }) => exerciseNameKey(name)))
  return {
    ...draft,
    title: draft.title.trim() || planned.title,
    kind: planned.kind,
    plan: planned.plan,
    exercises: [...begun, ...planned.exercises.filter(({ name }) => !names.has(exerciseNameKey(name)))],
  }
}

/** If the log is about another day or kind now, it no longer belongs to the planned session. */
export const keepLinkedStrengthPlan = (
  plan: LinkedStrengthPlan | null,
  date: DateKey,
  kind: StrengthKind,
): LinkedStrengthPlan | null => (plan?.date === date && plan.kind === kind ? plan : null)

/** 对应课表：12月25日 · 力量 */
export const linkedPlanText = ({ date, kind, place }: LinkedStrengthPlan) =>
  place
    ? `来自 AI 课表：${monthDayLabel(date)} · ${place}`
    : `对应课表：${monthDayLabel(date)} · ${strengthKindLabel(kind)}`

// ---- Effort and time of the whole session ----

export const RPE_DESCRIPTIONS: Readonly<Record<number, string>> = {
  1: '很轻松',
  2: '轻松热身',
  3: '舒适稳态',
  4: '微喘可控',
  5: '适中有感',
  6: '中等偏上',
  7: '较累可稳',
  8: '吃力发力',
  9: '接近极限',
  10: '力竭极限',
}

export const DURATION_PRESETS = [15, 20, 30, 40, 45, 60, 75, 90] as const

export function stepLogDuration(minutes: number | null, delta: 5 | -5): number {
  if (!minutes || minutes < 0) return delta > 0 ? 40 : 30
  return Math.min(240, Math.max(5, Math.round(minutes) + delta))
}
