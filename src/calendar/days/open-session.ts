/*
 * Sends a session to the record actions, the coach's proposal or the opener for plan sessions, in
 * that order of checks. It injects the calendar, so it must be called during the setup of a
 * component inside it.
 */
import { openPlanSession } from '@/plans/session/open'
import { isPartOfPlan } from '@/training/plan/session-ref'
import { useRecordActions } from '@/records/actions/record-actions'
import { isPlanned, type CalendarSession } from '@/training/days/sessions'
import { useCalendar } from '../calendar'

/** Returns a function that opens a finished activity, a proposal or a planned session. */
export function useSessionOpening() {
  const { open, isReadOnly } = useRecordActions()
  const { openedProposal } = useCalendar().coach
  return (session: CalendarSession) => {
    if (!isPlanned(session)) return open(session.entry)
    const { proposal, entry, plan } = session
    if (proposal) return openedProposal.show(proposal)
    // Sessions that aren't personal, belong to no plan or are read-only open as a plain entry.
    const isFromPlan = entry.source === 'personal' && isPartOfPlan(plan) && !isReadOnly
    if (!isFromPlan) return open(entry)
    openPlanSession({ trainSetId: plan.id, openDetail: () => open(entry) })
  }
}
