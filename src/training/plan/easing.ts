import { computed } from 'vue'
import { adaptivePlanApi, planKeys } from '@/lib/api/generated-plans'
import { useRead } from '@/lib/requests/read'

/** What the coach would change in the days to come; until the runner says yes the plan stands. */
export function useSuggestedEasing() {
  const {
    data: state,
    isLoading,
    isFetched,
  } = useRead(planKeys.adaptive, adaptivePlanApi.current, {
    mayBeNone: true,
  })
  /** Worked out; the runner decides. */
  const pending = computed(() => {
    const change = state.value?.pending
    return change?.status === 'PENDING' && change.days?.length ? change : null
  })
  return {
    isLoading,
    hasFailed: computed(() => isFetched.value && state.value === undefined),
    pending,
    trigger: computed(() => state.value?.trigger ?? null),
    /** What would change, by day */
    days: computed(() => new Map((pending.value?.days ?? []).map((day) => [day.date.slice(0, 10), day]))),
  }
}
