/*
 * Reads and edits the sessions that a team has planned, and lets members join them and write
 * notes. Sessions are queried by team and range of days; changing, joining or leaving one then
 * takes only the session's own id. Notes and matched records need the team's id too and share the
 * path from `planOf`.
 */
import { actingAs, backgroundOptions, get, put, post, remove } from '../requests/requests'
import type { WeekRange } from '../time'
import { readList, readRecord } from './forms'
import type { IntensityZone, TrainResultItem, TrainSet } from './records'
import { TRAINING_KEY } from './schedule'

/** Below `TRAINING_KEY`, because a team's sessions are shown with the members' runs */
export const teamPlansKey = (teamId: number, ...part: unknown[]) =>
  [TRAINING_KEY, 'team-plans', teamId, ...part] as const

/**
 * Has no list of results, because `days` asks the service to leave them out.
 */
interface TeamSchedule {
  teamTrainSets: TrainSet[]
}

/** The team's usual pace in a zone, in seconds per kilometre */
export interface TeamPaceDefault {
  zone: IntensityZone
  /**
   * The smaller number of the two, since these are seconds per kilometre: 4:30 is 270 and 5:00 is
   * 300.
   */
  fast: number
  slow: number
}
export type TeamPlanInput = Partial<TrainSet> & { paceDefaults?: TeamPaceDefault[] }

/** What a member says about one session */
export interface PlanNote {
  id: number
  authorName: string
  updatedAt: string
  body: string
  /** The viewer wrote it. */
  mine: boolean
}

/**
 * The parameters that both queries share. Each call makes a new object, to which
 * `getTeamCalendarPlans` adds its request for progress.
 */
const days = (teamId: number, { dateFrom, dateTo }: WeekRange) => ({
  teamId,
  dateFrom,
  dateTo,
  withResults: false,
})
const planOf = (teamId: number, planId: number) => `/team/${teamId}/schedule/trainset/${planId}`

export const teamScheduleApi = {
  getTeamTrainSets: (teamId: number, range: WeekRange) =>
    readRecord<TeamSchedule>(get('/team/schedule/query', { params: days(teamId, range) }), {
      teamTrainSets: [],
    }),
  /** The sessions with the members' progress */
  getTeamCalendarPlans: (teamId: number, range: WeekRange) =>
    readRecord<TeamSchedule>(
      get('/team/schedule/query', {
        params: { ...days(teamId, range), withPlanProgress: true },
      }),
      { teamTrainSets: [] },
    ),
  getTeamPlanMatchedRecords: (teamId: number, planId: number) =>
    readList<TrainResultItem>(get(`${planOf(teamId, planId)}/matched-records`, backgroundOptions)),
  getTeamPlanLocations: (teamId: number) =>
    readList<string>(get(`/team/${teamId}/schedule/locations`, backgroundOptions)),

  /** `fast` and `slow` are null if the team has no usual pace in this zone. */
  getPaceDefault: (teamId: number, zone: IntensityZone) =>
    get<{ fast: number | null; slow: number | null }>(`/team/${teamId}/schedule/pace-defaults`, {
      params: { zone },
      ...backgroundOptions,
    }),

  // `userId` goes into the request's options through `actingAs` and isn't part of the plan that is
  // sent.
  createTeamTrainSet: (plan: TeamPlanInput, userId?: number | null) =>
    post<TrainSet>('/team/schedule/trainset', plan, actingAs(userId)),
  updateTeamTrainSet: (id: number, plan: TeamPlanInput, userId?: number | null) =>
    put<TrainSet>(`/team/schedule/trainset/${id}`, plan, actingAs(userId)),
  deleteTeamTrainSet: (id: number) => remove(`/team/schedule/trainset/${id}`),

  joinTeamTrainSet: (id: number) => put<TrainSet>(`/team/trainset/${id}/join`, {}),
  // With `fetch`, `keepalive` lets a request finish even if the page is closed right after it was
  // sent.
  leaveTeamTrainSet: (id: number) =>
    put<TrainSet>(`/team/trainset/${id}/leave`, undefined, { keepalive: true }),
  // The member is named in the body, so the choice isn't tied to whoever sends the request. Group
  // ids are texts here, unlike the numbers in a sign-up.
  selectTeamPlanGroup: (id: number, groupId: string, userId: number) =>
    put<TrainSet>(`/team/trainset/${id}/group`, { groupId, userId }),

  planNotes: (teamId: number, planId: number) => readList<PlanNote>(get(`${planOf(teamId, planId)}/notes`)),
  canWritePlanNote: (teamId: number, planId: number) =>
    get<boolean>(`${planOf(teamId, planId)}/notes/can-write`),
  // The path ends in `mine` and needs no note id, so the first save and later ones are the same
  // call.
  savePlanNote: (teamId: number, planId: number, body: string) =>
    put<PlanNote>(`${planOf(teamId, planId)}/notes/mine`, { body }),
  deletePlanNote: (teamId: number, planId: number) => remove(`${planOf(teamId, planId)}/notes/mine`),
}
