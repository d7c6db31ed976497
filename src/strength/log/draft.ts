import { COMMON_EXERCISE_NAMES } from '@/training/strength/prescription'
import type { TrainSet } from '@/lib/api/records'
import type { StrengthRecord } from '@/lib/api/strength'
import { monthDayLabel, type DateKey } from '@/lib/time'
import { strengthPlanOf, type StrengthExercise } from '@/training/workout/targets'
import { strengthCategoryOf, strengthKindLabel, type StrengthKind } from '@/training/strength/category'
import type { AiStrengthSession } from '@/training/strength/ai-sessions'
import { keyOfName, plannedStrengthExercises } from '@/training/strength/exercises'
import {
  freshId,
  newStrengthSetDraft,
  type ExerciseMode,
  type PlannedSet,
  type StrengthSetDraft,
} from '@/training/strength/sets'

/** A finished strength session while it is written down: empty, or begun from the day's plan. */

export interface StrengthExerciseDraft {
  id: number
  /** Of the library; empty for a free name */
  exerciseId: string
  name: string
  /** As the plan says it */
  plannedDose: string
  planned: PlannedSet
  mode: ExerciseMode
  sets: StrengthSetDraft[]
}

/** The planned session that this one fulfils */
export interface LinkedStrengthPlan {
  /** Null for one that the coach's plan holds and the calendar doesn't */
  id: number | null
  /** Of the coach's plan: 第 3 周 · 下肢力量 */
  place?: string
  date: DateKey
  kind: StrengthKind
  minutes: number | null
}

export interface StrengthLogDraft {
  /** Empty until it was first sent; then the service knows it by this. */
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

/** Rests are told in seconds, too. */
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
  id: freshId(),
  exerciseId,
  name,
  plannedDose,
  planned,
  mode: exerciseModeOf(name, plannedDose),
  sets: [newStrengthSetDraft()],
})

export const isSetEmpty = ({ id: _, ...values }: StrengthSetDraft) =>
  Object.values(values).every((value) => value === null)

/** What an exercise may be: one that was done lately, or a common one, as long as it isn't here. */
export function likelyNames(records: readonly StrengthRecord[], { exercises }: StrengthLogDraft): string[] {
  const lately = records.flatMap((record) => record.exercises.map(({ name, nameZh }) => nameZh || name))
  const here = new Set(exercises.map(({ name }) => name))
  return [...new Set([...lately, ...COMMON_EXERCISE_NAMES])].filter((name) => !here.has(name)).slice(0, 8)
}

/** How the exercise began the last time; the records stand newest first. */
export function firstSetBefore(records: readonly StrengthRecord[], name: string): PlannedSet {
  const before = records
    .flatMap(({ exercises }) => exercises)
    .find((exercise) =>
      [exercise.name, exercise.nameZh].some((known) => known && keyOfName(known) === keyOfName(name)),
    )
  const known = Object.entries(before?.sets[0] ?? {}).filter(([, value]) => value)
  return Object.fromEntries(known)
}

/** The next set is like the last, as far as anybody can know it beforehand. */
export const nextSet = (last: StrengthSetDraft): StrengthSetDraft => ({ ...last, id: freshId(), rpe: null })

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

/** Null for a session whose category nobody can tell. */
export function logDraftOfPlan(plan: TrainSet): StrengthLogDraft | null {
  const kind = strengthCategoryOf(plan)
  if (!kind) return null
  const { name, trainTask, activityType, planCoach } = plan.details!
  const tree = strengthPlanOf(trainTask, activityType)?.exercises ?? []
  const exercises = plannedStrengthExercises(plan).map((exercise) => {
    const asked = tree.find((other) => keyOfName(other.name) === keyOfName(exercise.name))
    const planned = asked && plannedSetOf(asked)
    return newStrengthExerciseDraft(exercise.name, exercise.exerciseId ?? '', exercise.dose, planned)
  })
  const date = plan.date.slice(0, 10)
  const draft = newStrengthLogDraft(date, kind)
  return {
    ...draft,
    title: name?.trim() || strengthKindLabel(kind),
    exercises: exercises.length ? exercises : draft.exercises,
    plan: { id: plan.id, date, kind, minutes: planCoach?.durationMin ?? null },
  }
}

/** One that the coach's plan holds and the calendar doesn't */
export function logDraftOfCoach(session: AiStrengthSession): StrengthLogDraft {
  const { date, kind, title, exercises, weekNumber, durationMin: minutes } = session
  const draft = newStrengthLogDraft(date, kind)
  const planned = exercises.map(({ name, dose }) => newStrengthExerciseDraft(name, '', dose))
  const plan = { id: null, place: `第 ${weekNumber} 周 · ${title}`, date, kind, minutes }
  return { ...draft, title, exercises: planned.length ? planned : draft.exercises, plan }
}

const isBegun = ({ name, sets }: StrengthExerciseDraft) => Boolean(name.trim()) || !sets.every(isSetEmpty)

/** The plan of the day joins what was written without it; nothing of that is lost. */
export function joinPlan(draft: StrengthLogDraft, planned: StrengthLogDraft): StrengthLogDraft {
  const begun = draft.exercises.filter(isBegun).map((exercise) => {
    const asked = planned.exercises.find(({ name }) => keyOfName(name) === keyOfName(exercise.name))
    return asked ? { ...asked, id: exercise.id, mode: exercise.mode, sets: exercise.sets } : exercise
  })
  const names = new Set(begun.map(({ name }) => keyOfName(name)))
  return {
    ...draft,
    title: draft.title.trim() || planned.title,
    kind: planned.kind,
    plan: planned.plan,
    exercises: [...begun, ...planned.exercises.filter(({ name }) => !names.has(keyOfName(name)))],
  }
}

/** A log of another day or kind fulfils another plan, or none. */
export const keepLinkedStrengthPlan = (
  plan: LinkedStrengthPlan | null,
  date: DateKey,
  kind: StrengthKind,
): LinkedStrengthPlan | null => (plan?.date === date && plan.kind === kind ? plan : null)

/** 对应课表：12月25日 · 力量 */
export const linkText = ({ date, kind, place }: LinkedStrengthPlan) =>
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
