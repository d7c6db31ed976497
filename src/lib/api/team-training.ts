import { get } from '../requests/requests'
import type { WeekRange } from '../time'
import { readRecord } from './forms'
import type { TrainResultItem, TrainSet } from './records'
import { TRAINING_KEY } from './schedule'

/** Below `TRAINING_KEY`, because the runner's own training is part of the team's */
export const teamTrainingKey = (teamId: number, ...part: unknown[]) =>
  [TRAINING_KEY, 'team', teamId, ...part] as const

export interface TeamSchedule {
  teamTrainSets: TrainSet[]
  trainResults: TrainResultItem[]
}

const QUERY = '/team/schedule/query'

export const teamTrainingApi = {
  /** The team's sessions, and the members' activities as far as they share them */
  getTeamSchedule: (teamId: number, days: WeekRange) =>
    readRecord<TeamSchedule>(get(QUERY, { params: { teamId, ...days } }), {
      teamTrainSets: [],
      trainResults: [],
    }),
}
