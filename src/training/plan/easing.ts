import { computed, type MaybeRefOrGetter } from 'vue'
import { adaptivePlanApi, planKeys, type AdaptiveSignal } from '@/lib/api/generated-plans'
import { useRead } from '@/lib/requests/read'
import type { AllowedTraining } from '../body/injury'

/** The coach rules out some of today's training, because of what the runner told him. */
export interface Prohibition {
  allowed: AllowedTraining
  /** 你说过不舒服，教练说先不跑 */
  reason: string
}

const prohibitionOf = ({ code, allowed, title, detail }: AdaptiveSignal): Prohibition | [] =>
  code === 'FORBIDDEN'
    ? { allowed: allowed ?? 'nothing', reason: [detail, title].filter(Boolean).join('，') }
    : []

/** Easier days that the coach suggests. Until the runner accepts them, the plan stays as it is. */
export function useSuggestedEasing(when?: MaybeRefOrGetter<boolean>) {
  const {
    data: state,
    isLoading,
    isFetched,
    refetch,
  } = useRead(planKeys.adaptive, adaptivePlanApi.current, {
    mayBeNone: true,
    when,
  })
  /** The suggestion, while it waits for the runner's answer */
  const pending = computed(() => {
    const change = state.value?.pending
    return change?.status === 'PENDING' && change.days?.length ? change : null
  })
  const trigger = computed(() => state.value?.trigger ?? null)
  return {
    isLoading,
    refetch,
    hasFailed: computed(() => isFetched.value && state.value === undefined),
    pending,
    trigger,
    /** Null if the coach rules out nothing; `useTrainingAllowance` also knows about injuries */
    prohibition: computed(() => (trigger.value?.signals ?? []).flatMap(prohibitionOf)[0] ?? null),
    /** What would change, by day */
    days: computed(() => new Map((pending.value?.days ?? []).map((day) => [day.date.slice(0, 10), day]))),
  }
}
