import { computed } from 'vue'
import { useToday } from '@/lib/account/clock'
import { useUserStore } from '@/lib/account/user'
import type { PlanProposal } from '@/lib/api/generated-plans'
import type { ScheduleData } from '@/lib/api/records'
import { runnerId } from '@/lib/session'
import { mondayOf, toDateKey } from '@/lib/time'
import { proposalDay } from '../plan/proposals'
import { useTrainingAllowance } from '../body/status'
import { runnerCalendar, withAllowance, withProposals, type CalendarDay } from './runner-calendar'
import { unlinkedPairs } from './unlinked'
import { proposedSession } from './sessions'

/** The runner's own calendar, with today and the day on which they joined */
export function useOwnDays() {
  const today = useToday()
  const joined = toDateKey(useUserStore().userInfo?.createdAt ?? '')
  return {
    today,
    thisMonday: computed(() => mondayOf(today.value)),
    /** The day on which the account was created; empty if unknown */
    joined,
    calendarOf: (source: ScheduleData) =>
      runnerCalendar(source, today.value, { id: runnerId.value, joined, unlinked: unlinkedPairs.value }),
  }
}

/** Like `useOwnDays`, with a function that adjusts a day for injuries and proposals */
export function useAdjustedDays() {
  const days = useOwnDays()
  const allowed = useTrainingAllowance()
  return {
    ...days,
    /** Adds the day's proposed sessions; today, what injuries or the coach rule out is marked as `rested`. */
    adjusted(day: CalendarDay, proposals: readonly PlanProposal[] = []): CalendarDay {
      const proposed = proposals
        .filter((proposal) => proposalDay(proposal) === day.date)
        .map((proposal) => proposedSession(proposal, days.today.value))
      const whole = proposed.length ? withProposals(day, proposed) : day
      return day.isToday && allowed.value ? withAllowance(whole, allowed.value) : whole
    },
  }
}
