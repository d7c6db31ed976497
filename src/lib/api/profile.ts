import { detachedCopy, sharedRead } from './http'
import { get, patch, post, put } from './requests'

/** What the coach knows of the runner: thresholds, habits and race goals. */
export interface AthleteProfile {
  /** Which curves teammates see; missing counts as shown. */
  shareFitnessWithTeam?: boolean | null
  shareStaminaWithTeam?: boolean | null
  shareBestEffortsWithTeam?: boolean | null
  /** Read through `src/training/races` */
  raceGoals?: unknown
}

const PROFILE = '/ai/athlete-profile'
const ANCHOR_PROMPT = `${PROFILE}/pace-anchor-prompt`

export const athleteProfileApi = {
  /** Callers at the same time share one request; each gets a copy of its own. */
  getCurrentProfile: async () =>
    detachedCopy(await sharedRead('athlete-profile', null, () => get<AthleteProfile | null>(PROFILE))),
  upsertCurrentProfile: (profile: AthleteProfile) => put<AthleteProfile>(PROFILE, profile),
  confirmCurrentProfile: () => post<AthleteProfile>(`${PROFILE}/confirm-current`),

  saveRaceGoal: (goalId: string, goal: object) => put(`${PROFILE}/races/${encodeURIComponent(goalId)}`, goal),
  /** Restores the goal that the coach changed. */
  undoGoalChange: (goalId: string, previous: unknown) =>
    post(`${PROFILE}/goals/${encodeURIComponent(goalId)}/undo`, { previous }),

  /** What the service understands of a pace in words. */
  readPace: (text: string) => get(`${PROFILE}/pace-reading`, { params: { text } }),
  getOrvPowerTable: () => sharedRead('orv-power-table', null, () => get(`${PROFILE}/orv-power-table`)),

  getPaceAnchorPrompt: () => get(ANCHOR_PROMPT),
  confirmPaceAnchorCandidate: (distanceKey: string, trainResultId: number) =>
    post(`${ANCHOR_PROMPT}/confirm`, { distanceKey, trainResultId }),
  dismissPaceAnchorPrompt: () => post(`${ANCHOR_PROMPT}/dismiss`),
}

const patchesByRunner = new Map<number, Set<Promise<unknown>>>()

/** Which curves of the profile teammates see. A read waits for the runner's changes that are still on their way. */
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
