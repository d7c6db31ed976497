import { type TrainSet, type TrainSetDetails } from '@/lib/api/records'
import { trimmedText } from '@/lib/checks'
import { mondayOf, monthDayLabel, shiftDateKey, WEEK_LENGTH, type DateKey } from '@/lib/time'
import { planGoalLabel } from '@/training/plan/goals'
import { weekNumberBeyond } from '@/training/plan/weeks'

/** 第 3 周 / 共 12 周 · 基础期 · 城市马拉松 11月8日; empty if the session belongs to no plan */
export function planWeekLabel(details: TrainSetDetails | null | undefined): string {
  const { planWeek: week, planTotalWeeks: total } = details ?? {}
  const ofAll = total && week && total >= week ? ` / 共 ${total} 周` : ''
  const phase = trimmedText(details?.planPhase)
  const race = trimmedText(details?.planRace)
  const [raceDate] = /^\d{4}-\d\d-\d\d/.exec(trimmedText(details?.planRaceDate)) ?? []
  const goal = race ? [race, raceDate && monthDayLabel(raceDate)] : [planGoalLabel(details?.planGoal)]
  return [
    week && week > 0 ? `第 ${week} 周${ofAll}` : '',
    // Only the name of the phase: 基础期 of 基础期：打有氧底子
    /^(.[^：:]*)[：:]/.exec(phase)?.[1]?.trim() ?? phase,
    goal.filter(Boolean).join(' '),
  ]
    .filter(Boolean)
    .join(' · ')
}

/**
 * The label of a week that has no sessions of a plan, because it isn't drafted yet or was emptied. It is calculated from
 * the plan's last session before that week.
 */
export function undraftedWeekLabel(plans: readonly TrainSet[], monday: DateKey): string {
  const [last] = plans
    .filter(({ date, details }) => date < monday && details?.planWeek)
    .sort((one, other) => other.date.localeCompare(one.date))
  if (!last) return ''
  const { planWeek, planTotalWeeks } = last.details!
  const sunday = shiftDateKey(mondayOf(last.date.slice(0, 10)), WEEK_LENGTH - 1)
  const week = weekNumberBeyond(planWeek!, sunday, monday, planTotalWeeks ?? 0)
  const goesOn = plans.some(({ date, details }) => date > monday && details?.planWeek)
  return week ? planWeekLabel({ ...last.details, planWeek: week, planPhase: goesOn ? '' : '还没排课' }) : ''
}
