import { computed } from 'vue'
import { useToday } from '@/lib/account/clock'
import type { TrainSet } from '@/lib/api/records'
import { runnerId } from '@/lib/session'
import { useTeam } from '../useTeam'
import { inOrder, seenThrough, weekPlan, type WeekPlan } from './week-plans'

export interface Lens {
  userIds: ReadonlySet<number>
  isOwn: boolean
}

/** Sessions of the team as its week shows them, in their order; without a lens with everybody. Undefined until all is here. */
export function useWeekPlans(
  sessions: () => readonly TrainSet[] | undefined,
  lens: () => Lens | null = () => null,
) {
  const { leads, members } = useTeam()
  const today = useToday()

  function planOf(whole: TrainSet): WeekPlan | [] {
    const plan = seenThrough(whole, lens()?.userIds ?? null, runnerId.value, today.value)
    if (!plan) return []
    const shown = weekPlan(plan, members.value!, today.value, runnerId.value, whole)
    // Who leads the team looks after a session all the same.
    const isOthers = leads.value && !lens()?.isOwn
    return isOthers ? { ...shown, entry: { ...shown.entry, declined: false } } : shown
  }
  return computed(() => {
    const plans = members.value && sessions()?.flatMap(planOf)
    return plans && inOrder(plans)
  })
}
