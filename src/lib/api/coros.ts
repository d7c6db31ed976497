import type { DateKey } from '../time'
import { authorizationIn, LONG_SYNC, type AuthorizationAnswer, type DeviceSyncResult } from './devices'
import type { RequestOptions } from '../requests/http'
import { get, post, remove, wrapped } from '../requests/requests'
import { filled } from './forms'

/** The runner's account at the maker of the watch. */
export interface CorosSession {
  connected: boolean
  email?: string | null
  /** OAUTH: connected through the maker's own page */
  authMode?: string | null
  needsReauth?: boolean | null
  /** The maker has no data for this account. */
  accountUnavailable?: boolean | null
  /** New accounts may be connected. */
  mcpEnabled?: boolean | null
}

export type CorosImportState = 'pending' | 'queued' | 'sending' | 'sent' | 'already' | 'skipped' | 'failed'

/** A planned session on its way to the watch's calendar. */
export interface CorosImportItem {
  trainSetId: number
  /** May carry a time */
  date: string
  label: string
  status: CorosImportState
  /** Why it failed or was skipped */
  reason?: string | null
}

export interface CorosImportStatus {
  items: CorosImportItem[]
  running: boolean
}

/** What became of one workout that was sent by itself. */
export interface CorosWorkoutSendResult {
  /** It stood in the calendar before, and was not sent again. */
  alreadyThere: boolean
  /** Whether the calendar shows it now */
  onCalendar?: boolean | null
}

const PLAN_IMPORT = '/coros/plan-import'

/** Its endpoints may answer with the bare thing. */
export const corosApi = {
  getSessionStatus: (options?: RequestOptions) => wrapped<CorosSession>(get('/coros/session', options)),
  getOAuthUrl: (webHost?: string) => authorizationIn(get('/coros/oauth/url', { params: { webHost } })),
  /** Brings the first activities at once. */
  completeOAuthCallback: (answer: AuthorizationAnswer) =>
    wrapped<{ imported?: number } | null>(post('/coros/oauth/callback', answer, LONG_SYNC)),
  sync: () => wrapped<DeviceSyncResult>(post('/coros/sync', undefined, LONG_SYNC)),
  disconnect: () => wrapped(remove('/coros/session')),
  planImportStatus: (from: DateKey, to: DateKey) =>
    filled<CorosImportStatus>(wrapped(get(PLAN_IMPORT, { params: { from, to } })), { items: [] }),
  /** Without ids everything of the range that is not there yet */
  startPlanImport: (request: { from: DateKey; to: DateKey; trainSetIds?: number[] }) =>
    filled<CorosImportStatus>(wrapped(post(PLAN_IMPORT, request)), { items: [] }),
  /** One that the coach made ready, known by its token */
  sendScheduledWorkout: (draftToken: string) =>
    wrapped<CorosWorkoutSendResult | null>(post('/coros/scheduled-workouts', { draftToken })),
}
