/*
 * Logs strength sessions and reads back summaries and past records for a number of days. A draft
 * is tied to its log by `draftId`: `log` sends it, and `draftStatus` can ask for it later if the
 * outcome is unknown. Reading calls name the lists that an answer must have, so that screens can
 * go through them.
 */
import type { DateKey } from '../time'
import { backgroundOptions, get, post } from '../requests/requests'
import { readList, readRecord } from './forms'
import { TRAINING_KEY } from './schedule'

export interface StrengthSet {
  /**
   * Each measure can be null on its own, so a sum such as weight times reps has to handle sets
   * that lack one of them.
   */
  weightKg: number | null
  reps: number | null
  rpe: number | null
  durationSec: number | null
  restSec: number | null
  distanceM: number | null
  rounds: number | null
}

export interface LoggedExercise {
  exerciseId: string | null
  name: string
  nameZh: string | null
  target: string | null
  bodyPart: string | null
  equipment: string | null
  sets: StrengthSet[]
}

export interface StrengthLogPayload {
  /** The same draft is never logged twice. */
  draftId: string
  correspondingTrainSetId?: number
  date: DateKey
  startTime: string | null
  title: string
  kind: string
  durationMin: number
  rpe: number
  note: string | null
  exercises: LoggedExercise[]
}

export interface StrengthSummary {
  sessionCount: number
  totalSets: number
  totalVolumeKg: number
  topE1rm: { name: string; e1rmKg: number }[]
  flags: (string | { code: string; message: string })[]
}

export interface StrengthRecord {
  /** The activity that holds the sets */
  trainResultId: number
  date: DateKey
  kind: string
  title: string
  totalSets: number
  volumeKg: number
  exercises: LoggedExercise[]
}

/** Below `TRAINING_KEY`, because these figures and records depend on the runner's training */
export const strengthKeys = {
  summary: [TRAINING_KEY, 'strength', 'summary'] as const,
  // `days` is part of the key, so a list for 28 days and one for 90 are kept apart.
  records: (days: number) => [TRAINING_KEY, 'strength', 'records', days] as const,
}

const FOUR_WEEKS = 28

export const strengthConditioningApi = {
  // Both fields of the answer are optional, so callers must manage without a `trainResultId`.
  log: (entry: StrengthLogPayload) =>
    post<{ trainResultId?: number; alreadyThere?: boolean }>('/strength/log', entry, backgroundOptions),
  summary: (days = FOUR_WEEKS) =>
    readRecord<StrengthSummary>(get('/strength/summary', { params: { days } }), { topE1rm: [], flags: [] }),
  // The lists are named at two depths: `exercises` in a record and `sets` in each exercise.
  records: (days = FOUR_WEEKS) =>
    readList<StrengthRecord>(get('/strength/records', { params: { days } }), { exercises: [{ sets: [] }] }),
  /** Whether the draft with this id has been logged */
  draftStatus: (draftId: string) =>
    get<{ recorded: boolean; trainResultId: number | null }>('/strength/draft-status', {
      params: { draftId },
    }),
}
