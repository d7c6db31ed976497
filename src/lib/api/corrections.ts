import { get, post } from '../requests/requests'
import { readRecord } from './forms'

/** Corrections of a recorded activity. What the watch recorded is kept, so each correction can be reverted. */

// ---- Trimming ----

/** The part of an activity that is kept, in seconds since its start */
export interface TrimWindow {
  keepFromSeconds: number
  keepToSeconds: number
}

// ---- Laps ----

/** Reps of one distance, such as 6 × 400 m */
export interface LapRepGroup {
  distanceMeters: number
  count: number
}

/** One or more neighbouring laps, numbered from 1, and their true distance together; null keeps the recorded one. */
export interface LapGroup {
  lapNumbers: number[]
  distanceMeters: number | null
}

export type LapCorrectionMode = 'TOTAL' | 'SEGMENTS'

/** The true distance of the whole run, or of some laps. `sourceFingerprint` identifies the version of the laps. */
export interface LapCorrectionSpec {
  totalDistanceMeters?: number | null
  groups?: LapGroup[] | null
  /** Instead of `groups`: the laps in each list become one lap. */
  mergeGroups?: number[][] | null
  sourceFingerprint?: string | null
}

/** A lap that was run as one of the reps */
export interface LapRepMatch {
  lapNumber: number
  nominalMeters: number
  recordedMeters: number
  originalPaceSecPerKm?: number | null
  /** The true distance divided by the recorded one */
  factor: number
  /** The difference is so large that the runner should check it. */
  warning?: boolean | null
}

export interface LapRepMatching {
  matches: LapRepMatch[]
  /** The reps for which no lap was found */
  unmatched?: LapRepGroup[] | null
}

/** What a correction does to a lap, or to a group of laps */
interface LapChange {
  recordedMeters?: number | null
  /** The true distance divided by the recorded one */
  factor?: number | null
  originalPaceSecPerKm?: number | null
  correctedPaceSecPerKm?: number | null
  noop?: boolean | null
}

export interface LapCorrectionPreview {
  groups?: (LapGroup & LapChange)[] | null
  matches?: (LapChange & { lapNumber: number; nominalMeters: number })[] | null
  mergeGroups?: { lapNumbers: number[] }[] | null
  correctableLapCount?: number | null
  /** Laps that the runner must confirm */
  warningLapNumbers?: number[] | null
  /** The change of the whole run's distance */
  deltaMeters?: number | null
  /** Whether the curves can be corrected along with the laps */
  streamAligned?: boolean | null
  sourceFingerprint?: string | null
  /** False if the run doesn't seem to have been on a track */
  looksLikeTrack?: boolean | null
  lapExtentMeters?: number | null
}

/** Only the coach's corrections begin as drafts; others are applied at once. */
export type CorrectionStatus = 'DRAFT' | 'APPLIED' | 'REVERTED' | 'DISCARDED'

export interface LapCorrectionRecord {
  id: number
  trainResultId: number
  status?: CorrectionStatus
  spec?: LapCorrectionSpec | null
  preview?: LapCorrectionPreview | null
}

/** The distance and the times of a lap */
export interface MeasuredLap {
  totalDistanceMeters?: number | null
  totalTimerTimeSeconds?: number | null
  totalElapsedTimeSeconds?: number | null
  reportedDurationSeconds?: number | null
}

export interface LapCorrectionState {
  /** The laps without their correction */
  originalLaps?: MeasuredLap[] | null
  suggestedReps?: LapRepGroup[] | null
  /** PLANNED_SESSION; with any other value, the reps were recognised from the paces. */
  suggestionSource?: string | null
  /** What the suggestion would change */
  suggestedPreview?: LapCorrectionPreview | null
  /** Whether to offer the suggestion before the runner opens the editor */
  prominent?: boolean | null
  /** The mode of the correction in force */
  activeMode?: LapCorrectionMode | null
  applied?: LapCorrectionRecord | null
  totalDistanceMeters?: number | null
  sourceFingerprint?: string | null
}

interface Acknowledgement {
  acknowledgedTotalDistance: boolean
  acknowledgedLapNumbers: number[]
}

// ---- Heart rate ----

/** A stretch of a run, in seconds since its start */
export interface CorrectionWindow {
  fromSecond: number
  toSecond: number
  /** The same two times as text: 13:05 */
  from?: string | null
  to?: string | null
  /**
   * If the watch seems to have taken steps for heartbeats: the recorded heart rate, the step rate, and the usual heart
   * rate at this pace
   */
  heartRate?: number | null
  stepRate?: number | null
  referenceHeartRate?: number | null
}

export interface HeartRatePreview {
  avgBpmBefore?: number | null
  avgBpmAfter?: number | null
  maxBpmBefore?: number | null
  maxBpmAfter?: number | null
  windows?: CorrectionWindow[] | null
  laps?: { lapNumber: number; avgBpmBefore?: number | null; avgBpmAfter?: number | null }[] | null
  lapsUpdated?: boolean | null
  excludedSeconds?: number | null
}

export interface HeartRateCorrectionRecord {
  id: number
  trainResultId: number
  status?: CorrectionStatus
  preview?: HeartRatePreview | null
}

export interface HeartRateCorrectionState {
  eligible?: boolean | null
  applied?: boolean | null
  suspected?: CorrectionWindow[] | null
  suggestedPreview?: HeartRatePreview | null
}

/** Without `windows`, it corrects the parts that the service suspects. */
export interface HeartRateCorrection {
  windows?: Pick<CorrectionWindow, 'fromSecond' | 'toSecond'>[]
}

const GROUPS = { 'groups?': [{ lapNumbers: [] }] } as const
const PREVIEW = { ...GROUPS, 'mergeGroups?': [{ lapNumbers: [] }] } as const
const CORRECTION = { spec: GROUPS, preview: PREVIEW }

export const corrections = {
  getLapCorrectionState: (id: number) =>
    readRecord<LapCorrectionState>(get(`/statistic/train/${id}/lap-correction`), {
      suggestedPreview: PREVIEW,
      applied: CORRECTION,
    }),
  /** Which laps were run as these reps */
  matchLapReps: (id: number, reps: readonly LapRepGroup[]) =>
    readRecord<LapRepMatching>(post(`/statistic/train/${id}/lap-correction/preview`, { reps }), {
      matches: [],
    }),
  previewLapCorrection: (id: number, correction: LapCorrectionSpec) =>
    readRecord<LapCorrectionPreview>(
      post(`/statistic/train/${id}/lap-correction/preview`, correction),
      PREVIEW,
    ),
  applyLapCorrection: (id: number, correction: LapCorrectionSpec & Acknowledgement) =>
    readRecord<LapCorrectionRecord>(post(`/statistic/train/${id}/lap-corrections`, correction), CORRECTION),
  getLapCorrection: (correctionId: number) =>
    readRecord<LapCorrectionRecord>(get(`/statistic/train/lap-corrections/${correctionId}`), CORRECTION),
  applyLapCorrectionDraft: (correctionId: number, acknowledgedLapNumbers: number[] = []) =>
    readRecord<LapCorrectionRecord>(
      post(`/statistic/train/lap-corrections/${correctionId}/apply`, {
        acknowledgedLapNumbers,
      }),
      CORRECTION,
    ),
  revertLapCorrection: (correctionId: number) =>
    readRecord<LapCorrectionRecord>(
      post(`/statistic/train/lap-corrections/${correctionId}/revert`),
      CORRECTION,
    ),
  discardLapCorrection: (correctionId: number) =>
    readRecord<LapCorrectionRecord>(
      post(`/statistic/train/lap-corrections/${correctionId}/discard`),
      CORRECTION,
    ),

  getHeartRateCorrectionState: (id: number) =>
    get<HeartRateCorrectionState>(`/statistic/train/${id}/heart-rate-correction`),
  previewHeartRateCorrection: (id: number, correction: HeartRateCorrection = {}) =>
    post<HeartRatePreview>(`/statistic/train/${id}/heart-rate-correction/preview`, correction),
  applyHeartRateCorrection: (id: number, correction: HeartRateCorrection = {}) =>
    post<{ id: number }>(`/statistic/train/${id}/heart-rate-corrections`, correction),
  getHeartRateCorrection: (correctionId: number) =>
    get<HeartRateCorrectionRecord>(`/statistic/train/heart-rate-corrections/${correctionId}`),
  applyHeartRateCorrectionDraft: (correctionId: number) =>
    post<HeartRateCorrectionRecord>(`/statistic/train/heart-rate-corrections/${correctionId}/apply`),
  revertHeartRateCorrection: (correctionId: number) =>
    post<HeartRateCorrectionRecord>(`/statistic/train/heart-rate-corrections/${correctionId}/revert`),
  discardHeartRateCorrection: (correctionId: number) =>
    post<HeartRateCorrectionRecord>(`/statistic/train/heart-rate-corrections/${correctionId}/discard`),
}
