import { computed } from 'vue'
import { planKeys, type PlanVersion } from '@/lib/api/generated-plans'
import type { PlanSkeleton } from '@/lib/api/plan-skeleton'
import { useReads } from '@/lib/requests/read'
import type { DateKey } from '@/lib/time'
import { loadPlan, usePlans } from '@/training/plan/shown'
import { arcWeeksOf, blocksOf, isOver, joinBlocks, type OwnedWeek } from '@/training/plan/versions'
import {
  classifyPlanWeekPhase,
  planDayKey,
  planPhaseLabel,
  weekAt,
  weekNumberAt,
} from '@/training/plan/weeks'

/** The plan as every section of its page gets it. */
export interface PlanOnShow {
  id: number
  /** Null while the list doesn't know of it yet */
  version: PlanVersion | null
  /** Of the shown block: race, paces, notes, changes */
  skeleton: PlanSkeleton
  /** Of all blocks, in a row */
  weeks: readonly OwnedWeek[]
  /** How long all of it is, the weeks that nobody has drafted yet among them */
  weekCount: number
  isRated: boolean
}

/** Which of all its weeks the day belongs to, drafted or not; before the first that one, null once all are over */
export function weekNumberOf({ weeks, weekCount }: PlanOnShow, date: DateKey): number | null {
  const first = weeks[0]
  return first && planDayKey(first.days[0]!) > date ? first.week : weekNumberAt(weeks, date, weekCount)
}

/** The drafted weeks are behind, and others are still to come: it waits to be continued. */
export const isWaiting = (plan: PlanOnShow, date: DateKey): boolean =>
  (weekNumberOf(plan, date) ?? 0) > (plan.weeks.at(-1)?.week ?? Infinity)

/** Where in the plan a day lies: 累积 W6/18; of a week that nobody has drafted, W13/18 */
export function phaseLine(plan: PlanOnShow, date: DateKey): string {
  const week = weekAt(plan.weeks, date)
  if (!week) return ''
  const phase = isWaiting(plan, date)
    ? ''
    : planPhaseLabel(classifyPlanWeekPhase(week, plan.skeleton.raceDate))
  return `${phase} W${weekNumberOf(plan, date) ?? week.week}/${plan.weekCount}`.trim()
}

/** Its race was run, or the last of all its weeks: what comes next is another plan. */
export const hasEnded = ({ version, skeleton, weeks, weekCount }: PlanOnShow, today: DateKey): boolean =>
  version !== null &&
  isOver(version, today) &&
  (Boolean(skeleton.raceDate) || weeks.at(-1)?.week === weekCount)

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
