import type { TrainResultItem, TrainSetDetails } from '@/lib/api/records'
import { sumOf } from '@/lib/checks'
import { parseDurationSeconds } from '@/lib/durations'
import { sessionFacts } from '../session/facts'
import { normalizeSportType } from '../workout/sport'
import { taskDistanceKm } from '../workout/targets'
import { singleRepeatBlock } from '../workout/tree'
import { trainTaskTotals } from '../workout/walk'
import { buildRepStructure } from '../zones/reps'
import { segmentationOf } from '../zones/segmentation'

/** How well an activity fits a planned session. Scores are from 0 to 1. */

/** From a score of `CERTAIN_MATCH` on, the activity clearly was the session; below `POSSIBLE_MATCH`, clearly not. */
export const CERTAIN_MATCH = 0.85
export const POSSIBLE_MATCH = 0.5
/** Usually, a session counts as done if more than this share of it was done. */
export const ENOUGH_DONE_SHARE = 0.5

/** A run may be this much longer than its session, for the way home, and still fit in full. */
const WAY_HOME_KM = 1

export const likeness = (a: number, b: number) => (a && b ? Math.min(a, b) / Math.max(a, b) : 0)

const isSameSport = (details: TrainSetDetails | null | undefined, { trainResult }: TrainResultItem) =>
  normalizeSportType(details?.activityType || 'RUN') === normalizeSportType(trainResult.activityType)

/**
 * The share of a session that was done, by distance or time; can be more than 1. 0 for another sport, 1 if the session
 * names neither distance nor time.
 */
export function completedShareOf(details: TrainSetDetails | null | undefined, item: TrainResultItem): number {
  if (!isSameSport(details, item)) return 0
  const { km = 0, seconds = 0 } = trainTaskTotals(details?.trainTask) ?? {}
  if (km) {
    const ran = item.summary?.distance ?? 0
    return (ran > km ? Math.max(km, ran - WAY_HOME_KM) : ran) / km
  }
  return seconds ? parseDurationSeconds(item.summary?.exerciseTime) / seconds : 1
}

export const lengthMatchScoreOf = (
  details: TrainSetDetails | null | undefined,
  item: TrainResultItem,
): number => likeness(1, completedShareOf(details, item))

/**
 * Compares the repetitions if the session or the run has some, otherwise the length. Only a single block of repetitions
 * can be compared: sessions with several hardly fit a run with repetitions. Strides after an easy run needn't show in
 * the run's data. Any strength training fits a strength session, however long it was.
 */
export function matchScoreOf(details: TrainSetDetails | null | undefined, item: TrainResultItem): number {
  if (!isSameSport(details, item)) return 0
  if (normalizeSportType(details?.activityType) === 'STRENGTH') return 1
  const task = details?.trainTask
  const block = singleRepeatBlock(task)
  const { reason, reps } = buildRepStructure(segmentationOf(item.trainResult))
  // Some runs, such as those entered by hand, say nothing about repetitions.
  if (block && reason !== 'insufficient-data' && (reps.length > 1 || sessionFacts(details).reps)) {
    const km = taskDistanceKm(block.work)
    const kmRun = sumOf(reps.map(({ distanceM }) => distanceM)) / 1000
    return Math.min(likeness(block.repeats, reps.length), km ? likeness(block.repeats * km, kmRun) : 1)
  }
  if (reps.length > 1) return likeness(1, reps.length)
  return lengthMatchScoreOf(details, item)
}
