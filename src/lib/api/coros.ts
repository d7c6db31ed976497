import type { DateKey } from '../time'
import {
  LONG_SYNC,
  type AuthorizationAnswer,
  type AuthorizationStart,
  type DeviceSyncResult,
} from './devices'
import { toEnvelope } from '../requests/envelope'
import type { RequestOptions } from '../requests/http'
import { get, post, remove } from '../requests/requests'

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
  getSessionStatus: async (options?: RequestOptions) =>
    toEnvelope<CorosSession>(await get('/coros/session', options)),
  getOAuthUrl: async (webHost?: string) =>
    toEnvelope<AuthorizationStart>(await get('/coros/oauth/url', { params: { webHost } })),
  /** Brings the first activities at once. */
  completeOAuthCallback: async (answer: AuthorizationAnswer) =>
    toEnvelope<{ imported?: number } | null>(await post('/coros/oauth/callback', answer, LONG_SYNC)),
  sync: async () => toEnvelope<DeviceSyncResult>(await post('/coros/sync', undefined, LONG_SYNC)),
  disconnect: async () => toEnvelope(await remove('/coros/session')),
  planImportStatus: async (from: DateKey, to: DateKey) =>
    toEnvelope<CorosImportStatus>(await get(PLAN_IMPORT, { params: { from, to } })),
  /** Without ids everything of the range that is not there yet */
  startPlanImport: async (request: { from: DateKey; to: DateKey; trainSetIds?: number[] }) =>
    toEnvelope<CorosImportStatus>(await post(PLAN_IMPORT, request)),
  /** One that the coach made ready, known by its token */
  sendScheduledWorkout: async (draftToken: string) =>
    toEnvelope<CorosWorkoutSendResult | null>(await post('/coros/scheduled-workouts', { draftToken })),
}
