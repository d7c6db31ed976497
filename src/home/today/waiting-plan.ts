import { computed, type MaybeRefOrGetter } from 'vue'
import { useToday } from '@/lib/account/clock'
import { planKeys, planSkeletonApi, type PlanProposal, type PlanVersion } from '@/lib/api/generated-plans'
import { openView } from '@/lib/navigation'
import { useRead } from '@/lib/requests/read'
import { daysBetween, shiftDateKey, WEEK_LENGTH, type DateKey } from '@/lib/time'
import { planEndDateKey } from '@/training/plan/goals'
import { loadProposals, proposalDay } from '@/training/plan/proposals'
import { arcWeeksOf } from '@/training/plan/versions'

/** The plan is in the calendar, and its weeks, drafted or not, last at least until today. */
const goesOn = (versions: readonly PlanVersion[], today: DateKey) => (version: PlanVersion) => {
  const start = version.startDate?.slice(0, 10)
  const weeks = arcWeeksOf(versions, version)
  if (!version.applied || !start || !weeks) return false
  const arcStart = shiftDateKey(start, WEEK_LENGTH * (1 - (version.firstWeekNumber ?? 1)))
  return planEndDateKey(arcStart, weeks) >= today
}

/** Offers to accept the proposed days from today on; null without any */
export function proposedDaysCard(proposals: readonly PlanProposal[] | undefined, today: DateKey) {
  const days = [...new Set(proposals?.map(proposalDay).filter((day) => day >= today))].sort()
  const [day] = days
  if (!day) return null
  return {
    title: `${days.length} 天待确认`,
    line: '确认后排入日历',
    action: '去日历确认',
    open: () => openView('training', { focus: 'calendar', day }),
  }
}

/**
 * A plan that waits for the runner: to accept its proposed days, or to have its next weeks drafted. Only meant for
 * weeks in which nothing is planned.
 */
export function useWaitingPlan(when: MaybeRefOrGetter<boolean> = true) {
  const today = useToday()
  const { data: proposals, error } = useRead(planKeys.proposals, loadProposals, { when })
  const list = useRead(planKeys.versions, () => planSkeletonApi.listVersions(), { when })
  const { data: versions } = list
  const isKnown = computed(() =>
    Boolean((proposals.value ?? error.value) && (versions.value ?? list.error.value)),
  )
  const plan = computed(() => {
    const days = proposedDaysCard(proposals.value, today.value)
    if (days) return days
    const begun = versions.value?.find(goesOn(versions.value, today.value))
    if (!begun) return null
    const race = begun.raceDate?.slice(0, 10)
    const left = race ? daysBetween(today.value, race) : 0
    return {
      title: '课表还没排到本周',
      line: left > 0 ? `离${begun.raceProject?.trim() || '比赛'}还有 ${left} 天，接着往下排` : '接着往下排',
      action: '去看课表',
      open: () => openView('training', { focus: 'plan' }),
    }
  })
  return { plan, isKnown }
}
