import { computed } from 'vue'
import { adaptivePlanApi, planKeys } from '@/lib/api/generated-plans'
import { useRead } from '@/lib/requests/read'

/** Easier days that the coach suggests. Until the runner accepts them, the plan stays as it is. */
export function useSuggestedEasing() {
  const {
    data: state,
    isLoading,
    isFetched,
  } = useRead(planKeys.adaptive, adaptivePlanApi.current, {
    mayBeNone: true,
  })
  /** The suggestion, while it waits for the runner's answer */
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
