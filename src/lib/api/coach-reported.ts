import type { DateKey } from '../time'
import { backgroundOptions, post } from '../requests/requests'

/** Training that the runner reported to the coach. A draft that is sent twice is saved only once. */
export interface ReportedActivity {
  draftId: string
  date: DateKey
  startTime: string | null
  activityType: string
  distanceKm: number | null
  durationSeconds: number | null
  distanceEstimated: boolean
  note: string | null
  conversationId: number | null
  attachmentId: number | null
}

const PATH = '/statistic/train/chat-reported'

export const chatReportedActivityApi = {
  /** Returns the ids of the activities that were saved from these drafts, by draft id */
  status: (draftIds: readonly string[]) =>
    post<Record<string, number | string> | null>(`${PATH}/status`, draftIds, backgroundOptions),
  confirm: (activity: ReportedActivity) =>
    post<{ trainResultId?: number | null; alreadyThere?: boolean }>(PATH, activity, backgroundOptions),
}
