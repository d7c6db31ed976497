/*
 * Lists the sessions of a plan that belong to one strength category, each with a reference to its
 * place in the plan, and sums up a session in a short line of figures. The sessions are collected
 * week by week and then split by date.
 */
import type { AiPlanSession } from '@/lib/api/plan-sessions'
import { sumOf } from '@/lib/checks'
import type { DateKey } from '@/lib/time'
import { sessionAuxBlocks } from '@/training/session/blocks'
import { strengthSessionCategories, type StrengthWorkCategory } from '@/training/zones/intensity-distribution'
import type { PlanSessionRef } from '@/training/plan/session-ref'
import type { VersionedWeek } from '@/training/plan/versions'
import { planDayKey } from '@/training/plan/weeks'

/** A plan's auxiliary training, such as strength and technique */

interface AuxiliarySession {
  week: number
  sessionRef: PlanSessionRef
  session: AiPlanSession
}

/** First the sessions from today on, then those of past days */
export function sessionsOfCategory(
  weeks: readonly VersionedWeek[],
  category: StrengthWorkCategory,
  today: DateKey,
): AuxiliarySession[] {
  // The index is taken before the filter, because `sessionRef` points into the day's full list: if
  // only the second of three sessions matches, its index is 1, not 0.
  const sessions = weeks.flatMap(({ week, planId, days }) =>
    days.flatMap((day) =>
      (day.sessions ?? [])
        .map((session, index) => ({ week, sessionRef: { planId, date: planDayKey(day), index }, session }))
        .filter(({ session }) => strengthSessionCategories(session).includes(category)),
    ),
  )
  // Date keys compare as text in calendar order. Today's sessions aren't over yet, and within both
  // groups the order of the plan is kept.
  const isOver = ({ sessionRef }: AuxiliarySession) => sessionRef.date < today
  return [...sessions.filter((session) => !isOver(session)), ...sessions.filter(isOver)]
}

/** 5 个动作 · 15 组 · 35 分钟 */
export function auxiliaryFigures(session: AiPlanSession): string {
  const exercises = sessionAuxBlocks(session).flatMap((block) => block.exercises ?? [])
  // An exercise without `sets` adds 0 but still counts as an exercise.
  const sets = sumOf(exercises.map((exercise) => exercise.sets ?? 0))
  return [
    exercises.length && `${exercises.length} 个动作`,
    sets && `${sets} 组`,
    session.durationMin && `${session.durationMin} 分钟`,
  ]
    .filter(Boolean)
    .join(' · ')
}
