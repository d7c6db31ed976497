import { backgroundOptions, download, get, patch, put } from '../requests/requests'
import { isRecord } from '../checks'
import { convertAnswer, listOf, readRecord } from './forms'

/**
 * What `usePreference` can store. The service takes any key. Since it has stored them and their values, they can't be
 * renamed.
 */
export type PreferenceKey =
  // Views
  | 'mapSatellite'
  | 'sectNames'
  | 'bestEffortView'
  | 'activityLayout'
  | 'activityLayoutNonRun'
  | 'homeTodayLayout'
  | 'homeDataLayout'
  // The coach and growth
  | 'petAccessory'
  | 'growthAvatar'
  | 'growthHidden'
  | 'growthRhythmDays'
  // What others see on segments
  | 'segmentAutoJoin'
  | 'segmentFeedHidden'
  | 'segmentGlobalVisible'
  // What the runner has seen or confirmed
  | 'settingsConfirmedAt'
  | 'bodySharingNoticeSeen'
  | 'seenPersonalBests'

/**
 * The runner's choices, and what they have seen already, the same on all their devices. If a key is missing, the
 * default applies.
 */
export type DisplayPreferences = Readonly<Partial<Record<PreferenceKey, unknown>>>

export const displayPreferencesApi = {
  get: () => get<{ preferences?: DisplayPreferences }>('/user/display-preferences', backgroundOptions),
  /** Sends only the changed keys; null removes one. */
  patch: (changes: DisplayPreferences) => patch('/user/display-preferences', changes, backgroundOptions),
}

/**
 * Most cache keys of the runner's settings begin with it. Code that changes such a setting elsewhere must invalidate
 * this key.
 */
export const settingsKey = ['settings'] as const

interface TrainingReminders {
  /** Whether the app asks how the last training felt; missing counts as on. */
  dailyFeedbackReminderEnabled?: boolean
}

export const trainingReminderPreferencesApi = {
  get: () => get<TrainingReminders>('/user/training-reminder-preferences'),
  update: (dailyFeedbackReminderEnabled: boolean) =>
    put<TrainingReminders>('/user/training-reminder-preferences', { dailyFeedbackReminderEnabled }),
}

interface HeartRateAutoCorrection {
  /** Missing counts as on. */
  heartRateAutoCorrectionEnabled?: boolean
}

export const heartRateAutoCorrectionApi = {
  get: () => get<HeartRateAutoCorrection>('/user/heart-rate-auto-correction'),
  update: (heartRateAutoCorrectionEnabled: boolean) =>
    put<HeartRateAutoCorrection>('/user/heart-rate-auto-correction', { heartRateAutoCorrectionEnabled }),
}

// ---- What teammates see ----

interface MemberStatusSharing {
  /** Missing counts as shared. */
  memberStatusShared?: boolean
}

export const memberStatusSharingApi = {
  get: () => get<MemberStatusSharing>('/user/member-status-sharing'),
  update: (memberStatusShared: boolean) =>
    put<MemberStatusSharing>('/user/member-status-sharing', { memberStatusShared }),
}

export interface RawRecoverySharing {
  teams: { teamId: number; teamName: string; shared: boolean }[]
}

/** With which teams the runner shares sleep, resting heart rate and the like as they were measured */
export const rawRecoverySharingApi = {
  get: () => readRecord<RawRecoverySharing>(get('/user/raw-recovery-sharing'), { teams: [] }),
  set: (teamId: number, shared: boolean) =>
    readRecord<RawRecoverySharing>(
      put(`/team/${teamId}/raw-recovery-sharing`, undefined, { params: { shared } }),
      { teams: [] },
    ),
}

/** What a team sees of activities that aren't private: all, only those linked to its sessions, or none */
export type TeamSharingLevel = 'FULL' | 'MATCHED' | 'NONE'

export interface TeamSharing {
  teamId: number
  teamName: string
  level: TeamSharingLevel
}

export const teamSharingApi = {
  get: () =>
    convertAnswer(get('/user/team-sharing'), (data) =>
      listOf<TeamSharing>(isRecord(data) ? data.teams : data),
    ),
  update: (teamId: number, level: TeamSharingLevel) =>
    put<{ level: TeamSharingLevel }>(`/user/team-sharing/${teamId}`, { level }),
}

// ---- An export of the runner's data ----

const EXPORT_TIMEOUT_MS = 600_000

export const personalDataExportApi = {
  /** `onReceived` gets the number of bytes received. */
  download: (onReceived?: (bytes: number) => unknown) =>
    download('/user/data-export', { timeout: EXPORT_TIMEOUT_MS, onReceived }),
}
