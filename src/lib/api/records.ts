/** What the service stores of training: planned sessions, finished activities, and both for a range of days. */

import type { DateKey } from '../time'
import type { PlanAuxiliaryItem, PlanCoachNotes } from './plan-sessions'

export type IntensityZone = 'Z1' | 'Z2' | 'Z3' | 'Z4' | 'Z5' | 'Z6' | 'Z7'

/** A stored file; `objectAccessUrl` gives its address. */
export interface ObjectRef {
  objectName: string
  caseName: string
  accessKey: string
}

// ---- The workout of a planned session, a tree ----

export interface TaskTargetValue {
  targetType?: string
  /** ISO 8601, such as PT60S */
  duration?: string
  value?: number
  unit?: string
  /** How a load is counted */
  method?: unknown
  /** 0 in a free target */
  any?: number
  /** One set of an exercise, in older records */
  reps?: number
  seconds?: number
}

export interface TaskTrainingTarget {
  type?: string
  targetValue?: TaskTargetValue | number | null
  value?: number
  unit?: string
  duration?: string
  method?: unknown
  /** For an intensity, such as a pace */
  intensityValue?: TaskIntensityValue | null
  zone?: string
}

export interface TaskIntensityValue {
  intensityType?: string
  mode?: string
  zone?: string
  from?: number
  to?: number
  any?: number
}

/** A node with `children` is a group, any other a step. */
export interface TrainTaskNode {
  /** These two are for the editor, which removes them before the workout is stored. */
  id?: string
  structuralRoot?: boolean
  kind?: string
  name?: string | null
  description?: string | null
  repeatance?: number | null
  exerciseId?: string | number | null
  children?: TrainTaskNode[] | null
  targetType?: string | null
  targetValue?: TaskTargetValue | null
  trainingTargets?: TaskTrainingTarget[] | null
  intensityType?: string | null
  intensityValue?: TaskIntensityValue | null
  restSeconds?: number | null
  targetWeightKg?: number | null
}

// ---- Planned sessions ----

export interface TrainSetDetails {
  setType?: string | null
  activityType?: string | null
  conditioningKind?: string | null
  name?: string | null
  description?: string | null
  source?: string | null
  category?: string | null
  purpose?: string | null
  paceRange?: string | null
  slot?: string | null
  scheduledTime?: string | null
  location?: string | null
  openToTeamJoin?: boolean | null
  trainTask?: TrainTaskNode | null
  planAuxiliary?: PlanAuxiliaryItem[] | null
  planCoach?: PlanCoachNotes | null
  teamPlanGroups?: TeamPlanGroups | null
  trainingGroupId?: number | null
  trainingGroupName?: string | null
  raceGoalId?: string | number | null
  /** The plan to which the session belongs, and the session's week in it */
  planWeek?: number | null
  planTotalWeeks?: number | null
  planPhase?: string | null
  planRace?: string | null
  planRaceDate?: string | null
  planGoal?: string | null
  /** One of the week's sessions that matter most */
  planKeySession?: boolean | null
  planSkipped?: boolean | null
}

export interface TeamPlanVariant {
  id: string
  name: string
  details: TrainSetDetails
}

export interface TeamPlanGroups {
  variants?: TeamPlanVariant[]
  /** member id → variant id */
  assignments: Record<string, string>
}

/** What a member did for a team's session. */
export interface MemberPlanProgress {
  userId: number
  completionPercentage?: number | null
  /** The session as the member changed it */
  changedDetails?: TrainSetDetails | null
  /** Newest first */
  activityIds?: number[] | null
  earliestMatchedStart?: string | null
  distanceKm?: number | null
  load?: number | null
  /** The load of some of the activities is missing. */
  partialLoad?: boolean | null
  durationSeconds?: number | null
  loadBands?: Record<string, number | null> | null
}

/** The sums over `memberProgress`; null if nothing is known */
export interface MatchedTotals {
  distanceKm: number | null
  load: number | null
  partialLoad: boolean
}

/** A planned session, the runner's own or a team's. */
export interface TrainSet {
  id: number
  ownerId?: number | null
  teamId?: number | null
  ordinal?: number | null
  order?: number | null
  date: DateKey
  details?: TrainSetDetails | null
  completionPercentage?: number | null
  correspondingTrainResultId?: number | null
  engagedUsers?: number[] | null
  declinedUsers?: number[] | null
  /** Only for a team's session, and only if the request asks for it */
  memberProgress?: MemberPlanProgress[] | null
  matchedTotals?: MatchedTotals | null
  earliestMatchedStart?: string | null
  strengthPrescriptionVersion?: number | null
  createdAt?: string | null
}

// ---- Finished activities ----

/** One moment of an activity's track. */
export interface TrainSample {
  /** ISO text, or epoch seconds, milliseconds or nanoseconds */
  timestamp?: string | number | null
  heartRate?: number | null
  /** For runs, the steps of one leg per minute */
  cadence?: number | null
  /** m/s */
  enhancedSpeed?: number | null
  elevationMeters?: number | null
  /** metres since the start */
  distance?: number | null
  positionLatitude?: number | null
  positionLongitude?: number | null
  power?: number | null
}

export interface NativeMetrics {
  datePrecision?: string
  activityDate?: DateKey
  totalDistanceMeters?: number
  /** Seconds from the start */
  pauseIntervals?: { elapsedStartS: number | null; elapsedEndS: number }[]
  /** Each is set only if the activity was corrected in that way. */
  trim?: unknown
  lapCorrection?: unknown
  heartRateCorrection?: unknown
  /** The activities that were merged into this one */
  merge?: { trainResultIds?: number[] }
}

export interface TrainResult {
  id: number
  userId: number
  name?: string | null
  description?: string | null
  /** Start, as an ISO 8601 date-time; its first ten characters are the activity's day. */
  date: string
  activityType?: string | null
  activitySubType?: string | null
  visibility?: 'PRIVATE' | 'TEAM' | null
  entrySource?: string | null
  recordedVia?: string | null
  setType?: string | null
  createdAt?: string | null
  data?: TrainSample[] | null
  /** Read through `src/training/zones/segmentation`. */
  segmentation?: unknown
  nativeMetricsJson?: NativeMetrics | null
  manualDistanceKm?: number | null
  manualDurationSeconds?: number | null
  totalElevationGainMeters?: number | null
  totalElevationLossMeters?: number | null
  activeKilocalories?: number | null
  nameSource?: string | null
  nameGenerationStatus?: string | null
  correspondingTrainSetId?: number | null
  correspondingTeamTrainSetId?: number | null
  markedUnplanned?: boolean | null
  hasTimeSeries?: boolean | null
}

export interface ActivitySummary {
  /** km */
  distance?: number | null
  /** Moving and elapsed time, ISO 8601 durations. */
  exerciseTime?: string | null
  totalTime?: string | null
  /** km/h */
  avgSpeed?: number | null
  fastestKmSpeed?: number | null
  avgBPM?: number | null
  avgCadence?: number | null
  avgPower?: number | null
  caloricExpenditure?: number | null
  avgTrainLoad?: number | null
  relativeLoadScore?: number | null
  relativeLoadLevel?: string | null
  effortScore?: number | null
  /** How much of the planned session was done */
  completePercentage?: number | null
  dominantZone?: IntensityZone | null
  dominantPurpose?: string | null
  trainLoadMethod?: string | null
  trainLoadStatus?: string | null
  trainLoadThresholdSource?: string | null
  trainLoadSegmentationSource?: string | null
  avgElevationMeters?: number | null
  minElevationMeters?: number | null
  maxElevationMeters?: number | null
  /** Encoded polyline */
  routePolyline?: string | null
}

/** A stretch of an activity with its training-load zone; `segmentIds` are the segments that it covers. */
export interface LoadSegment {
  segmentationRevision?: string | null
  segmentation_revision?: string | null
  segmentIds?: string[] | null
  segment_ids?: string[] | null
  zone?: IntensityZone | null
  zoneName?: string | null
  /** In lower case, such as `activation` */
  trainingClass?: string | null
  trainingClassName?: string | null
  startDistanceM?: number | null
  endDistanceM?: number | null
  distanceM?: number | null
  durationS?: number | null
  trainLoad?: number | null
  paceSecPerKm?: number | null
  /** The grade-adjusted pace; only valid if `gradeAdjustmentStatus` is `applied` */
  equivalentPaceSecPerKm?: number | null
  gradeAdjustmentStatus?: string | null
  /** The share of the stretch whose slope is known */
  gradeCoverage?: number | null
}

/**
 * An activity as the service sends it. Long lists may lack `trainingLoadSegments`, and all lists lack `loadProfile`.
 */
export interface TrainResultItem {
  trainResult: TrainResult
  summary?: ActivitySummary | null
  trainingLoadSegments?: LoadSegment[] | null
  loadProfile?: Record<string, unknown> | null
}

export interface ScheduleData {
  soloTrainSets: TrainSet[]
  teamTrainSets: TrainSet[]
  trainResults: TrainResultItem[]
}
