import { computed, ref, toValue, type MaybeRefOrGetter } from 'vue'
import { isWholeNumber } from '@/lib/checks'
import { answerWith, dataOf, RefusedError } from '@/lib/requests/envelope'
import { aiPlanApi, planKeys, planSkeletonApi, type PlanVersion } from '@/lib/api/generated-plans'
import { parsePlanSkeleton, type PlanSkeleton } from '@/lib/api/plan-skeleton'
import { invalidate, readOnce, useRead } from '@/lib/requests/read'
import { onAccountChange } from '@/lib/session'
import { pickDefaultPlanVersion } from './goals'

/** The runner's plans, and which of them is shown */

interface ReadPlan {
  skeleton: PlanSkeleton
  /** The runner has rated the plan. */
  isRated: boolean
}

export async function loadPlan(planId: number) {
  const data = await dataOf(aiPlanApi.getGeneratedPlan(planId))
  const skeleton = parsePlanSkeleton(data?.planResultJson)
  if (!skeleton) throw new RefusedError('')
  return answerWith({ skeleton, isRated: data?.satisfactionSubmitted === true } satisfies ReadPlan)
}

/** Null for the default one */
const chosenId = ref<number | null>(null)
/** The last one requested, which may still be loading */
const wantedId = ref<number | null>(null)
onAccountChange(showDefaultPlan)

/**
 * Shows a plan once it is loaded; until then, and if it can't be read, the previous one stays. Also called with a newly
 * made plan.
 */
export async function showPlan(planId: number) {
  wantedId.value = planId
  await readOnce(planKeys.plan(planId), () => loadPlan(planId))
  if (wantedId.value !== planId) return
  chosenId.value = planId
  void invalidate(...planKeys.versions)
}

/** For a plan that was deleted: shows the default one instead. */
export function showDefaultPlan() {
  chosenId.value = null
  wantedId.value = null
}

/** Without an id a plan can't be read. It is left out, so that the others still work. */
const canBeShown = ({ id }: PlanVersion) => isWholeNumber(id)

export function usePlans() {
  const list = useRead(planKeys.versions, () => planSkeletonApi.listVersions())
  const versions = computed(() => list.data.value?.filter(canBeShown))

  const shownId = computed(() => {
    // While the list is being read, a newly made plan may still be missing from it.
    const isThere = list.isFetching.value || versions.value?.some(({ id }) => id === chosenId.value)
    if (chosenId.value !== null && isThere) return chosenId.value
    return pickDefaultPlanVersion(versions.value ?? [])
  })
  const read = useRead(
    () => planKeys.plan(shownId.value),
    () => loadPlan(shownId.value!),
    { when: () => shownId.value !== null },
  )
  return {
    /** The newest first; undefined until they are loaded */
    versions,
    shownId,
    plan: computed(() => read.data.value?.skeleton),
    isRated: computed(() => read.data.value?.isRated ?? false),
    error: computed(() => list.error.value ?? read.error.value),
    retry: () => Promise.all([list, read].filter(({ error }) => error.value).map(({ refetch }) => refetch())),
    showPlan,
  }
}

/** The newest plan, even if another one is shown. Undefined until it is loaded; null without one. */
export function useNewestPlan(when: MaybeRefOrGetter<boolean> = true) {
  const list = useRead(planKeys.versions, () => planSkeletonApi.listVersions(), { when })
  const newestId = computed(() => list.data.value?.find(canBeShown)?.id ?? null)
  const read = useRead(
    () => planKeys.plan(newestId.value),
    () => loadPlan(newestId.value!),
    { when: () => toValue(when) && newestId.value !== null },
  )
  return {
    newestPlan: computed(() => (list.data.value && !newestId.value ? null : read.data.value?.skeleton)),
    isError: computed(() => list.isError.value || read.isError.value),
  }
}
