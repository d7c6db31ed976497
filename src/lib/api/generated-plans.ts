import type { DateKey } from '../time'
import { get, post, remove } from './requests'

/** A day of a plan that the coach has drafted. Coaches write them: a field may be missing or hold anything. */
export interface PlanDraftDay {
  date?: unknown
  isRestDay?: unknown
  sessions?: unknown
  [more: string]: unknown
}

/** A plan that the coach made, drafted or applied */
export interface GeneratedPlanRecord {
  id: number
  /** DRAFT, also where it is missing; APPLIED or REJECTED */
  status?: string | null
  scopeType?: string | null
  planResultJson?: Record<string, unknown> | null
}

/** Plans that the coach made; the newest stands first. */
export const planSkeletonApi = {
  listVersions: (limit?: number) => get<{ id: number }[]>('/ai/plan-skeletons', { params: { limit } }),
  /** The day as it was planned */
  restoreDay: (planId: number, date: DateKey) => post(`/ai/plan-skeletons/${planId}/days/${date}/restore`),
}

const pathOf = (planId: number | string) => `/ai/generated-plans/${planId}`

export const aiPlanApi = {
  getGeneratedPlan: (planId: number | string) => get<GeneratedPlanRecord>(pathOf(planId)),
  applyGeneratedPlan: (planId: number | string, body?: object) =>
    post<{ sameDayOthers?: unknown } | null>(`${pathOf(planId)}/apply`, body),
  rejectGeneratedPlan: (planId: number | string) => post(`${pathOf(planId)}/reject`),
}

/** Sessions that the coach proposes, as the calendar shows them */
export const planProposalApi = {
  discard: (proposalId: number) => remove(`/ai/plan-proposals/${proposalId}`),
}
