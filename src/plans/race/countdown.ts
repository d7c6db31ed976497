import type { PlanWeek } from '@/lib/api/plan-skeleton'
import type { DateKey } from '@/lib/time'
import {
  classifyPlanWeekPhase,
  PLAN_PHASE_COLOR_VARS,
  planDayKey,
  planPhaseLabel,
  type PlanPhase,
} from '../weeks'

/** The weeks to a race, one after the other */
export interface CountdownWeek {
  week: number
  first: DateKey
  phase: PlanPhase
  color: string
  state: 'done' | 'now' | 'later'
  isRace: boolean
}

function stateOf(first: DateKey, last: DateKey, today: DateKey): CountdownWeek['state'] {
  if (!first || today < first) return 'later'
  return last < today ? 'done' : 'now'
}

export const countdownWeeks = (
  weeks: readonly PlanWeek[],
  raceDate: DateKey,
  today: DateKey,
): CountdownWeek[] =>
  weeks.map((week) => {
    const dates = week.days.map(planDayKey)
    const [first = '', last = ''] = [dates[0], dates.at(-1)]
    const phase = classifyPlanWeekPhase(week, raceDate)
    return {
      week: week.week,
      first,
      phase,
      color: `var(${PLAN_PHASE_COLOR_VARS[phase]})`,
      state: stateOf(first, last, today),
      isRace: dates.includes(raceDate),
    }
  })

/** Weeks in a row that belong to one phase */
export function phaseStretches(weeks: readonly CountdownWeek[]) {
  const stretches: { label: string; color: string; length: number }[] = []
  for (const { phase, color } of weeks) {
    const label = planPhaseLabel(phase)
    const before = stretches.at(-1)
    if (before?.label === label) before.length += 1
    else stretches.push({ label, color, length: 1 })
  }
  return stretches
}
