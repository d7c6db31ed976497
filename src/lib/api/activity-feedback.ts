import { backgroundOptions, get, put } from '../requests/requests'

/** How an activity felt, as its runner reported it. Null means that a question wasn't answered, which isn't a no. */
export interface ActivityFeedback {
  /** Only sent by the service: whether feedback was ever saved */
  exists?: boolean
  completionFeeling: string | null
  /** 1 to 10 */
  perceivedEffort: number | null
  painPresent: boolean | null
  painKind: string | null
  /** 1 to 3 */
  painSeverity: number | null
  painLocations: string[] | null
  painImpact: string | null
  illnessPresent: boolean | null
  note: string | null
}

/** An activity, and whether the runner should be asked how it felt */
export interface FeelingPrompt {
  promptEnabled?: boolean | null
  trainResultId?: number | null
  feedbackExists?: boolean | null
  name?: string | null
  activityType?: string | null
  startTime?: string | null
  distanceKm?: number | null
  durationSeconds?: number | null
}

export const activityFeedbackApi = {
  /** Without an id: about the latest activity, if it is recent */
  prompt: (trainResultId?: number) =>
    get<FeelingPrompt | null>('/statistic/activity-feedback/prompt', {
      params: { trainResultId },
      ...backgroundOptions,
    }),
  get: (trainResultId: number) =>
    get<ActivityFeedback | null>(`/statistic/activity-feedback/${trainResultId}`),
  save: (trainResultId: number, feedback: Omit<ActivityFeedback, 'exists'>) =>
    put<ActivityFeedback>(`/statistic/activity-feedback/${trainResultId}`, feedback),
}
