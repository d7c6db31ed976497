import type { AiPlanSession } from '@/lib/api/plan-sessions'
import type { PlanDay, PlanWeek } from '@/lib/api/plan-skeleton'
import type { TrainSet } from '@/lib/api/records'
import type { DateKey } from '@/lib/time'
import { planDayKey } from './weeks'

/** Identifies a session within the runner's plans */
export interface PlanSessionRef {
  planId: number
  date: DateKey
  /** Among the day's sessions */
  index: number
}

/** A session stays the same if its distance changes, but not with another purpose or sport. */
export const isSameSession = (one: AiPlanSession, other: AiPlanSession): boolean =>
  (one.purpose ?? '') === (other.purpose ?? '') && (one.activityType ?? '') === (other.activityType ?? '')

/** The name under which an unsaved edit of the session is stored */
export const unsavedEditName = ({ planId, date, index }: PlanSessionRef, { purpose }: AiPlanSession) =>
  ['plan-session', planId, date, index, purpose].join(':')

/** Whether a session in the calendar comes from a plan */
export const isPartOfPlan = ({ details }: TrainSet): boolean =>
  Boolean(details?.planWeek || details?.planRace || details?.planGoal)

export function sessionAt(
  { weeks }: { weeks: readonly PlanWeek[] },
  { date, index }: PlanSessionRef,
): { week: PlanWeek; day: PlanDay; session: AiPlanSession } | null {
  for (const week of weeks) {
    const day = week.days.find((one) => planDayKey(one) === date)
    const session = day?.sessions?.[index]
    if (session) return { week, day, session }
  }
  return null
}
