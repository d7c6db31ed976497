import type { HealthSyncStatus } from './devices'
import { get, post, put } from './requests'

const ANALYSIS_TIMEOUT_MS = 90_000

/** How a runner's body is doing: measured values, daily check-ins and the coach's reading of them. */
export const statusApi = {
  mine: () => get('/status/me'),
  body: () => get('/status/me/body'),
  healthSync: () => get<HealthSyncStatus[]>('/status/me/health-sync'),
  /** Which source one value of the body is taken from. */
  setBodyPreferred: (metric: string, provider: string) =>
    put('/status/me/body/preferred', { metric, provider }),
  checkin: (checkin: object) => post('/status/checkins', checkin),

  of: (userId: number) => get(`/status/users/${userId}`),
  bodyOf: (userId: number) => get(`/status/users/${userId}/body`),
  analysis: (userId: number) => get(`/status/users/${userId}/analysis`),
  analyze: (userId: number) =>
    post(`/status/users/${userId}/analysis`, undefined, { timeout: ANALYSIS_TIMEOUT_MS }),
  teamBoard: (teamId: number) => get(`/team/${teamId}/member-status`),
}
