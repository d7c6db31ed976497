/*
 * Combines the plan, the runner's profile and the current day into a race aim that is recomputed
 * when one of them changes.
 */
import { computed } from 'vue'
import { useToday } from '@/lib/account/clock'
import type { PlanSkeleton } from '@/lib/api/plan-skeleton'
import { athleteProfileApi, profileKey } from '@/lib/api/profile'
import { useRead } from '@/lib/requests/read'
import { raceAim } from './race-aim'

export function useRaceAim(plan: () => PlanSkeleton) {
  const today = useToday()
  const { data: profile } = useRead(profileKey, athleteProfileApi.getCurrentProfile, {
    mayBeNone: true,
    // The profile matters only for a plan with a race date. As `plan` is a getter, the condition
    // is checked against the current plan.
    when: () => Boolean(plan().raceDate),
  })
  return computed(() => raceAim(plan(), profile.value, today.value))
}
