import type { DateKey } from '../time'
import type { HealthSyncStatus } from './devices'
import { readList, readRecord } from './forms'
import type { InjuryStatus } from './injuries'
import type { ApiEnvelope } from '../requests/envelope'
import { get, post, put } from '../requests/requests'
import { TRAINING_KEY } from './schedule'

// ---- A person's status ----

export type CheckinOverall = 'GREAT' | 'GOOD' | 'OK' | 'TIRED' | 'HURT'
export type PainTrend = 'BETTER' | 'SAME' | 'WORSE'

/** The summary of an injury that hasn't healed */
export interface OpenInjury {
  id: number
  bodySite: string
  status: Exclude<InjuryStatus, 'RECOVERED'>
  /** 0 to 10 */
  painScore?: number | null
  trend?: PainTrend | null
  /** How many days the injury has lasted, today included */
  days?: number | null
}

/** What the runner reported about a run */
export interface RunFeedback {
  trainResultId: number
  date: string
  activityName?: string | null
  distanceKm?: number | null
  completionFeeling?: string | null
  /** 1 to 10 */
  perceivedEffort?: number | null
  /** Null if the runner didn't answer, which doesn't mean no */
  painPresent?: boolean | null
  painLocations?: string[] | null
  /** 1 to 3 */
  painSeverity?: number | null
  illnessPresent?: boolean | null
}

export interface MemberStatus {
  name: string
  /** 0 to 100 */
  stamina?: number | null
  injuries: OpenInjury[]
  checkin?: { overall: CheckinOverall; at: string; note?: string | null } | null
  /** From the last two weeks, the newest first; runs without feedback may be missing. */
  recentRuns: RunFeedback[]
  lastActivityAt?: string | null
  weekRuns: number
  weekKm: number
}

export interface MemberStatusEntry extends MemberStatus {
  userId: number
}

export interface MemberStatusBoard {
  canView: boolean
  memberCount: number
  sharedMemberCount: number
  /** The members who share their status with the team */
  members: MemberStatusEntry[]
}

/** The coach's view of somebody's last weeks */
export interface BodyAssessment {
  level?: string | null
  headline: string
  points?: readonly string[] | null
  advice?: string | null
  seeDoctor?: boolean | null
}

export interface StatusAnalysis {
  status: MemberStatusEntry
  ai: { status: string; result?: BodyAssessment | null }
  painSeries: { injuryId: number; bodySite: string; points: { date: DateKey; value: number }[] }[]
  staminaSeries: { date: DateKey; value: number }[]
  recoverySignals: { key: string; text: string }[]
}

// ---- How rested the body is, as the service calculates it ----

export interface ReadinessEstimate {
  score?: number | null
  bandHalfWidth?: number | null
  confidenceLevel?: string | null
  /** What changed the score; may begin with the score itself. */
  ledgerSummary?: string | null
  missingWearable?: boolean | null
}

/** How much strain the legs still have from recent runs */
export interface MechanicalEstimate {
  /** 0 to 95 */
  index?: number | null
  bandHalfWidth?: number | null
  confidenceLevel?: string | null
  strainTier?: string | null
  drivers?: unknown
  missingSignals?: unknown
  /** By how many percent the strain exceeds the highest of the previous 35 days; negative if it is lower */
  peakDeltaPct?: number | null
  /** Whether the viewer may see this person's injuries */
  painAccessGranted?: boolean | null
  painLinkage?: {
    siteLabel?: string | null
    cluster?: string | null
    alertLevel?: string | null
    summary?: string | null
  } | null
}

/** Sleep, heart-rate variability or the like, with what is usual for this person */
export interface WearableMetric {
  key: string
  label: string
  unit: string
  state: string
  low?: number | null
  high?: number | null
  latest?: number | null
  latestDate?: DateKey | null
  /** The source of these values; `providers` lists all sources that could provide them. */
  provider?: string | null
  providers: string[]
  since?: string | null
  devicesWithout?: string[] | null
  calibratingDaysLeft?: number | null
}

/** Something out of the ordinary in one of the metrics */
export interface BodySignal {
  key: string
  metric: string
  text: string
  provider?: string | null
  evidence: { date: DateKey; value: number }[]
}

export type DeviceSyncState = Pick<HealthSyncStatus, 'provider' | 'state'>

export interface BodyStatus {
  status: MemberStatus
  readiness?: ReadinessEstimate | null
  mechanical?: MechanicalEstimate | null
  deviceSync?: DeviceSyncState[] | null
  signals?: BodySignal[] | null
  recovery?: WearableMetric[] | null
  /** The devices' data could not be read this time, which doesn't mean that there is none. */
  recoveryFailed?: boolean | null
}

export interface BodyCheckin {
  overall: CheckinOverall
  /** Up to 200 characters */
  note: string | null
  injuries: { injuryId: number; painScore: number | null; trend: PainTrend | null }[]
}

/**
 * Cache keys of the body status begin with it. A change of training invalidates them; whatever changes injuries or
 * feedback must invalidate them itself.
 */
export const bodyKey = [TRAINING_KEY, 'body'] as const

const ANALYSIS_TIMEOUT_MS = 90_000

const STATUS = { injuries: [], recentRuns: [] } as const
const BODY = { status: STATUS, 'signals?': [{ evidence: [] }], 'recovery?': [{ providers: [] }] } as const
const ANALYSIS = {
  status: STATUS,
  painSeries: [{ points: [] }],
  staminaSeries: [],
  recoverySignals: [],
} as const
const statusIn = (answer: Promise<ApiEnvelope>) => readRecord<MemberStatus>(answer, STATUS)
const bodyIn = (answer: Promise<ApiEnvelope>) => readRecord<BodyStatus>(answer, BODY)
const analysisIn = (answer: Promise<ApiEnvelope>) => readRecord<StatusAnalysis>(answer, ANALYSIS)

/** How a runner's body is doing: measured values, check-ins and the coach's analysis. */
export const statusApi = {
  mine: () => statusIn(get('/status/me')),
  body: () => bodyIn(get('/status/me/body')),
  healthSync: () => readList<HealthSyncStatus>(get('/status/me/health-sync')),
  /** Chooses the source of one metric's values */
  setBodyPreferred: (metric: string, provider: string) =>
    bodyIn(put('/status/me/body/preferred', { metric, provider })),
  checkin: (checkin: BodyCheckin) => statusIn(post('/status/checkins', checkin)),

  of: (userId: number) => statusIn(get(`/status/users/${userId}`)),
  bodyOf: (userId: number) => bodyIn(get(`/status/users/${userId}/body`)),
  analysis: (userId: number) => analysisIn(get(`/status/users/${userId}/analysis`)),
  analyze: (userId: number) =>
    analysisIn(post(`/status/users/${userId}/analysis`, undefined, { timeout: ANALYSIS_TIMEOUT_MS })),
  teamBoard: (teamId: number) =>
    readRecord<MemberStatusBoard>(get(`/team/${teamId}/member-status`), { members: [STATUS] }),
}
