import { computed } from 'vue'
import { mondayOf, shiftDateKey, WEEK_LENGTH } from '@/lib/time'
import { usePlanCalendar } from '@/training/plan/usePlanCalendar'
import { usePlans } from '@/training/plan/shown'
import { planDayKey } from '@/training/plan/weeks'
import { aiStrengthSessions, matchStrengthPlans } from '@/training/strength/ai-sessions'
import { WEEKS_AHEAD, type StrengthDays } from '../useStrengthDays'

/** The strength sessions of the coach's plan: those in the calendar, and those that aren't there yet */
export function useCoachStrengthSessions({ today, plans, reading }: StrengthDays) {
  const { plan, shownId, versions } = usePlans()
  const isApplied = computed(() => versions.value?.find(({ id }) => id === shownId.value)?.applied === true)
  const calendar = usePlanCalendar(
    () => shownId.value,
    () => (plan.value?.weeks ?? []).flatMap(({ days }) => days.map(planDayKey)),
    () => versions.value ?? [],
  )
  const match = computed(() => matchStrengthPlans(aiStrengthSessions(plan.value), plans.value))
  return {
    /** Those in the calendar, by the id of the session there */
    matched: computed(() => match.value.matchedByPlanId),
    /** Those that aren't in the calendar yet, from this week to the last one that is loaded */
    open: computed(() => {
      const monday = mondayOf(today.value)
      const end = shiftDateKey(monday, (WEEKS_AHEAD + 1) * WEEK_LENGTH)
      if (!reading.training.value) return []
      return match.value.unappliedAiSessions.filter(({ date }) => date >= monday && date < end)
    }),
    planId: shownId,
    isApplied,
    calendar,
  }
}

export type CoachStrengthSessions = ReturnType<typeof useCoachStrengthSessions>
