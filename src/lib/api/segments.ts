import type { DateKey } from '../time'
import { get } from '../requests/requests'

/** A named stretch of a real route, on which runners compare themselves. */
export interface TrainingSegment {
  id: number
  name: string
  activityType: string
  distanceMeters: number
  participantCount: number
  /** The team that it comes from */
  sourceTeamId?: number | null
}

/** One rep, this time and in the earlier session. */
export interface RepPair {
  /** From 1 */
  index: number
  thisSeconds: number
  thisHeartRate?: number | null
  previousSeconds: number
  previousHeartRate?: number | null
}

/** An interval session beside the last one with the same reps at the same place. */
export interface RepComparison {
  /** Both were on the same running track. */
  track: boolean
  repDistanceMeters?: number | null
  previousDate: DateKey
  pairs: RepPair[]
  /** How many reps were faster this time */
  fasterCount: number
}

export const trainingSegmentApi = {
  list: (teamId?: number | null) =>
    get<TrainingSegment[]>('/segments', { params: { teamId: teamId ?? undefined } }),
  /** Null when there is nothing to compare with. */
  repCompare: (trainResultId: number) =>
    get<RepComparison | null>('/segments/rep-compare', { params: { trainResultId }, timeout: 30_000 }),
}
