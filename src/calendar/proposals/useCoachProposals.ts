import { computed, type Ref } from 'vue'
import type { PlanProposal } from '@/lib/api/generated-plans'
import type { DateKey } from '@/lib/time'
import { proposalDay } from '@/training/plan/proposals'
import { useProposals } from '@/training/plan/useProposals'
import { dialogSubject } from '@/records/actions/dialog-subject'
import { easedDay } from '@/training/days/eased-day'
import type { CalendarDay } from '@/training/days/runner-calendar'
import type { PlannedSession } from '@/training/days/sessions'
import { useEasing } from './useEasing'

/** The coach's proposed sessions and suggested changes, for the runner to decide on */
export function useCoachProposals(
  today: Ref<DateKey>,
  adjustedDay: (date: DateKey, proposals?: readonly PlanProposal[]) => CalendarDay,
) {
  const waiting = useProposals('calendar')
  /** Today and the days with proposals, cached so that `dayAt` returns the same object each time */
  const otherDays = computed(() => {
    const days = new Map<DateKey, PlanProposal[]>([[today.value, []]])
    for (const proposal of waiting.proposals.value) {
      const date = proposalDay(proposal)
      days.set(date, [...(days.get(date) ?? []), proposal])
    }
    return new Map(Array.from(days, ([date, proposals]) => [date, adjustedDay(date, proposals)] as const))
  })
  const dayAt = (date: DateKey): CalendarDay => otherDays.value.get(date) ?? adjustedDay(date)
  const easing = useEasing()
  const easedDays = computed(
    () => new Map(Array.from(easing.days.value, ([date, preview]) => [date, easedDay(dayAt(date), preview)])),
  )
  return {
    waiting,
    easing,
    dayAt,
    /** The days that he would change, by date */
    easedDays,
    /** Whether he suggests something else instead of the session */
    isEased: ({ key, plan }: PlannedSession): boolean =>
      easedDays.value.get(plan.date)?.changed.some((session) => session.key === key) ?? false,
    openedProposal: dialogSubject<PlanProposal>(),
    /** The day that `EasingSheet` marks in the list of suggested changes; `reason` if there are none yet */
    openedChange: dialogSubject<DateKey>(),
  }
}
