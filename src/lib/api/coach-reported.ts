import type { DateKey } from '../time'
import { background, post } from '../requests/requests'

/** Training that the runner told the coach of. The same draft is never written down twice. */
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
  /** By draft, the activity that it has become */
  status: (draftIds: readonly string[]) =>
    post<Record<string, number | string> | null>(`${PATH}/status`, draftIds, background),
  confirm: (activity: ReportedActivity) =>
    post<{ trainResultId?: number | null; alreadyThere?: boolean }>(PATH, activity, background),
}
