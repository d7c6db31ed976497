import type { RequestOptions } from '../requests/http'
import { get } from '../requests/requests'
import type { DateKey, WeekRange } from '../time'
import type { ObjectRef, TrainResultItem, TrainSet } from './records'
import type {
  BestEffort,
  BestEffortsData,
  ContentList,
  DailyStaminaScore,
  HalfDailyLoad,
  LoadTrend,
  TrainNote,
  TrainProof,
} from './schedule'

/** What others let the runner see of their training: teammates through a team, friends by themselves. */

export interface SharedProfile {
  username?: string | null
  avatarUrl?: string | null
  avatarObject?: ObjectRef | null
  /** In the team */
  privilege?: string | null
  /** Only false hides. */
  shareFitnessWithTeam?: boolean | null
  shareStaminaWithTeam?: boolean | null
  shareBestEffortsWithTeam?: boolean | null
}

/** A list's page by its number, the newest first, and how much is shared of what it is taken from */
export interface SharedActivities {
  content?: TrainResultItem[] | null
  total?: number | null
  shared?: boolean | null
  level?: string | null
}

export interface ActivitiesQuery {
  page?: number
  size?: number
  dateFrom?: DateKey
  dateTo?: DateKey
  activityType?: string
}

export interface SharedStamina {
  halfDailyLoads?: HalfDailyLoad[] | null
  staminaScores?: DailyStaminaScore[] | null
  timezone?: string | null
  age?: number | null
  firstActivityDate?: DateKey | null
}

const slow = { timeout: 30_000 }

const member = (teamId: number, userId: number) => `/team/${teamId}/members/${userId}`
const teamActivity = (teamId: number, id: number) => `/team/${teamId}/activities/${id}`

export const memberTrainingApi = {
  getTeamMemberProfile: (teamId: number, userId: number) =>
    get<SharedProfile>(`${member(teamId, userId)}/profile`),
  getTeamMemberActivities: (teamId: number, userId: number, query: ActivitiesQuery = {}) =>
    get<SharedActivities>(`${member(teamId, userId)}/activities`, { params: query }),
  getTeamMemberPlans: (teamId: number, userId: number) =>
    get<TrainSet[] | null>(`${member(teamId, userId)}/plans`),
  getTeamMemberLoadTrend: (teamId: number, userId: number, days: WeekRange) =>
    get<LoadTrend>(`${member(teamId, userId)}/load-trend`, { params: days, ...slow }),
  getMemberHalfDailyLoads: (teamId: number, userId: number, days: WeekRange) =>
    get<HalfDailyLoad[]>(`${member(teamId, userId)}/half-daily-loads`, { params: days, ...slow }),
  getTeamMemberStaminaInputs: (teamId: number, userId: number, days: WeekRange) =>
    get<SharedStamina>(`${member(teamId, userId)}/stamina-inputs`, { params: days, ...slow }),
  getTeamMemberBestEfforts: (teamId: number, userId: number) =>
    get<BestEffortsData>(`${member(teamId, userId)}/best-efforts`, slow),
  getTeamMemberBestEffortHistory: (teamId: number, userId: number, distanceM: number, days: WeekRange) =>
    get<BestEffort[]>(`${member(teamId, userId)}/best-efforts/${distanceM}/history`, { params: days }),

  getTeamMemberActivityDetail: (teamId: number, id: number, options?: RequestOptions) =>
    get<TrainResultItem>(teamActivity(teamId, id), options),
  getTeamMemberActivityProofs: (teamId: number, id: number) =>
    get<ContentList<TrainProof>>(`${teamActivity(teamId, id)}/proofs`),
  getTeamMemberActivityNotes: (teamId: number, id: number) =>
    get<ContentList<TrainNote>>(`${teamActivity(teamId, id)}/notes`),
}

const friend = (userId: number) => `/friends/${userId}`

export const friendTrainingApi = {
  trainingProfile: (userId: number) => get<SharedProfile>(`${friend(userId)}/training-profile`),
  activities: (userId: number, query: ActivitiesQuery = {}) =>
    get<SharedActivities>(`${friend(userId)}/activities`, { params: query }),
  loadTrend: (userId: number, days: WeekRange) =>
    get<LoadTrend>(`${friend(userId)}/load-trend`, { params: days, ...slow }),
  halfDailyLoads: (userId: number, days: WeekRange) =>
    get<HalfDailyLoad[]>(`${friend(userId)}/half-daily-loads`, { params: days, ...slow }),
  staminaInputs: (userId: number, days: WeekRange) =>
    get<SharedStamina>(`${friend(userId)}/stamina-inputs`, { params: days, ...slow }),
  bestEfforts: (userId: number) => get<BestEffortsData>(`${friend(userId)}/best-efforts`, slow),
  bestEffortHistory: (userId: number, distanceM: number, days: WeekRange) =>
    get<BestEffort[]>(`${friend(userId)}/best-efforts/history`, { params: { distanceM, ...days } }),

  trainingActivityDetail: (userId: number, id: number, options?: RequestOptions) =>
    get<TrainResultItem>(`${friend(userId)}/activities/${id}`, options),
  activityProofs: (userId: number, id: number) =>
    get<ContentList<TrainProof>>(`${friend(userId)}/activities/${id}/proofs`),
  activityNotes: (userId: number, id: number) =>
    get<ContentList<TrainNote>>(`${friend(userId)}/activities/${id}/notes`),
}
