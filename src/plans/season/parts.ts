import { daysBetween, type DateKey } from '@/lib/time'
import type { OwnedWeek } from '@/training/plan/versions'
import { classifyPlanWeekPhase, planDayKey, type PlanPhase } from '@/training/plan/weeks'

/** A season on its way to the race: a block for each phase, as wide as its weeks. */

export interface SeasonPart {
  phase: PlanPhase
  weeks: number
  /** How much of it lies behind the runner, 0 to 1 */
  done: number
  isNow: boolean
}

export function seasonParts(
  weeks: readonly OwnedWeek[],
  raceDate: string | null | undefined,
  today: DateKey,
): SeasonPart[] {
  const runs: { phase: PlanPhase; first: DateKey; last: DateKey; weeks: number }[] = []
  for (const week of weeks) {
    const phase = classifyPlanWeekPhase(week, raceDate)
    const [first = '', last = ''] = [week.days[0], week.days.at(-1)].map((day) => day && planDayKey(day))
    const run = runs.at(-1)
    if (run?.phase === phase) Object.assign(run, { last, weeks: run.weeks + 1 })
    else runs.push({ phase, first, last, weeks: 1 })
  }
  return runs.map(({ phase, first, last, weeks: length }) => {
    const share = daysBetween(first, today) / (daysBetween(first, last) + 1)
    return {
      phase,
      weeks: length,
      done: Math.min(1, Math.max(0, share || 0)),
      isNow: first <= today && today <= last,
    }
  })
}
