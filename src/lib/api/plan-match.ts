import { readList, readRecord } from './forms'
import type { TrainSetDetails } from './records'
import type { DateKey } from '../time'
import { backgroundOptions, get, post } from '../requests/requests'

export interface MatchPlan {
  id: number
  /** Only for a team's session */
  teamId?: number | null
  name?: string | null
  date: DateKey
  details?: TrainSetDetails | null
}

/** The planned session that an activity fulfilled, according to the service */
export interface ActivityPlanMatch {
  activityId: number
  /** Sent back with every action; the service refuses an outdated revision. */
  revision: string | number
  /** AUTO: needs no confirmation; REVIEW: must be confirmed; CHANGE: the run differs from the session */
  band: string
  basis?: string | null
  confirmed: boolean
  changed: boolean
  canChange: boolean
  notificationPending: boolean
  notificationKind?: string | null
  activityDate?: DateKey | null
  plan: MatchPlan | null
  /** After a change: the session as it was planned, and as the runner changed it. */
  originalPlan?: MatchPlan | null
  changedPlan?: MatchPlan | null
  alternatives: MatchPlan[]
}

export interface PlanMatchAction {
  action: string
  revision: ActivityPlanMatch['revision']
  planId?: number
  teamId?: number
  details?: TrainSetDetails
  afterReject?: boolean
}

export const activityPlanMatchApi = {
  get: (activityId: number) =>
    readRecord<ActivityPlanMatch | null>(
      get(`/statistic/train/${activityId}/plan-match`, backgroundOptions),
      {
        alternatives: [],
      },
    ),
  /** The matches that the runner should be asked about */
  pending: () =>
    readList<ActivityPlanMatch>(get('/statistic/train/plan-match/pending', backgroundOptions), {
      alternatives: [],
    }),
  act: (activityId: number, action: PlanMatchAction) =>
    readRecord<ActivityPlanMatch>(post(`/statistic/train/${activityId}/plan-match`, action), {
      alternatives: [],
    }),
}
