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
 * Stands for the sessions of a plan in the week of `monday`. Some may have been moved there, so most of them decide.
 * Weeks are compared by their labels, because two plans can have the same `planWeek`.
 */
function typicalSession(plans: readonly TrainSet[], monday: DateKey): TrainSet | undefined {
  const sunday = shiftDateKey(monday, WEEK_LENGTH - 1)
  const own = plans.filter(
    ({ date, details }) => date >= monday && date.slice(0, 10) <= sunday && planWeekLabel(details),
  )
  const countLike = ({ details }: TrainSet) =>
    own.filter((one) => planWeekLabel(one.details) === planWeekLabel(details)).length
  return own.sort((one, other) => countLike(other) - countLike(one))[0]
}

/**
 * The label of a week that has no sessions of a plan, because it isn't drafted yet or was emptied. It is calculated from
 * the plan's last week before it.
 */
function undraftedWeekLabel(plans: readonly TrainSet[], monday: DateKey): string {
  const earlier = plans.filter(({ date, details }) => date < monday && details?.planWeek)
  if (!earlier.length) return ''
  const lastMonday = mondayOf(
    earlier
      .map(({ date }) => date.slice(0, 10))
      .sort()
      .at(-1)!,
  )
  const details = typicalSession(earlier, lastMonday)!.details!
  const sunday = shiftDateKey(lastMonday, WEEK_LENGTH - 1)
  const week = weekNumberBeyond(details.planWeek!, sunday, monday, details.planTotalWeeks ?? 0)
  const goesOn = plans.some((plan) => plan.date > monday && plan.details?.planWeek)
  return week ? planWeekLabel({ ...details, planWeek: week, planPhase: goesOn ? '' : '还没排课' }) : ''
}

/** `plans` are the sessions of this week and those around it. A week with only a moved session counts as undrafted. */
export function weekLabelAt(plans: readonly TrainSet[], monday: DateKey): string {
  const labelIn = (week: DateKey) => planWeekLabel(typicalSession(plans, week)?.details)
  const label = labelIn(monday)
  const isOwn = label !== '' && label !== labelIn(shiftDateKey(monday, -WEEK_LENGTH))
  return (isOwn ? '' : undraftedWeekLabel(plans, monday)) || label
}
