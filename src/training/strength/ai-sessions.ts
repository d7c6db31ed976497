/*
 * Turns the coach's plan into a flat, sorted list of strength sessions and pairs them with the
 * calendar's entries. `aiStrengthSessions` walks weeks and days, lets `aiStrengthSessionOf` decide
 * what counts as strength, and adds the position in the plan. `matchStrengthPlans` takes that list
 * and compares its kinds with those that `strengthCategoryOf` finds for the calendar. Both sides
 * must use the same `StrengthKind` values, or sessions match merely as the last pair of a day.
 */
import type { AiPlanSession } from '@/lib/api/plan-sessions'
import { type TrainSet } from '@/lib/api/records'
import { trimmedText } from '@/lib/checks'
import { isDateKey, type DateKey } from '@/lib/time'
import { sessionAuxBlocks, type AuxBlock } from '@/training/session/blocks'
import { isCrossTrainingKind } from '@/training/workout/sport'
import { CONDITIONING_KIND_CATEGORY, strengthCategoryOf, type StrengthKind } from './category'

/** The strength sessions of the coach's plan, and which of them are in the calendar */

export interface AiStrengthExercise {
  name: string
  dose: string
  rest?: string
  load?: string
}

interface PlanDay {
  date?: string | null
  sessions?: readonly AiPlanSession[] | null
}
interface PlanWeek {
  week?: unknown
  days?: readonly PlanDay[] | null
}

interface StrengthView {
  kind: StrengthKind
  title: string
  exercises: AiStrengthExercise[]
}

export interface AiStrengthSession extends StrengthView {
  /** Unique in the plan */
  key: string
  date: DateKey
  /** Among the day's sessions, of any sport */
  index: number
  /**
   * 1 if the week has no usable number, so it needn't be unique.
   */
  weekNumber: number
  slot: 'AM' | 'PM'
  /**
   * In whole minutes; null if missing, not a number, or not above 0 after rounding
   */
  durationMin: number | null
  day: PlanDay
  session: AiPlanSession
  week: PlanWeek
}

const exercisesOf = ({ exercises }: AuxBlock): AiStrengthExercise[] =>
  (exercises ?? []).flatMap(({ name, dose, rest, load }) =>
    name.trim() ? [{ name: name.trim(), dose, ...(rest && { rest }), ...(load && { load }) }] : [],
  )

/** Null if it isn't strength training, or if it is an `OTHER` session without content */
export function aiStrengthSessionOf(session: AiPlanSession): StrengthView | null {
  const { activityType, activitySubType } = session
  // Must come first, since the checks below look at `activityType` alone.
  if (isCrossTrainingKind(activityType, activitySubType)) return null
  const blocks = sessionAuxBlocks(session)
  const [first] = blocks
  const purpose = trimmedText(session.purpose)
  if (activityType === 'STRENGTH') {
    const title = purpose || first?.title || '力量训练'
    // Counts even without any block; the list of exercises is then empty.
    return { kind: 'STRENGTH', title, exercises: blocks.flatMap(exercisesOf) }
  }
  // The first block alone decides the kind, the fallback title and the exercises of an `OTHER`
  // session.
  if (activityType !== 'OTHER' || !first || first.kind === 'cross') return null
  const exercises = exercisesOf(first)
  if (!exercises.length && !first.blocks && !purpose) return null
  return { kind: CONDITIONING_KIND_CATEGORY[first.kind], title: purpose || first.title, exercises }
}

/** By day, mornings first */
export function aiStrengthSessions(
  plan: { weeks?: readonly PlanWeek[] | null } | null | undefined,
): AiStrengthSession[] {
  const sessionsOn = (week: PlanWeek, day: PlanDay): AiStrengthSession[] => {
    const date = String(day.date ?? '').slice(0, 10)
    if (!isDateKey(date)) return []
    // `index` is taken before other sports are dropped, so it still points into `day.sessions`.
    return (day.sessions ?? []).flatMap((session, index) => {
      const view = aiStrengthSessionOf(session)
      if (!view) return []
      const minutes = Math.round(Number(session.durationMin))
      return {
        ...view,
        key: [date, session.slot || 'PM', index, view.kind].join(':'),
        date,
        index,
        weekNumber: Number(week.week) || 1,
        slot: session.slot === 'AM' ? ('AM' as const) : ('PM' as const),
        durationMin: minutes > 0 && Number.isFinite(minutes) ? minutes : null,
        day,
        session,
        week,
      }
    })
  }
  // 'AM' sorts before 'PM', so the joined text orders by day and then by half. Sessions of the
  // same half keep the plan's order, as the sort is stable.
  const momentOf = ({ date, slot }: AiStrengthSession) => date + slot
  return (plan?.weeks ?? [])
    .flatMap((week) => (week.days ?? []).flatMap((day) => sessionsOn(week, day)))
    .sort((a, b) => momentOf(a).localeCompare(momentOf(b)))
}

export interface StrengthPlanMatch {
  /** By the id of the session in the calendar */
  matchedByPlanId: Map<number, AiStrengthSession>
  /** Sessions that aren't in the calendar yet */
  unappliedAiSessions: AiStrengthSession[]
}

/**
 * Sessions of the same day and category match. If a day then has only one session left in the plan and one in the
 * calendar, these match, too.
 */
export function matchStrengthPlans(
  aiSessions: readonly AiStrengthSession[],
  entries: readonly TrainSet[],
): StrengthPlanMatch {
  const matchedByPlanId = new Map<number, AiStrengthSession>()
  // Holds the session objects themselves, not their keys.
  const taken = new Set<AiStrengthSession>()
  const match = ({ id }: TrainSet, session: AiStrengthSession | undefined) => {
    if (!session) return
    matchedByPlanId.set(id, session)
    taken.add(session)
  }
  // Entries left out here don't count as a day's remaining one either.
  const plans = entries.filter((entry) => Number.isSafeInteger(entry.id) && strengthCategoryOf(entry))
  const freeOn = (day: DateKey) =>
    aiSessions.filter(({ date }) => date === day).filter((ai) => !taken.has(ai))
  const unmatchedOn = (day: DateKey) =>
    plans.filter(({ id, date }) => date === day && !matchedByPlanId.has(id))

  // The matches by kind must be complete for all entries before the second loop, which could
  // otherwise take a session that fits another entry better.
  for (const plan of plans) {
    match(
      plan,
      freeOn(plan.date).find(({ kind }) => kind === strengthCategoryOf(plan)),
    )
  }
  // With CORE and STRENGTH planned and CORE and POWER in the calendar, CORE is already paired, so
  // STRENGTH goes with POWER. With two left on either side, the choice would be arbitrary and none
  // is made.
  for (const plan of plans) {
    const [free, unmatched] = [freeOn(plan.date), unmatchedOn(plan.date)]
    if (unmatched.length === 1 && unmatched[0] === plan && free.length === 1) match(plan, free[0])
  }
  return { matchedByPlanId, unappliedAiSessions: aiSessions.filter((session) => !taken.has(session)) }
}
