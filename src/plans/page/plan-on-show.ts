import { computed } from 'vue'
import { planKeys, type PlanVersion } from '@/lib/api/generated-plans'
import type { PlanSkeleton } from '@/lib/api/plan-skeleton'
import { useReads } from '@/lib/requests/read'
import type { DateKey } from '@/lib/time'
import { loadPlan, usePlans } from '@/training/plan/shown'
import { arcWeeksOf, blocksOf, isVersionOver, joinBlocks, type VersionedWeek } from '@/training/plan/versions'
import {
  classifyPlanWeekPhase,
  planDayKey,
  planPhaseLabel,
  weekAt,
  weekNumberAt,
} from '@/training/plan/weeks'

/** The plan on the page: one of its blocks, and the weeks of all blocks */
export interface PlanOnShow {
  id: number
  /** Null while the list of plans doesn't have it */
  version: PlanVersion | null
  /** Of the shown block: race, paces, notes, changes */
  skeleton: PlanSkeleton
  /** Of all blocks that are loaded, in order */
  weeks: readonly VersionedWeek[]
  /** Length of the whole plan, including weeks that aren't drafted yet */
  weekCount: number
  isRated: boolean
}

/**
 * The number of the week that contains the day, drafted or not. Before the plan it is the first week, after it null.
 */
export function weekNumberOf({ weeks, weekCount }: PlanOnShow, date: DateKey): number | null {
  const first = weeks[0]
  return first && planDayKey(first.days[0]!) > date ? first.week : weekNumberAt(weeks, date, weekCount)
}

/** All drafted weeks are over, but the plan goes on: its next weeks have to be drafted. */
export const needsNextBlock = (plan: PlanOnShow, date: DateKey): boolean =>
  (weekNumberOf(plan, date) ?? 0) > (plan.weeks.at(-1)?.week ?? Infinity)

/** The phase, if it is known, and the week of a day: 累积 W6/18, W13/18 */
export function phaseLine(plan: PlanOnShow, date: DateKey): string {
  const week = weekAt(plan.weeks, date)
  if (!week) return ''
  const phase = needsNextBlock(plan, date)
    ? ''
    : planPhaseLabel(classifyPlanWeekPhase(week, plan.skeleton.raceDate))
  return `${phase} W${weekNumberOf(plan, date) ?? week.week}/${plan.weekCount}`.trim()
}

/** The race is over or, without a race, the last week of the whole plan. The runner needs a new plan now. */
export const hasEnded = ({ version, skeleton, weeks, weekCount }: PlanOnShow, today: DateKey): boolean =>
  version !== null &&
  isVersionOver(version, today) &&
  (Boolean(skeleton.raceDate) || weeks.at(-1)?.week === weekCount)

export function usePlanOnShow() {
  const plans = usePlans()
  const { versions, shownId, plan, isRated } = plans

  const version = computed(() => versions.value?.find(({ id }) => id === shownId.value) ?? null)
  const blocks = computed(() => (version.value ? blocksOf(versions.value!, version.value) : []))
  const reads = useReads(() =>
    blocks.value.map(({ id }) => ({ key: planKeys.plan(id), load: () => loadPlan(id) })),
  )
  const weeks = computed<readonly VersionedWeek[]>(() => {
    const known = blocks.value.flatMap((block, index) => {
      const skeleton = block.id === shownId.value ? plan.value : reads.value[index]?.data?.skeleton
      return skeleton ? [{ version: block, weeks: skeleton.weeks }] : []
    })
    if (known.length) return joinBlocks(known)
    return (plan.value?.weeks ?? []).map((week) => ({ ...week, planId: shownId.value! }))
  })

  const weekCount = computed(() => {
    const all = version.value && arcWeeksOf(versions.value!, version.value)
    return Math.max(all ?? 0, weeks.value.at(-1)?.week ?? 0)
  })

  const shown = computed<PlanOnShow | null>(() =>
    plan.value && shownId.value !== null
      ? {
          id: shownId.value,
          version: version.value,
          skeleton: plan.value,
          weeks: weeks.value,
          weekCount: weekCount.value,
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
