/*
 * Requests the training data of other runners along two parallel routes, one that goes through a
 * team and one that goes straight to a friend. The methods of both API objects build their address
 * from small path helpers, send a `get`, and pass list, record and activity answers through the
 * shared readers, so views receive the same types whichever route they use. Pages of activities
 * have a converter of their own, because their answer may be a bare list or a record with a total.
 * Nothing is kept between calls, and they need no order.
 */
import type { RequestOptions } from '../requests/http'
import { get } from '../requests/requests'
import type { DateKey, WeekRange } from '../time'
import { isRecord } from '../checks'
import { convertAnswer, listOf, readList, readRecord } from './forms'
import type { ObjectRef, TrainResultItem, TrainSet } from './records'
import type {
  BestEffort,
  BestEffortsData,
  DailyStaminaScore,
  HalfDailyLoad,
  LoadTrend,
  TrainNote,
  TrainProof,
} from './schedule'

/** The training that others share with the runner: team mates through a team, friends directly. */

export interface SharedProfile {
  username?: string | null
  avatarUrl?: string | null
  avatarObject?: ObjectRef | null
  /** Their role in the team */
  privilege?: string | null
  /** Which figures are shared; only `false` hides one. */
  shareFitnessWithTeam?: boolean | null
  shareStaminaWithTeam?: boolean | null
  shareBestEffortsWithTeam?: boolean | null
}

/** One page of the activities, the newest first; `level` says which ones are shared. */
export interface SharedActivities {
  content: TrainResultItem[]
  /**
   * Can be larger than `content.length`, since `content` holds just one page.
   */
  total: number
  /**
   * Stays undefined when the answer was a bare list, so test for `false` rather than for a falsy
   * value.
   */
  shared?: boolean | null
  level?: string | null
}

/**
 * Sent unchanged as the request's parameters, so renaming a field here changes what the service
 * receives.
 */
export interface ActivitiesQuery {
  page?: number
  size?: number
  dateFrom?: DateKey
  dateTo?: DateKey
  activityType?: string
}

export interface SharedStamina {
  halfDailyLoads: HalfDailyLoad[]
  staminaScores: DailyStaminaScore[]
  timezone?: string | null
  age?: number | null
  firstActivityDate?: DateKey | null
}

/** An answer that is only a list counts as complete and shared. */
function activitiesIn(data: unknown): SharedActivities {
  // Read before the check below because both kinds of answer need it. A bare list of 3 activities
  // gives `total` 3 and leaves `shared` and `level` undefined; a record with 20 activities and
  // `total: 57` keeps 57. A record without a total gives 0, whatever the length of `content`.
  const content = listOf<TrainResultItem>(data)
  if (!isRecord(data)) return { content, total: content.length }
  const { total, shared, level }: Partial<SharedActivities> = data
  return { content, total: total ?? 0, shared, level }
}

/**
 * Spread into the options of the load and stamina requests, and passed alone for the best efforts.
 * The activity pages and the history of a single distance go without it and keep the usual
 * timeout.
 */
const slow = { timeout: 30_000 }

const member = (teamId: number, userId: number) => `/team/${teamId}/members/${userId}`
/**
 * Has no user id, unlike `member`: the team and the activity's id are enough to address it.
 */
const teamActivity = (teamId: number, id: number) => `/team/${teamId}/activities/${id}`

export const memberTrainingApi = {
  getTeamMemberProfile: (teamId: number, userId: number) =>
    get<SharedProfile>(`${member(teamId, userId)}/profile`),
  getTeamMemberActivities: (teamId: number, userId: number, query: ActivitiesQuery = {}) =>
    convertAnswer(get(`${member(teamId, userId)}/activities`, { params: query }), activitiesIn),
  getTeamMemberPlans: (teamId: number, userId: number) =>
    readList<TrainSet>(get(`${member(teamId, userId)}/plans`)),
  getTeamMemberLoadTrend: (teamId: number, userId: number, days: WeekRange) =>
    readRecord<LoadTrend>(get(`${member(teamId, userId)}/load-trend`, { params: days, ...slow }), {
      days: [],
    }),
  getMemberHalfDailyLoads: (teamId: number, userId: number, days: WeekRange) =>
    readList<HalfDailyLoad>(get(`${member(teamId, userId)}/half-daily-loads`, { params: days, ...slow })),
  // `SharedStamina` declares both lists as required, so both are named in the shape given to
  // `readRecord`. Keep it in step with `staminaInputs` below.
  getTeamMemberStaminaInputs: (teamId: number, userId: number, days: WeekRange) =>
    readRecord<SharedStamina>(get(`${member(teamId, userId)}/stamina-inputs`, { params: days, ...slow }), {
      halfDailyLoads: [],
      staminaScores: [],
    }),
  getTeamMemberBestEfforts: (teamId: number, userId: number) =>
    readRecord<BestEffortsData>(get(`${member(teamId, userId)}/best-efforts`, slow), { distances: [] }),
  // The distance is part of the path here: for 5000 it ends in `/best-efforts/5000/history`.
  getTeamMemberBestEffortHistory: (teamId: number, userId: number, distanceM: number, days: WeekRange) =>
    readList<BestEffort>(
      get(`${member(teamId, userId)}/best-efforts/${distanceM}/history`, { params: days }),
    ),

  getTeamMemberActivityDetail: (teamId: number, id: number, options?: RequestOptions) =>
    get<TrainResultItem>(teamActivity(teamId, id), options),
  getTeamMemberActivityProofs: (teamId: number, id: number) =>
    readList<TrainProof>(get(`${teamActivity(teamId, id)}/proofs`)),
  getTeamMemberActivityNotes: (teamId: number, id: number) =>
    readList<TrainNote>(get(`${teamActivity(teamId, id)}/notes`)),
}

const friend = (userId: number) => `/friends/${userId}`

export const friendTrainingApi = {
  trainingProfile: (userId: number) => get<SharedProfile>(`${friend(userId)}/training-profile`),
  // Uses the same converter as the team's activities, so the rules for a missing total or a bare
  // list hold here too.
  activities: (userId: number, query: ActivitiesQuery = {}) =>
    convertAnswer(get(`${friend(userId)}/activities`, { params: query }), activitiesIn),
  loadTrend: (userId: number, days: WeekRange) =>
    readRecord<LoadTrend>(get(`${friend(userId)}/load-trend`, { params: days, ...slow }), { days: [] }),
  halfDailyLoads: (userId: number, days: WeekRange) =>
    readList<HalfDailyLoad>(get(`${friend(userId)}/half-daily-loads`, { params: days, ...slow })),
  staminaInputs: (userId: number, days: WeekRange) =>
    readRecord<SharedStamina>(get(`${friend(userId)}/stamina-inputs`, { params: days, ...slow }), {
      halfDailyLoads: [],
      staminaScores: [],
    }),
  bestEfforts: (userId: number) =>
    readRecord<BestEffortsData>(get(`${friend(userId)}/best-efforts`, slow), { distances: [] }),
  // Unlike the team's request, this one sends the distance as a parameter, next to the fields of
  // `days`.
  bestEffortHistory: (userId: number, distanceM: number, days: WeekRange) =>
    readList<BestEffort>(get(`${friend(userId)}/best-efforts/history`, { params: { distanceM, ...days } })),

  // The path needs the friend's id as well as the activity's, whereas the team's counterpart takes
  // the team's id instead.
  trainingActivityDetail: (userId: number, id: number, options?: RequestOptions) =>
    get<TrainResultItem>(`${friend(userId)}/activities/${id}`, options),
  activityProofs: (userId: number, id: number) =>
    readList<TrainProof>(get(`${friend(userId)}/activities/${id}/proofs`)),
  activityNotes: (userId: number, id: number) =>
    readList<TrainNote>(get(`${friend(userId)}/activities/${id}/notes`)),
}
