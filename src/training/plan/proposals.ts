import { planProposalApi, type PlanProposal } from '@/lib/api/generated-plans'
import { shiftDateKey, todayKey, type DateKey } from '@/lib/time'

/** Proposed sessions, which wait in the calendar for the runner's yes */

const DAYS_AHEAD = 366

export const proposalDay = ({ date }: PlanProposal): DateKey => date.slice(0, 10)

export const loadProposals = () =>
  planProposalApi.list({ dateFrom: todayKey(), dateTo: shiftDateKey(todayKey(), DAYS_AHEAD) })
