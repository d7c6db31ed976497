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
export const SURELY_SAME = 0.85
export const MAYBE_SAME = 0.5
/** Whoever has run more of a session than this isn't sent out for it again that day. */
export const ENOUGH_FOR_TODAY = 0.5

/** So much more makes it no other run, however short it was to be. */
const WAY_HOME_KM = 1

export const likeness = (a: number, b: number) => (a && b ? Math.min(a, b) / Math.max(a, b) : 0)

const isSameSport = (details: TrainSetDetails | null | undefined, { trainResult }: TrainResultItem) =>
  normalizeSportType(details?.activityType || 'RUN') === normalizeSportType(trainResult.activityType)

/** How much of a session was done, by distance or time; one that names neither was done by any. */
export function shareOf(details: TrainSetDetails | null | undefined, item: TrainResultItem): number {
  if (!isSameSport(details, item)) return 0
  const { km = 0, seconds = 0 } = trainTaskTotals(details?.trainTask) ?? {}
  if (km) {
    const ran = item.summary?.distance ?? 0
    return (ran > km ? Math.max(km, ran - WAY_HOME_KM) : ran) / km
  }
  return seconds ? parseDurationSeconds(item.summary?.exerciseTime) / seconds : 1
}

export const lengthFitOf = (details: TrainSetDetails | null | undefined, item: TrainResultItem): number =>
  likeness(1, shareOf(details, item))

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
