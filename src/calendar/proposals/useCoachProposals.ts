import { computed, type Ref } from 'vue'
import type { PlanProposal } from '@/lib/api/generated-plans'
import type { DateKey } from '@/lib/time'
import { proposalDay } from '@/training/plan/proposals'
import { useProposals } from '@/training/plan/useProposals'
import { dialogSubject } from '@/records/actions/dialog-subject'
import type { CalendarDay } from '@/training/days/runner-calendar'
import { useEasing } from './useEasing'

/** What the coach proposes or would change in the calendar, for the runner to decide */
export function useCoachProposals(
  today: Ref<DateKey>,
  adjustedDay: (date: DateKey, proposals?: readonly PlanProposal[]) => CalendarDay,
) {
  const waiting = useProposals('calendar')
  /** Today, and days with proposals. Each is worked out once, so that it stays the same object. */
  const otherDays = computed(() => {
    const days = new Map<DateKey, PlanProposal[]>([[today.value, []]])
    for (const proposal of waiting.proposals.value) {
      const date = proposalDay(proposal)
      days.set(date, [...(days.get(date) ?? []), proposal])
    }
    return new Map(Array.from(days, ([date, proposals]) => [date, adjustedDay(date, proposals)] as const))
  })
  return {
    waiting,
    easing: useEasing(),
    dayAt: (date: DateKey): CalendarDay => otherDays.value.get(date) ?? adjustedDay(date),
    openedProposal: dialogSubject<PlanProposal>(),
    /** The day whose suggested change is shown; `reason` if no change is suggested yet */
    openedChange: dialogSubject<DateKey>(),
  }
}
