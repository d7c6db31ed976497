/*
 * Groups the waiting proposals by date and lays each group, turned into sessions, over the day
 * that `writtenDay` gives for that date. The resulting map is cached until something it reads
 * changes. `dayAt` looks there first and falls back to `writtenDay` for dates without a proposal.
 */
import { computed, type Ref } from 'vue'
import type { PlanProposal } from '@/lib/api/generated-plans'
import type { DateKey } from '@/lib/time'
import { proposalDay } from '@/training/plan/proposals'
import { useProposals } from '@/training/plan/useProposals'
import { dialogSubject } from '@/records/actions/dialog-subject'
import { withProposals, type CalendarDay } from '@/training/days/day-book'
import { proposedSession } from '@/training/days/sessions'
import { useEasing } from './useEasing'

/** What the coach has laid on the calendar's days, for the runner to decide */
export function useCoachDesk(today: Ref<DateKey>, writtenDay: (date: DateKey) => CalendarDay) {
  const waiting = useProposals('calendar')
  const daysWithProposals = computed(() => {
    const days = new Map<DateKey, PlanProposal[]>()
    for (const proposal of waiting.proposals.value) {
      const date = proposalDay(proposal)
      // Proposals for one date keep the order in which they arrive, and no date gets an empty
      // list.
      days.set(date, [...(days.get(date) ?? []), proposal])
    }
    return new Map(
      Array.from(days, ([date, proposals]) => {
        const sessions = proposals.map((proposal) => proposedSession(proposal, today.value))
        return [date, withProposals(writtenDay(date), sessions)] as const
      }),
    )
  })
  return {
    waiting,
    easing: useEasing(),
    // Until the map is rebuilt, a date with proposals gives the same object on each call.
    dayAt: (date: DateKey): CalendarDay => daysWithProposals.value.get(date) ?? writtenDay(date),
    openedProposal: dialogSubject<PlanProposal>(),
    /** The day of the change that was pressed */
    openedChange: dialogSubject<DateKey>(),
  }
}
