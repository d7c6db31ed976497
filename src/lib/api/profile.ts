import { detachedCopy, sharedRead } from '../requests/http'
import { get, patch, post, put } from '../requests/requests'

/** A part of the profile; its keys have changed over the years, see `src/profile/form.ts`. */
type ProfileSection = Record<string, unknown>

/** What the coach knows about the runner: thresholds, best times, habits and race goals. */
export interface AthleteProfile {
  /** Missing until the profile is saved for the first time */
  id?: number
  userId?: number
  profileCompleted?: boolean
  /** When it was last saved or confirmed */
  updatedAt?: string | null
  /** What the runner's paces are based on; `missing` if the profile has nothing from which to calculate them */
  paceAnchorSource?: string
  planPaceAnchorReady?: boolean
  /** What the service knows about the runner's threshold; read through `src/training/zones/anchors.ts`. */
  capability_state?: unknown
  /** How the service rates the runner */
  orvPower?: unknown
  contact?: string | null
  /** `coros`, `garmin`, `huawei`, `other_or_none` */
  watchBrand?: string | null
  watchAccount?: string | null
  organization?: string | null
  trainingStart?: string | null
  sportBackground?: string | null
  injuryStatus?: string | null
  injurySite?: string | null
  paceAbility?: unknown
  age?: number | null
  birthDate?: string | null
  heightCm?: number | null
  weightKg?: number | null
  restingHeartRate?: number | null
  maxHeartRate?: number | null
  hrv?: string | null
  lactateThreshold?: ProfileSection | null
  strengthMetrics?: ProfileSection | null
  /** The time for each distance, as text or within a record */
  personalBests?: ProfileSection | null
  trainingPreferences?: ProfileSection | null
  /** Read through `src/training/races` */
  raceGoals?: unknown
  /** Whether teammates and friends see these figures; missing counts as shown. */
  shareFitnessWithTeam?: boolean | null
  shareStaminaWithTeam?: boolean | null
  shareBestEffortsWithTeam?: boolean | null
}

/** How the service understands a pace that somebody typed */
export interface PaceReading {
  readable: boolean
  canonical: string | null
  ambiguous: boolean
}

/** A run that may show the runner's pace better than the profile does */
export interface PaceAnchorCandidate {
  distanceKey: string
  distanceLabel: string
  trainResultId: number
  activityDate: string
  distanceKm: number | string
  durationText: string
  /** Per kilometre */
  paceText: string
  activityName?: string | null
  /** The best time for this distance in the profile */
  currentPersonalBest?: string | null
}

export interface PaceAnchorPrompt {
  /** `missing` if the profile has no basis for the runner's paces, or an outdated one */
  anchorSource?: string
  /** The runner doesn't want to be asked. */
  dismissed?: boolean
  candidates?: PaceAnchorCandidate[]
  /** How many days back the service looked, and at how many runs */
  windowDays?: number
  scannedActivityCount?: number
}

export const profileKey = ['athlete-profile'] as const

const PROFILE = '/ai/athlete-profile'
const ANCHOR_PROMPT = `${PROFILE}/pace-anchor-prompt`

export const athleteProfileApi = {
  /** Simultaneous callers share one request; each gets a copy of its own. */
  getCurrentProfile: async () =>
    detachedCopy(await sharedRead('athlete-profile', null, () => get<AthleteProfile | null>(PROFILE))),
  upsertCurrentProfile: (profile: AthleteProfile) => put<AthleteProfile>(PROFILE, profile),
  confirmCurrentProfile: () => post<AthleteProfile>(`${PROFILE}/confirm-current`),

  saveRaceGoal: (goalId: string, goal: object) => put(`${PROFILE}/races/${encodeURIComponent(goalId)}`, goal),
  /** Restores the previous version of a race goal, or removes the goal if `previous` is null. */
  undoGoalChange: (goalId: string, previous: unknown) =>
    post(`${PROFILE}/goals/${encodeURIComponent(goalId)}/undo`, { previous }),

  readPace: (text: string) => get<PaceReading>(`${PROFILE}/pace-reading`, { params: { text } }),
  getOrvPowerTable: () =>
    sharedRead('orv-power-table', null, () => get<{ rows?: unknown } | null>(`${PROFILE}/orv-power-table`)),

  getPaceAnchorPrompt: () => get<PaceAnchorPrompt | null>(ANCHOR_PROMPT),
  confirmPaceAnchorCandidate: (distanceKey: string, trainResultId: number) =>
    post(`${ANCHOR_PROMPT}/confirm`, { distanceKey, trainResultId }),
  dismissPaceAnchorPrompt: () => post(`${ANCHOR_PROMPT}/dismiss`),
}

const patchesByRunner = new Map<number, Set<Promise<unknown>>>()

/** Whether others see the runner's curves and best times. A read waits for changes that are still being sent. */
export const teamVisibilityApi = {
  async get(userId: number) {
    await Promise.allSettled(patchesByRunner.get(userId) ?? [])
    return athleteProfileApi.getCurrentProfile()
  },
  async patch(userId: number, changes: Partial<AthleteProfile>) {
    const change = patch<AthleteProfile>(PROFILE, changes)
    const pending = patchesByRunner.get(userId) ?? new Set()
    patchesByRunner.set(userId, pending.add(change))
    try {
      return await change
    } finally {
      pending.delete(change)
    }
  },
}
