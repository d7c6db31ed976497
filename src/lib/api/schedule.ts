import type { ObjectRef, ScheduleData, TrainResult, TrainResultItem, TrainSet } from './records'
import type { DateKey, WeekRange } from '../time'
import { actingAs, background, get, patch, post, put, remove, upload } from './requests'

export interface ScheduleRange {
  dateFrom: DateKey
  dateTo: DateKey
  userId: number
  userID?: number
}

/** The secret part of the calendar subscription's address; null when there is none. */
interface CalendarFeed {
  token?: string | null
}

export interface TrainProof {
  id: number
  proofObject: ObjectRef
  description?: string | null
  /** From 0 */
  ordinal: number
}

/** A moment of an activity that the runner annotated. */
export interface TrainNote {
  id: number
  /** Since the activity's start */
  offsetSeconds: number
  note?: string | null
  metrics?: { label: string; value: number }[] | null
}

/** One day of the load trend; what isn't known is missing. */
export interface LoadTrendDay {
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
  aerobicBaseLoad?: number | null
  thresholdLoad?: number | null
  severeDomainLoad?: number | null
  speedActivationLoad?: number | null
  sprintNeuromuscularLoad?: number | null
  /** The activities that made up the day's intensity */
  intensityContributions?: { activityId: number }[] | null
}

export interface LoadTrend {
  days: LoadTrendDay[]
  /** The newest days are still being summed up: they count from `computedThrough` on as unknown. */
  stale?: boolean | null
  computedThrough?: string | null
}

/** Lists of an activity's photos and notes */
export interface ContentList<T> {
  content?: T[] | null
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

  querySchedule: (range: ScheduleRange) => get<ScheduleData>('/schedule/query', { params: range }),
  getHalfDailyLoads: (dateFrom: DateKey, dateTo: DateKey) =>
    get('/schedule/half-daily-loads', { params: { dateFrom, dateTo }, ...longAnswer }),
  getDailyStaminaScores: (dateFrom: DateKey, dateTo: DateKey) =>
    get('/schedule/stamina', { params: { dateFrom, dateTo }, ...longAnswer, ...background }),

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
  /** Which of these sessions and proposals still exist. */
  removalRemaining: (trainSetIds: number[], proposalIds: number[]) =>
    post<{ trainSetIds: number[]; proposalIds: number[] }>('/schedule/removal/remaining', {
      trainSetIds,
      proposalIds,
    }),
}

const activities = {
  exportTrainData: (range: ScheduleRange) => get('/statistic/train/export', { params: range }),
  getTrainResultById: (id: number) => get<TrainResultItem>(`/statistic/train/${id}`),
  getActivityCoverage: () =>
    get<{ firstActivityDate?: DateKey | null; lastActivityDate?: DateKey | null }>(
      '/statistic/train/coverage',
    ),
  getBestEfforts: (options: { background?: boolean } = {}) =>
    get('/statistic/best-efforts', { ...longAnswer, ...(options.background && background) }),
  getRaceEquivalents: (distanceM: number, seconds: number) =>
    get('/statistic/race-equivalents', { params: { distanceM, seconds }, ...background }),
  getBestEffortHistory: (distanceM: number, dateFrom: DateKey, dateTo: DateKey) =>
    get(`/statistic/best-efforts/${distanceM}/history`, { params: { dateFrom, dateTo } }),
  getTrainingLoadTrend: (dateFrom: DateKey, dateTo: DateKey) =>
    get<LoadTrend>('/statistic/train/load-trend', { params: { dateFrom, dateTo }, ...longAnswer }),

  updateTrainResultVisibility: (id: number, visibility: TrainResult['visibility']) =>
    patch(`/statistic/train/${id}/visibility`, { visibility }),
  updateTrainResultName: (id: number, name: string) =>
    patch<TrainResultItem>(`/statistic/train/${id}/name`, { name }),
  regenerateTrainResultName: (id: number) => post(`/statistic/train/${id}/name/regenerate`),
  updateTrainSegmentRole: (
    id: number,
    change: { segmentId: string; segmentationRevision: string | null; role: string | null },
  ) => put(`/statistic/train/${id}/segment-role`, change),
  deleteTrainData: (id: number) => remove(`/statistic/train/${id}`),
  mergeTrainData: (ids: number[]) => post<TrainResultItem>('/statistic/train/merge', { ids }),
  unmergeTrainData: (id: number) => post<TrainResultItem[]>(`/statistic/train/${id}/unmerge`),
  trimTrainData: (id: number, trim: object) => post(`/statistic/train/${id}/trim`, trim),
  untrimTrainData: (id: number) => post(`/statistic/train/${id}/untrim`),
  createManualTrainData: (entry: object) => post<TrainResultItem>('/statistic/train/manual', entry),
}

/** Laps and heart rates that the runner sets right. A correction can also be a draft of the coach. */
const corrections = {
  getLapCorrectionState: (id: number) => get(`/statistic/train/${id}/lap-correction`),
  previewLapCorrection: (id: number, correction: object) =>
    post(`/statistic/train/${id}/lap-correction/preview`, correction),
  applyLapCorrection: (id: number, correction: object) =>
    post(`/statistic/train/${id}/lap-corrections`, correction),
  getLapCorrection: (correctionId: number) => get(`/statistic/train/lap-corrections/${correctionId}`),
  applyLapCorrectionDraft: (correctionId: number, acknowledgedLapNumbers: number[] = []) =>
    post(`/statistic/train/lap-corrections/${correctionId}/apply`, { acknowledgedLapNumbers }),
  revertLapCorrection: (correctionId: number) =>
    post(`/statistic/train/lap-corrections/${correctionId}/revert`),
  discardLapCorrection: (correctionId: number) =>
    post(`/statistic/train/lap-corrections/${correctionId}/discard`),

  getHeartRateCorrectionState: (id: number) => get(`/statistic/train/${id}/heart-rate-correction`),
  previewHeartRateCorrection: (id: number, correction: object = {}) =>
    post(`/statistic/train/${id}/heart-rate-correction/preview`, correction),
  applyHeartRateCorrection: (id: number, correction: object = {}) =>
    post(`/statistic/train/${id}/heart-rate-corrections`, correction),
  getHeartRateCorrection: (correctionId: number) =>
    get(`/statistic/train/heart-rate-corrections/${correctionId}`),
  applyHeartRateCorrectionDraft: (correctionId: number) =>
    post(`/statistic/train/heart-rate-corrections/${correctionId}/apply`),
  revertHeartRateCorrection: (correctionId: number) =>
    post(`/statistic/train/heart-rate-corrections/${correctionId}/revert`),
  discardHeartRateCorrection: (correctionId: number) =>
    post(`/statistic/train/heart-rate-corrections/${correctionId}/discard`),
}

const filesAndNotes = {
  listTrainProofs: (id: number) => get<ContentList<TrainProof>>(`/statistic/train/${id}/proofs`),
  uploadTrainProof(id: number, file: File, description?: string) {
    const form = fileForm(file)
    if (description) form.append('description', description)
    return upload<TrainProof>(`/statistic/train/${id}/proofs`, form)
  },
  deleteTrainProof: (proofId: number) => remove(`/statistic/train/proofs/${proofId}`),

  listTrainNotes: (id: number) => get<ContentList<TrainNote>>(`/statistic/train/${id}/notes`),
  createTrainNote: (id: number, note: Omit<TrainNote, 'id'>) =>
    post<TrainNote>(`/statistic/train/${id}/notes`, note),
  updateTrainNote: (noteId: number, note: Omit<TrainNote, 'id'>) =>
    put<TrainNote>(`/statistic/train/notes/${noteId}`, note),
  deleteTrainNote: (noteId: number) => remove(`/statistic/train/notes/${noteId}`),
}

/** Where everything that is read of a runner's training is held; a change of training has it read again. */
export const TRAINING = 'training'
export const trainingKeys = {
  weeks: ({ dateFrom, dateTo }: WeekRange) => [TRAINING, 'weeks', dateFrom, dateTo] as const,
  activity: (id: number | null, ...part: string[]) => [TRAINING, 'activity', id, ...part] as const,
  match: (activityId: number | null) => [TRAINING, 'match', activityId] as const,
}

/** Planned sessions and finished activities. */
export const scheduleApi = { ...sessions, ...activities, ...corrections, ...filesAndNotes }
