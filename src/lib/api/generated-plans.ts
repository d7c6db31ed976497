import { get } from './requests'

/** Plans that the coach made; the newest stands first. */
export const planSkeletonApi = {
  listVersions: (limit?: number) => get<{ id: number }[]>('/ai/plan-skeletons', { params: { limit } }),
}

export const aiPlanApi = {
  getGeneratedPlan: (planId: number) =>
    get<{ planResultJson?: { paceBandTable?: unknown } | null }>(`/ai/generated-plans/${planId}`),
}
