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

/** How well what was done fits what was planned, from 0 to 1. */

/** From here on it plainly was that session; below the second they have nothing in common. */
export const SAME = 0.85
export const ALIKE = 0.5

const likeness = (a: number, b: number) => (a && b ? Math.min(a, b) / Math.max(a, b) : 0)

export const isSameSport = (details: TrainSetDetails | null | undefined, { trainResult }: TrainResultItem) =>
  normalizeSportType(details?.activityType || 'RUN') === normalizeSportType(trainResult.activityType)

/** By distance or time; a session that names neither fits any. */
export function lengthFitOf(details: TrainSetDetails | null | undefined, item: TrainResultItem): number {
  if (!isSameSport(details, item)) return 0
  const { km = 0, seconds = 0 } = trainTaskTotals(details?.trainTask) ?? {}
  if (km) return likeness(km, item.summary?.distance ?? 0)
  return seconds ? likeness(seconds, parseDurationSeconds(item.summary?.exerciseTime)) : 1
}

/**
 * By repetitions where either has some, else by its length. Strides after an easy run make it no interval session, so
 * the watch needn't have marked them. One of strength is none the less for its length.
 */
export function fitOf(details: TrainSetDetails | null | undefined, item: TrainResultItem): number {
  if (!isSameSport(details, item)) return 0
  if (normalizeSportType(details?.activityType) === 'STRENGTH') return 1
  const task = details?.trainTask
  const block = singleRepeatBlock(task)
  const { reason, reps } = buildRepStructure(segmentationOf(item.trainResult))
  // What was written down by hand doesn't say how it was run.
  if (block && reason !== 'insufficient-data' && (reps.length > 1 || sessionFacts(details).reps)) {
    const km = taskDistanceKm(block.work)
    const kmRun = sumOf(reps.map(({ distanceM }) => distanceM)) / 1000
    return Math.min(likeness(block.repeats, reps.length), km ? likeness(block.repeats * km, kmRun) : 1)
  }
  if (reps.length > 1) return likeness(1, reps.length)
  return lengthFitOf(details, item)
}
