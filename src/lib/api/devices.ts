import type { DateKey } from '../time'
import { filled, readAs } from './forms'
import type { Listless } from '../requests/lists'
import { get, post, remove, wrapped } from '../requests/requests'

/** Watches and health services that send the runner's training by themselves. */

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
  /** The ones that the runner has given */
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

/** Suunto, Zepp Health and Polar: they are read in the background. */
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
  /** Postponed for some days, because the vendor's quota is used up */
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
export const LONG_SYNC = { timeout: 180_000 }

/** The address is in one of two fields. */
export const authorizationIn = (answer: Promise<unknown>) =>
  readAs(
    wrapped<(Partial<AuthorizationStart> & { url?: string }) | null>(answer),
    (start): AuthorizationStart => ({
      authUrl: start?.authUrl ?? start?.url ?? '',
      state: start?.state ?? '',
    }),
  )

const bindingAt = <Binding extends Listless<Binding>>(vendor: string) => ({
  getBindStatus: () => wrapped<Binding>(get(`/${vendor}/status`)),
  getOAuthUrl: (webHost?: string) => authorizationIn(get(`/${vendor}/oauth/url`, { params: { webHost } })),
  unbind: (deleteData = false) => wrapped(remove(`/${vendor}/unbind`, { params: { deleteData } })),
})

const partnerAt = (vendor: string) => ({
  ...bindingAt<PartnerBinding>(vendor),
  completeOAuthCallback: ({ code }: AuthorizationAnswer) =>
    wrapped(post(`/${vendor}/oauth/callback`, { code })),
  /** `started` is false if a sync is running already. */
  sync: () => wrapped<{ started?: boolean } | null>(post(`/${vendor}/sync`)),
})

export const suuntoApi = partnerAt('suunto')
export const zeppApi = partnerAt('zepp')
export const polarApi = partnerAt('polar')

export const huaweiApi = {
  ...bindingAt<HuaweiBinding>('huawei'),
  completeOAuthCallback: (answer: AuthorizationAnswer) => wrapped(post('/huawei/oauth/callback', answer)),
  sync: () => wrapped<DeviceSyncResult>(post('/huawei/sync', undefined, LONG_SYNC)),
}

export const garminApi = {
  getBindStatus: () => wrapped<GarminBinding>(get('/garmin/status')),
  getOAuthUrl: (webHost?: string, region: GarminRegion = 'GLOBAL') =>
    authorizationIn(get('/garmin/oauth/url', { params: { webHost, region } })),
  completeOAuthCallback: (answer: AuthorizationAnswer) => wrapped(post('/garmin/oauth/callback', answer)),
  unbind: () => wrapped(remove('/garmin/unbind')),
}

const UPLOAD = { timeout: 60_000 }

/** The phone reads the records, and they are sent on unchanged. */
export const appleHealthApi = {
  getStatus: () => wrapped<AppleHealthBinding>(get('/apple-health/status')),
  bind: () => wrapped<AppleHealthBinding>(post('/apple-health/bind')),
  unbind: () => wrapped(remove('/apple-health/unbind')),
  /** Which of the phone's workouts the service wants */
  planWorkouts: (workouts: { uuid: string; startTimeMillis: number; sourceBundleId?: string }[]) =>
    filled<{ skipped: unknown[]; upload: string[] }>(
      wrapped(post('/apple-health/workouts/plan', { workouts })),
      { skipped: [], upload: [] },
    ),
  uploadWorkout: (workout: object) =>
    wrapped<{ status: string }>(post('/apple-health/workouts', workout, UPLOAD)),
  uploadDaily: (daily: object) =>
    wrapped<{ sleepDays?: number; restingHeartRateDays?: number; hrvDays?: number }>(
      post('/apple-health/daily', daily, UPLOAD),
    ),
}

/** A mini-program can't show a vendor's page. A ticket lets the runner continue in the phone's browser. */
export const deviceBindingHandoffApi = {
  issue: (vendor: string) => wrapped<{ ticket: string }>(post('/device-binding/handoff', { vendor })),
  start: (ticket: string, webHost?: string) =>
    wrapped<AuthorizationStart & { vendor: string }>(
      post('/device-binding/handoff/start', { ticket, webHost }),
    ),
  complete: (answer: AuthorizationAnswer & { ticket: string }) =>
    wrapped<{ imported?: number } | null>(post('/device-binding/handoff/complete', answer, LONG_SYNC)),
}
