import type { DateKey } from '../time'
import { convertAnswer, readRecord } from './forms'
import type { RequiresNoLists } from '../requests/lists'
import { get, post, remove, wrapInEnvelope } from '../requests/requests'

/** Watches and health services from which the runner's training is imported */

/** The page on which the runner gives permission, and the value by which the answer is recognised */
export interface AuthorizationStart {
  authUrl: string
  state: string
}

/** What the vendor's page sent back */
export interface AuthorizationAnswer {
  code: string
  state: string
}

export type GarminRegion = 'GLOBAL' | 'CHINA'

export interface GarminBinding {
  bound: boolean
  region?: GarminRegion | null
  /** Accounts of the China region may be bound. */
  chinaAvailable?: boolean | null
  garminUserId?: string | null
  requestedPermissions?: string[] | null
  /** Those that the runner has granted */
  permissions?: string[] | null
}

export interface HuaweiBinding {
  available?: boolean | null
  bound?: boolean | null
  authState?: 'ACTIVE' | 'EXPIRED' | 'DENIED' | 'BETA_LIMITED' | null
  requestedScopes?: string[] | null
  missingScopes?: string[] | null
  authorizedUntil?: string | null
}

/** Suunto, Zepp Health and Polar, which are synced in the background */
export interface PartnerBinding {
  available?: boolean | null
  bound?: boolean | null
  syncing?: boolean | null
  authState?: 'EXPIRED' | 'DENIED' | null
  lastSyncedAt?: string | null
  suuntoUsername?: string | null
}

export interface AppleHealthBinding {
  bound: boolean
  lastSyncedAt?: string | null
}

/** The result of a sync that the runner waited for */
export interface DeviceSyncResult {
  fetched?: number | null
  imported?: number | null
  revised?: number | null
  skipped?: number | null
  failed?: number | null
  /** To be imported on a later day, because today's quota is used up */
  deferred?: number | null
  /** Huawei Health: the runner hasn't given access to their workouts. */
  activityRecordsNotGranted?: boolean | null
}

/** How far the daily values of one source have been imported */
export interface HealthSyncStatus {
  provider: string
  state: string
  lastSleepDate?: DateKey | null
  lastDataDate?: DateKey | null
  pulling?: boolean | null
}

/** For requests that import activities before they answer */
export const LONG_SYNC_OPTIONS = { timeout: 180_000 }

/** The address is in one of two fields. */
export const readAuthorizationStart = (answer: Promise<unknown>) =>
  convertAnswer(
    wrapInEnvelope<(Partial<AuthorizationStart> & { url?: string }) | null>(answer),
    (start): AuthorizationStart => ({
      authUrl: start?.authUrl ?? start?.url ?? '',
      state: start?.state ?? '',
    }),
  )

const bindingAt = <Binding extends RequiresNoLists<Binding>>(vendor: string) => ({
  getBindStatus: () => wrapInEnvelope<Binding>(get(`/${vendor}/status`)),
  getOAuthUrl: (webHost?: string) =>
    readAuthorizationStart(get(`/${vendor}/oauth/url`, { params: { webHost } })),
  unbind: (deleteData = false) => wrapInEnvelope(remove(`/${vendor}/unbind`, { params: { deleteData } })),
})

const partnerAt = (vendor: string) => ({
  ...bindingAt<PartnerBinding>(vendor),
  completeOAuthCallback: ({ code }: AuthorizationAnswer) =>
    wrapInEnvelope(post(`/${vendor}/oauth/callback`, { code })),
  /** `started` is false if a sync is running already. */
  sync: () => wrapInEnvelope<{ started?: boolean } | null>(post(`/${vendor}/sync`)),
})

export const suuntoApi = partnerAt('suunto')
export const zeppApi = partnerAt('zepp')
export const polarApi = partnerAt('polar')

export const huaweiApi = {
  ...bindingAt<HuaweiBinding>('huawei'),
  completeOAuthCallback: (answer: AuthorizationAnswer) =>
    wrapInEnvelope(post('/huawei/oauth/callback', answer)),
  sync: () => wrapInEnvelope<DeviceSyncResult>(post('/huawei/sync', undefined, LONG_SYNC_OPTIONS)),
}

export const garminApi = {
  getBindStatus: () => wrapInEnvelope<GarminBinding>(get('/garmin/status')),
  getOAuthUrl: (webHost?: string, region: GarminRegion = 'GLOBAL') =>
    readAuthorizationStart(get('/garmin/oauth/url', { params: { webHost, region } })),
  completeOAuthCallback: (answer: AuthorizationAnswer) =>
    wrapInEnvelope(post('/garmin/oauth/callback', answer)),
  unbind: () => wrapInEnvelope(remove('/garmin/unbind')),
}

const UPLOAD = { timeout: 60_000 }

/** Workouts and daily values are sent on as the phone returns them. */
export const appleHealthApi = {
  getStatus: () => wrapInEnvelope<AppleHealthBinding>(get('/apple-health/status')),
  bind: () => wrapInEnvelope<AppleHealthBinding>(post('/apple-health/bind')),
  unbind: () => wrapInEnvelope(remove('/apple-health/unbind')),
  /** Which of the phone's workouts the service wants */
  planWorkouts: (workouts: { uuid: string; startTimeMillis: number; sourceBundleId?: string }[]) =>
    readRecord<{ skipped: unknown[]; upload: string[] }>(
      wrapInEnvelope(post('/apple-health/workouts/plan', { workouts })),
      { skipped: [], upload: [] },
    ),
  uploadWorkout: (workout: object) =>
    wrapInEnvelope<{ status: string }>(post('/apple-health/workouts', workout, UPLOAD)),
  uploadDaily: (daily: object) =>
    wrapInEnvelope<{ sleepDays?: number; restingHeartRateDays?: number; hrvDays?: number }>(
      post('/apple-health/daily', daily, UPLOAD),
    ),
}

/** A mini-program can't show a vendor's page. A ticket lets the runner continue in the phone's browser. */
export const deviceBindingHandoffApi = {
  issue: (vendor: string) => wrapInEnvelope<{ ticket: string }>(post('/device-binding/handoff', { vendor })),
  start: (ticket: string, webHost?: string) =>
    wrapInEnvelope<AuthorizationStart & { vendor: string }>(
      post('/device-binding/handoff/start', { ticket, webHost }),
    ),
  complete: (answer: AuthorizationAnswer & { ticket: string }) =>
    wrapInEnvelope<{ imported?: number } | null>(
      post('/device-binding/handoff/complete', answer, LONG_SYNC_OPTIONS),
    ),
}
