import { defineStore } from 'pinia'
import { computed, ref, toValue, type MaybeRefOrGetter } from 'vue'
import { isWholeNumber } from '@/lib/checks'
import { RefusedError, unwrapEnvelope } from '@/lib/requests/envelope'
import { aiPlanApi, planKeys, planSkeletonApi, type PlanVersion } from '@/lib/api/generated-plans'
import { parsePlanSkeleton, type PlanSkeleton } from '@/lib/api/plan-skeleton'
import { invalidate, readOnce, useRead } from '@/lib/requests/read'
import { onAccountChange } from '@/lib/session'
import { pickDefaultPlanVersion } from './goals'

/** The runner's plans, and the one of them that is on show wherever plans are. */

interface ReadPlan {
  skeleton: PlanSkeleton
  /** The runner has said what it is worth. */
  isRated: boolean
}

export async function loadPlan(planId: number) {
  const { data } = unwrapEnvelope(await aiPlanApi.getGeneratedPlan(planId))
  const skeleton = parsePlanSkeleton(data?.planResultJson)
  if (!skeleton) throw new RefusedError('')
  return { code: 200, data: { skeleton, isRated: data?.satisfactionSubmitted === true } satisfies ReadPlan }
}

const useChoice = defineStore('shown-plan', () => {
  /** Null leaves it to the list. */
  const chosenId = ref<number | null>(null)
  /** The last one asked for, which may still be on its way */
  const wantedId = ref<number | null>(null)
  onAccountChange(() => {
    chosenId.value = null
    wantedId.value = null
  })
  return { chosenId, wantedId }
})

/**
 * Puts a plan on show once it is here; until then, and when it can't be read, the one before stays. Whoever made a new
 * one calls it too.
 */
export async function showPlan(planId: number) {
  const choice = useChoice()
  choice.wantedId = planId
  await readOnce(planKeys.plan(planId), () => loadPlan(planId))
  if (choice.wantedId !== planId) return
  choice.chosenId = planId
  void invalidate(...planKeys.versions)
}

/** The next best one takes the place of a plan that is no more. */
export function showDefaultPlan() {
  const choice = useChoice()
  choice.chosenId = null
  choice.wantedId = null
}

/** One that came without its number can't be asked for, and stands in nobody's way. */
const canBeShown = ({ id }: PlanVersion) => isWholeNumber(id)

export function usePlans() {
  const choice = useChoice()
  const list = useRead(planKeys.versions, () => planSkeletonApi.listVersions())
  const versions = computed(() => list.data.value?.filter(canBeShown))

  const shownId = computed(() => {
    const { chosenId } = choice
    // A new one isn't in the list yet.
    const isThere = list.isFetching.value || versions.value?.some(({ id }) => id === chosenId)
    if (chosenId !== null && isThere) return chosenId
    return pickDefaultPlanVersion(versions.value ?? [])
  })
  const read = useRead(
    () => planKeys.plan(shownId.value),
    () => loadPlan(shownId.value!),
    { when: () => shownId.value !== null },
  )
  return {
    /** The newest first; undefined until they are here */
    versions,
    shownId,
    plan: computed(() => read.data.value?.skeleton),
    isRated: computed(() => read.data.value?.isRated ?? false),
    error: computed(() => list.error.value ?? read.error.value),
    retry: () => Promise.all([list, read].filter(({ error }) => error.value).map(({ refetch }) => refetch())),
    showPlan,
  }
}

/** The plan that everything else counts with, whichever is on show. Undefined until it is here; null without one. */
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
