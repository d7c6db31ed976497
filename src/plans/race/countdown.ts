/*
 * Lays out the weeks of a plan for a countdown to its race. `countdownWeeks` describes the drafted
 * weeks from their days and fills up to `weekCount` with placeholders; `phaseStretches` condenses
 * such a list into runs of one phase.
 */
import type { DateKey } from '@/lib/time'
import type { PlanOnShow } from '../page/plan-on-show'
import {
  classifyPlanWeekPhase,
  PLAN_PHASE_COLOR_VARS,
  planDayKey,
  planPhaseLabel,
} from '@/training/plan/weeks'

/** One of the weeks until a race */
export interface CountdownWeek {
  week: number
  /** Its first day; empty if the week isn't drafted yet */
  first: DateKey
  /** 累积 */
  phase: string
  color: string
  state: 'done' | 'now' | 'later'
  isRace: boolean
}

/**
 * Both ends belong to the week: with days from 2027-03-15 to 2027-03-21 it is 'now' on either date
 * and 'done' from the 22nd.
 */
function stateOf(first: DateKey, last: DateKey, today: DateKey): CountdownWeek['state'] {
  if (!first || today < first) return 'later'
  return last < today ? 'done' : 'now'
}

const UNDRAFTED = { first: '', phase: '待生成', color: 'var(--input)', state: 'later' } as const

export function countdownWeeks(
  { weeks, weekCount }: Pick<PlanOnShow, 'weeks' | 'weekCount'>,
  raceDate: DateKey,
  today: DateKey,
): CountdownWeek[] {
  const drafted = weeks.map((week): CountdownWeek => {
    const dates = week.days.map(planDayKey)
    // Takes the outer entries without sorting, so the days must be in date order.
    const [first = '', last = ''] = [dates[0], dates.at(-1)]
    const phase = classifyPlanWeekPhase(week, raceDate)
    return {
      week: week.week,
      first,
      phase: planPhaseLabel(phase),
      color: `var(${PLAN_PHASE_COLOR_VARS[phase]})`,
      state: stateOf(first, last, today),
      isRace: dates.includes(raceDate),
    }
  })
  // If no drafted week contains the race day, the plan's last week is marked instead.
  const isRaceAhead = !drafted.some(({ isRace }) => isRace)
  const next = (weeks.at(-1)?.week ?? 0) + 1
  // With 4 weeks drafted out of 12, `next` is 5 and the length 8, for weeks 5 to 12. A negative
  // length gives an empty array.
  const undrafted = Array.from({ length: weekCount - next + 1 }, (_, index) => {
    const week = next + index
    return { ...UNDRAFTED, week, isRace: isRaceAhead && week === weekCount }
  })
  return [...drafted, ...undrafted]
}

/** Joins successive weeks of the same phase. */
export function phaseStretches(weeks: readonly CountdownWeek[]) {
  const stretches: { phase: string; color: string; length: number }[] = []
  for (const { phase, color } of weeks) {
    const before = stretches.at(-1)
    // A phase that returns after another one starts a new stretch.
    if (before?.phase === phase) before.length += 1
    else stretches.push({ phase, color, length: 1 })
  }
  return stretches
}
