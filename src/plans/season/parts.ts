/*
 * Joins neighbouring weeks of the same phase into spans, then measures each span against today.
 * The weeks must come in date order, because a span keeps its first day and only its last day
 * moves on.
 */
import { daysBetween, type DateKey } from '@/lib/time'
import type { VersionedWeek } from '@/training/plan/versions'
import { classifyPlanWeekPhase, planDayKey, type PlanPhase } from '@/training/plan/weeks'

/** The phases of a plan, and how much of each is over */

export interface SeasonPart {
  phase: PlanPhase
  weeks: number
  /** Which share of it is over, 0 to 1 */
  done: number
  isNow: boolean
}

export function seasonParts(
  weeks: readonly VersionedWeek[],
  raceDate: string | null | undefined,
  today: DateKey,
): SeasonPart[] {
  const spans: { phase: PlanPhase; first: DateKey; last: DateKey; weeks: number }[] = []
  for (const week of weeks) {
    const phase = classifyPlanWeekPhase(week, raceDate)
    const [first = '', last = ''] = [week.days[0], week.days.at(-1)].map((day) => day && planDayKey(day))
    const span = spans.at(-1)
    if (span?.phase === phase) Object.assign(span, { last, weeks: span.weeks + 1 })
    else spans.push({ phase, first, last, weeks: 1 })
  }
  return spans.map(({ phase, first, last, weeks: length }) => {
    // Both end days count, but today isn't over yet: on the Wednesday of a Monday-to-Sunday span
    // the share is 2/7. NaN becomes 0 below.
    const share = daysBetween(first, today) / (daysBetween(first, last) + 1)
    return {
      phase,
      weeks: length,
      done: Math.min(1, Math.max(0, share || 0)),
      isNow: first <= today && today <= last,
    }
  })
}
