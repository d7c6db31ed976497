import { computed } from 'vue'
import { planKeys, type PlanVersion } from '@/lib/api/generated-plans'
import type { PlanSkeleton } from '@/lib/api/plan-skeleton'
import { useReads } from '@/lib/api/read'
import { loadPlan, usePlans } from '../shown'
import { arcWeeksOf, blocksOf, joinBlocks, type OwnedWeek } from '../versions'

/** The plan as every section of its page gets it. */
export interface PlanOnShow {
  id: number
  /** Null while the list doesn't know of it yet */
  version: PlanVersion | null
  /** Of the shown block: race, paces, notes, changes */
  skeleton: PlanSkeleton
  /** Of all blocks, in a row */
  weeks: readonly OwnedWeek[]
  /** Of the long plan: nobody has drafted them yet. */
  openWeeks: number
  isRated: boolean
}

export function usePlanOnShow() {
  const plans = usePlans()
  const { versions, shownId, plan, isRated } = plans

  const version = computed(() => versions.value?.find(({ id }) => id === shownId.value) ?? null)
  const blocks = computed(() => (version.value ? blocksOf(versions.value!, version.value) : []))
  const reads = useReads(() =>
    blocks.value.map(({ id }) => ({ key: planKeys.plan(id), load: () => loadPlan(id) })),
  )
  const weeks = computed<readonly OwnedWeek[]>(() => {
    const known = blocks.value.flatMap((block, place) => {
      const skeleton = block.id === shownId.value ? plan.value : reads.value[place]?.data?.skeleton
      return skeleton ? [{ version: block, weeks: skeleton.weeks }] : []
    })
    if (known.length) return joinBlocks(known)
    return (plan.value?.weeks ?? []).map((week) => ({ ...week, planId: shownId.value! }))
  })

  const openWeeks = computed(() => {
    const all = version.value && arcWeeksOf(versions.value!, version.value)
    return Math.max(0, (all ?? 0) - (weeks.value.at(-1)?.week ?? 0))
  })

  const shown = computed<PlanOnShow | null>(() =>
    plan.value && shownId.value !== null
      ? {
          id: shownId.value,
          version: version.value,
          skeleton: plan.value,
          weeks: weeks.value,
          openWeeks: openWeeks.value,
          isRated: isRated.value || version.value?.satisfactionSubmitted === true,
        }
      : null,
  )
  return {
    ...plans,
    shown,
    error: computed(() => plans.error.value ?? reads.value.find(({ error }) => error)?.error ?? null),
    retry() {
      void plans.retry()
      for (const { error, refetch } of reads.value) if (error) void refetch()
    },
  }
}
