import { readList, readRecord } from './forms'
import type { ObjectRef, ScheduleData, TrainResult, TrainResultItem, TrainSet } from './records'
import type { DateKey, WeekRange } from '../time'
import { corrections, type TrimWindow } from './corrections'
import type { RequestOptions } from '../requests/http'
import { actingAs, backgroundOptions, get, patch, post, put, remove, upload } from '../requests/requests'

interface ScheduleRange {
  dateFrom: DateKey
  dateTo: DateKey
  userId: number
  userID?: number
}

interface CalendarFeed {
  /** The secret part of the calendar subscription's address; null if the subscription is off */
  token?: string | null
}

export interface TrainProof {
  id: number
  proofObject: ObjectRef
  description?: string | null
  /** From 0 */
  ordinal: number
}

/** What a runner noted about one moment of an activity */
export interface TrainNote {
  id: number
  /** Since the activity's start */
  offsetSeconds: number
  note?: string | null
  metrics?: { label: string; value: number }[] | null
}

/** Training load by intensity */
export interface LoadsByBand {
  aerobicBaseLoad?: number | null
  thresholdLoad?: number | null
  severeDomainLoad?: number | null
  speedActivationLoad?: number | null
  sprintNeuromuscularLoad?: number | null
}

/** One day of the load trend. On days without records, `coverageStatus` tells rest from missing data. */
export interface LoadTrendDay extends LoadsByBand {
  date: DateKey
  coverageStatus?: string | null
  activityCount?: number | null
  volumeKm?: number | null
  movingTimeMin?: number | null
  dailyLoad?: number | null
  dominantPurpose?: string | null
  loadRatio?: number | null
  ratioUnavailableReason?: string | null
  acuteDailyLoad7d?: number | null
  baselineDailyLoad21d?: number | null
  /** For each intensity, the load of the last seven days in relation to the usual one */
  axisRatios?: Partial<Record<string, number | null>> | null
  /** The loads of each activity on this day */
  intensityContributions?: (LoadsByBand & { activityId: number })[] | null
}

export interface LoadTrend {
  days: LoadTrendDay[]
  /** The newest days are still being calculated: after `computedThrough` they are unknown. */
  stale?: boolean | null
  computedThrough?: string | null
  /** `failed` if the days couldn't be calculated */
  rollupStatus?: string | null
  /** How many more days are needed for a baseline */
  warmupDaysRemaining?: number | null
}

/** The training load of each half of a day; days without training are missing. */
export interface HalfDailyLoad {
  date: DateKey
  morning?: number | null
  afternoon?: number | null
  /** Some training in this half has no load that could be added. */
  morningUnknown?: boolean | null
  afternoonUnknown?: boolean | null
}

/** How much stamina the runner has left on a day, as the service estimates it; at most 100 */
export interface DailyStaminaScore {
  date: DateKey
  /** Null if too little is known */
  score: number | null
  calibrating?: boolean | null
  /** In points, above and below the score */
  bandHalfWidth?: number | null
  confidenceLevel?: string | null
  /** What changed the score: 64±4：昨日有氧跑 12.2 公里 -7，夜间恢复 +5 */
  ledgerSummary?: string | null
}

/** The days of the runner's first and last activity, of any sport */
export interface ActivityCoverage {
  firstActivityDate?: DateKey | null
  lastActivityDate?: DateKey | null
}

/** The best time over a distance within a run, or one that the runner entered */
export interface BestEffort {
  distanceM: number
  elapsedSeconds: number
  /** When the run began; it may be missing for a time that the runner entered. */
  date?: string | null
  /** The activity with this time; null if there is none */
  trainResultId: number | null
  /** The name of that activity */
  name?: string | null
  /** `PROFILE` for a time that the runner entered in the training profile */
  source?: string | null
  /** The distance of the run from which the time comes; if it is shorter than `distanceM`, the time is estimated. */
  sourceDistanceM?: number | null
  /** YYYY-MM, for a time from the profile */
  profileDate?: string | null
}

export interface DistanceEfforts {
  distanceM: number
  /** The best ever */
  best: BestEffort | null
  /** The best of the last `recentDays` */
  recent: BestEffort | null
}

export interface BestEffortsData {
  /** False while the service is still searching new runs */
  complete: boolean
  recentDays?: number | null
  distances: DistanceEfforts[]
}

/** From the slowest to the fastest */
export type DanielsZone = 'easy' | 'marathon' | 'threshold' | 'interval' | 'repetition'

/** What a race time corresponds to over other distances, and the training paces that go with it */
export interface RaceEquivalents {
  vdot: number
  input: { distance: string; time: string }
  /** `reliability` contains 上限 if the distance is much shorter or longer than that of `input`. */
  equivalents: { distance: string; daniels: string; reliability?: string | null }[]
  repTimes: Partial<Record<DanielsZone, { distance: string; time: string }[]>>
  lap400: Partial<Record<DanielsZone, string>>
  danielsTrainingPaces: Partial<Record<DanielsZone, string>>
  /** Each text begins with the zone's letter and name. */
  zoneGuide: Partial<Record<DanielsZone, string>>
}

const longAnswer = { timeout: 30_000 }

const fileForm = (file: File) => {
  const form = new FormData()
  form.append('file', file)
  return form
}

const sessions = {
  getCalendarFeed: () => get<CalendarFeed>('/schedule/calendar-feed'),
  resetCalendarFeed: () => post<CalendarFeed>('/schedule/calendar-feed'),
  disableCalendarFeed: () => remove('/schedule/calendar-feed'),

  querySchedule: (range: ScheduleRange) =>
    readRecord<ScheduleData>(get('/schedule/query', { params: range }), {
      soloTrainSets: [],
      teamTrainSets: [],
      trainResults: [],
    }),
  getHalfDailyLoads: (dateFrom: DateKey, dateTo: DateKey) =>
    readList<HalfDailyLoad>(
      get('/schedule/half-daily-loads', { params: { dateFrom, dateTo }, ...longAnswer }),
    ),
  getDailyStaminaScores: (dateFrom: DateKey, dateTo: DateKey) =>
    readList<DailyStaminaScore>(
      get('/schedule/stamina', {
        params: { dateFrom, dateTo },
        ...longAnswer,
        ...backgroundOptions,
      }),
    ),

  /** Links finished activities with a planned session. */
  matchTrainTaskWithRecords: (
    soloTrainSetId: number | null,
    trainResultsIds: number[],
    userId?: number | null,
    teamTrainSetId?: number | null,
  ) => put('/schedule/', { soloTrainSetId, teamTrainSetId, trainResultsIds }, actingAs(userId)),
  unmatchTrainTaskWithRecords: (soloTrainSetId: number, trainResultsIds: number[], userId?: number | null) =>
    remove('/schedule/match', { data: { soloTrainSetId, trainResultsIds }, params: { userID: userId } }),

  createTrainSet: (trainSet: Partial<TrainSet>, userId?: number | null) =>
    post<TrainSet>('/schedule/trainset', trainSet, actingAs(userId)),
  updateTrainSet: (id: number, trainSet: Partial<TrainSet>, userId?: number | null) =>
    put<TrainSet>(`/schedule/trainset/${id}`, trainSet, actingAs(userId)),
  deleteTrainSet: (id: number, userId?: number | null) =>
    remove(`/schedule/trainset/${id}`, actingAs(userId)),
  deleteTrainSets: (ids: number[]) => post('/schedule/trainset/batch-delete', { ids }),
  /** Returns which of these sessions and proposals still exist. */
  removalRemaining: (trainSetIds: number[], proposalIds: number[]) =>
    readRecord<{ trainSetIds: number[]; proposalIds: number[] }>(
      post('/schedule/removal/remaining', {
        trainSetIds,
        proposalIds,
      }),
      { trainSetIds: [], proposalIds: [] },
    ),
}

const activities = {
  /** With laps and their loads, which `querySchedule` leaves out if there are many activities */
  exportTrainData: (range: ScheduleRange) =>
    readList<TrainResultItem>(get('/statistic/train/export', { params: range, ...longAnswer })),
  getTrainResultById: (id: number, options?: RequestOptions) =>
    get<TrainResultItem>(`/statistic/train/${id}`, options),
  getActivityCoverage: () => get<ActivityCoverage>('/statistic/train/coverage'),
  getBestEfforts: () =>
    readRecord<BestEffortsData>(get('/statistic/best-efforts', longAnswer), { distances: [] }),
  getRaceEquivalents: (distanceM: number, seconds: number) =>
    readRecord<RaceEquivalents>(
      get('/statistic/race-equivalents', { params: { distanceM, seconds }, ...backgroundOptions }),
      { equivalents: [] },
    ),
  getBestEffortHistory: (distanceM: number, dateFrom: DateKey, dateTo: DateKey) =>
    readList<BestEffort>(
      get(`/statistic/best-efforts/${distanceM}/history`, { params: { dateFrom, dateTo } }),
    ),
  getTrainingLoadTrend: (dateFrom: DateKey, dateTo: DateKey) =>
    readRecord<LoadTrend>(
      get('/statistic/train/load-trend', { params: { dateFrom, dateTo }, ...longAnswer }),
      {
        days: [],
      },
    ),

  updateTrainResultVisibility: (id: number, visibility: TrainResult['visibility']) =>
    patch(`/statistic/train/${id}/visibility`, { visibility }),
  updateTrainResultName: (id: number, name: string) =>
    patch<TrainResultItem>(`/statistic/train/${id}/name`, { name }),
  regenerateTrainResultName: (id: number) => post(`/statistic/train/${id}/name/regenerate`),
  updateTrainSegmentRole: (
    id: number,
    change: { segmentId: string; segmentationRevision: string; role: string | null },
  ) => put<TrainResultItem | null>(`/statistic/train/${id}/segment-role`, change),
  deleteTrainData: (id: number) => remove(`/statistic/train/${id}`),
  mergeTrainData: (ids: number[]) => post<TrainResultItem>('/statistic/train/merge', { ids }),
  unmergeTrainData: (id: number) => post<TrainResultItem[] | null>(`/statistic/train/${id}/unmerge`),
  trimTrainData: (id: number, trim: TrimWindow) => post<TrainResultItem>(`/statistic/train/${id}/trim`, trim),
  untrimTrainData: (id: number) => post<TrainResultItem>(`/statistic/train/${id}/untrim`),
  createManualTrainData: (entry: object) => post<TrainResultItem>('/statistic/train/manual', entry),
}

const filesAndNotes = {
  listTrainProofs: (id: number) => readList<TrainProof>(get(`/statistic/train/${id}/proofs`)),
  uploadTrainProof(id: number, file: File, description?: string) {
    const form = fileForm(file)
    if (description) form.append('description', description)
    return upload<TrainProof>(`/statistic/train/${id}/proofs`, form)
  },
  deleteTrainProof: (proofId: number) => remove(`/statistic/train/proofs/${proofId}`),

  listTrainNotes: (id: number) => readList<TrainNote>(get(`/statistic/train/${id}/notes`)),
  createTrainNote: (id: number, note: Omit<TrainNote, 'id'>) =>
    post<TrainNote>(`/statistic/train/${id}/notes`, note),
  updateTrainNote: (noteId: number, note: Omit<TrainNote, 'id'>) =>
    put<TrainNote>(`/statistic/train/notes/${noteId}`, note),
  deleteTrainNote: (noteId: number) => remove(`/statistic/train/notes/${noteId}`),
}

/** What is cached below this key may change whenever training does. */
export const TRAINING_KEY = 'training'
export const trainingKeys = {
  weeks: ({ dateFrom, dateTo }: WeekRange) => [TRAINING_KEY, 'weeks', dateFrom, dateTo] as const,
  exported: ({ dateFrom, dateTo }: WeekRange) => [TRAINING_KEY, 'exported', dateFrom, dateTo] as const,
  activity: (id: number | null, ...part: string[]) => [TRAINING_KEY, 'activity', id, ...part] as const,
  match: (activityId: number | null) => [TRAINING_KEY, 'match', activityId] as const,
  coverage: [TRAINING_KEY, 'coverage'] as const,
  stamina: (dateFrom: DateKey, dateTo: DateKey) => [TRAINING_KEY, 'stamina', dateFrom, dateTo] as const,
  bestEfforts: [TRAINING_KEY, 'best-efforts'] as const,
  effortHistory: (distanceM: number) => [TRAINING_KEY, 'best-efforts', distanceM] as const,
}

/** Planned sessions and finished activities. */
export const scheduleApi = { ...sessions, ...activities, ...corrections, ...filesAndNotes }
