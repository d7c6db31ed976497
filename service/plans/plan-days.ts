import type { DateKey } from '../../src/lib/time.ts'
import type { SavedPlan } from './saved-plans.ts'
import type { PlanDay, PlanSession } from '../plan-maker/records.ts'
import { recalculatedWeek } from './changed-week.ts'

/** A plan records how its days were changed: what was planned before and after, the source, and the reason. */

export interface PlanChangeOrigin {
  source: 'CHAT' | 'CALENDAR' | 'SELF' | 'RESTORE' | 'ADAPTIVE'
  reason?: string
  at: string
}

export const isSame = (one: readonly PlanSession[], other: readonly PlanSession[]) =>
  one.length === other.length && one.every((session, index) => session === other[index])

export const isRaceRun = ({ purpose }: PlanSession) => purpose === '比赛'

export const planDayOn = ({ weeks }: SavedPlan['plan'], date: DateKey): PlanDay | undefined =>
  weeks.flatMap(({ days }) => days).find((day) => day.date === date)

export const weekOf = ({ plan }: Pick<SavedPlan, 'plan'>, date: DateKey) =>
  plan.weeks.find(({ days }) => days.some((day) => day.date === date))!

/** Edits in the plan and restored sessions don't mark the day as adjusted. Edited sessions have a mark of their own. */
function dayAfter(
  before: PlanDay,
  first: PlanDay,
  sessions: PlanSession[],
  { source, reason = '', at }: PlanChangeOrigin,
): PlanDay {
  if (isSame(sessions, first.sessions)) return first
  const day = { ...before, sessions, isRestDay: !sessions.length }
  return source === 'SELF' || source === 'RESTORE'
    ? day
    : { ...day, originalDay: first, adjustment: { source, reason, at } }
}

/** Changes the plan's days and records the change. Returns false if nothing differs. */
export function changePlanDays(
  saved: SavedPlan,
  sessionsOn: ReadonlyMap<DateKey, PlanSession[]>,
  change: PlanChangeOrigin,
): boolean {
  const { plan, first } = saved
  const days = [...sessionsOn].flatMap(([date, sessions]) => {
    const before = planDayOn(plan, date)
    if (!before || isSame(before.sessions, sessions)) return []
    return [{ before, after: dayAfter(before, planDayOn(first, date)!, sessions, change) }]
  })
  if (!days.length) return false
  const { source, reason = '', at } = change
  const adjustment = {
    id: plan.adjustments.length + 1,
    source,
    at,
    reason,
    days: days.map(({ before, after }) => ({
      date: after.date,
      before: { sessions: before.sessions },
      after: { sessions: after.sessions },
    })),
  }
  const weeks = plan.weeks.map((week, index) => {
    const now = week.days.map((day) => days.find(({ before }) => before === day)?.after ?? day)
    const isChanged = now.some((day, at) => day !== week.days[at])
    return isChanged ? recalculatedWeek({ ...week, days: now }, first.weeks[index]!, saved) : week
  })
  saved.plan = { ...plan, weeks, adjustments: [...plan.adjustments, adjustment] }
  return true
}
