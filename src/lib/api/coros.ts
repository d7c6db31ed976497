import type { DateKey } from '../time'
import {
  LONG_SYNC_OPTIONS,
  readAuthorizationStart,
  type AuthorizationAnswer,
  type DeviceSyncResult,
} from './devices'
import type { RequestOptions } from '../requests/http'
import { get, post, remove, wrapInEnvelope } from '../requests/requests'
import { readRecord } from './forms'

/** The runner's COROS account */
export interface CorosConnection {
  connected: boolean
  email?: string | null
  /** OAUTH: connected on COROS's own page */
  authMode?: string | null
  needsReauth?: boolean | null
  /** COROS sends no data for this account. */
  accountUnavailable?: boolean | null
  /** Whether accounts can be connected at present */
  mcpEnabled?: boolean | null
}

export type CorosImportState = 'pending' | 'queued' | 'sending' | 'sent' | 'already' | 'skipped' | 'failed'

/** A planned session, and whether it was sent to the watch's calendar */
export interface CorosImportItem {
  trainSetId: number
  /** The date, which may include a time */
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

/** The result of sending a single workout */
export interface CorosWorkoutSendResult {
  /** It was in the calendar already, and wasn't sent again. */
  alreadyThere: boolean
  /** Whether the calendar shows it now */
  onCalendar?: boolean | null
}

const PLAN_IMPORT = '/coros/plan-import'

/** The endpoints may answer without an envelope. */
export const corosApi = {
  getSessionStatus: (options?: RequestOptions) =>
    wrapInEnvelope<CorosConnection>(get('/coros/session', options)),
  getOAuthUrl: (webHost?: string) => readAuthorizationStart(get('/coros/oauth/url', { params: { webHost } })),
  /** Also imports the first activities */
  completeOAuthCallback: (answer: AuthorizationAnswer) =>
    wrapInEnvelope<{ imported?: number } | null>(post('/coros/oauth/callback', answer, LONG_SYNC_OPTIONS)),
  sync: () => wrapInEnvelope<DeviceSyncResult>(post('/coros/sync', undefined, LONG_SYNC_OPTIONS)),
  disconnect: () => wrapInEnvelope(remove('/coros/session')),
  planImportStatus: (from: DateKey, to: DateKey) =>
    readRecord<CorosImportStatus>(wrapInEnvelope(get(PLAN_IMPORT, { params: { from, to } })), { items: [] }),
  /** Without ids, it sends all sessions in the range that are still to be sent. */
  startPlanImport: (request: { from: DateKey; to: DateKey; trainSetIds?: number[] }) =>
    readRecord<CorosImportStatus>(wrapInEnvelope(post(PLAN_IMPORT, request)), { items: [] }),
  /** A workout that the coach has prepared; the token identifies it. */
  sendScheduledWorkout: (draftToken: string) =>
    wrapInEnvelope<CorosWorkoutSendResult | null>(post('/coros/scheduled-workouts', { draftToken })),
}
