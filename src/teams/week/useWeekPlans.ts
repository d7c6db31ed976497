import { computed, ref, watch } from 'vue'
import { useToday } from '@/lib/account/clock'
import type { TrainSet } from '@/lib/api/records'
import { invalidate } from '@/lib/requests/read'
import { runnerId } from '@/lib/session'
import { membersKey } from '@/training/teams/own-teams'
import { comingTo } from '@/training/teams/who-comes'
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
  const { teamId, leads, members } = useTeam()
  const today = useToday()

  function planOf(whole: TrainSet): WeekPlan | [] {
    const plan = seenThrough(whole, lens()?.userIds ?? null, runnerId.value, today.value)
    if (!plan) return []
    const shown = weekPlan(plan, members.value!, today.value, runnerId.value, whole)
    // Who leads the team looks after a session all the same.
    const isOthers = leads.value && !lens()?.isOwn
    return isOthers ? { ...shown, entry: { ...shown.entry, declined: false } } : shown
  }

  /** Who has only just joined comes along with his name, not before it. */
  const newcomers = computed(() => {
    const known = new Set(members.value?.map(({ userId }) => userId))
    return known.size ? sessions()?.flatMap((plan) => comingTo(plan, []).filter((id) => !known.has(id))) : []
  })
  const isAskingNames = ref(false)
  watch(
    () => newcomers.value?.join(),
    async (someone) => {
      if (!someone) return
      isAskingNames.value = true
      await invalidate(...membersKey(teamId.value))
      isAskingNames.value = false
    },
    { immediate: true },
  )
  return computed<WeekPlan[] | undefined>((before) => {
    if (before && isAskingNames.value) return before
    const plans = members.value && sessions()?.flatMap(planOf)
    return plans && inOrder(plans)
  })
}
