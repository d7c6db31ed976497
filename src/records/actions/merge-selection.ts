import { computed, shallowRef } from 'vue'
import { type NativeMetrics } from '@/lib/api/records'
import { trimmedText } from '@/lib/checks'
import { parseDurationSeconds } from '@/lib/durations'
import { isDateOnlyRecord } from '@/training/entries/activity-entries'
import type { ActivityEntry } from '@/training/entries/entries'

/** Which activities can be merged into one, such as a workout that the watch recorded in pieces */

const MAX_PARTS = 6
const LARGEST_OVERLAP_MS = 5000
const LONGEST_GAP_MS = 3 * 3_600_000

const metricsOf = ({ raw }: ActivityEntry): NativeMetrics => raw.trainResult.nativeMetricsJson ?? {}

/** False if it was entered by hand, lacks samples or a time of day, or had its laps or heart rate corrected */
export function canBeMerged(activity: ActivityEntry): boolean {
  const { trainResult } = activity.raw
  const { lapCorrection, heartRateCorrection } = metricsOf(activity)
  return (
    trainResult.entrySource !== 'MANUAL' &&
    trainResult.hasTimeSeries !== false &&
    !isDateOnlyRecord(trainResult) &&
    !lapCorrection &&
    !heartRateCorrection
  )
}

export const isMerged = (activity: ActivityEntry): boolean => Boolean(metricsOf(activity).merge)

function isSameSport(a: ActivityEntry, b: ActivityEntry): boolean {
  if (a.activityType !== b.activityType) return false
  const ownName = ({ raw }: ActivityEntry) => trimmedText(raw.trainResult.activityType).toLowerCase()
  return a.activityType !== 'OTHER' || ownName(a) === ownName(b)
}

function timeOf({ startedAt, durationSeconds, raw }: ActivityEntry) {
  const seconds = parseDurationSeconds(raw.summary?.totalTime) || durationSeconds || 0
  return { start: startedAt, end: startedAt + seconds * 1000 }
}

/** Whether an activity fits those that are chosen; false before a first one is chosen */
export function canJoinMerge(chosen: readonly ActivityEntry[], candidate: ActivityEntry): boolean {
  const [first] = chosen
  if (!first) return false
  if (chosen.some(({ id }) => id === candidate.id)) return true
  if (chosen.length >= MAX_PARTS || !canBeMerged(candidate) || !isSameSport(first, candidate)) return false

  const { start, end } = timeOf(candidate)
  const times = chosen.map(timeOf)
  const overlaps = times.some(
    (time) => Math.min(time.end, end) - Math.max(time.start, start) > LARGEST_OVERLAP_MS,
  )
  const earliest = Math.min(...times.map((time) => time.start))
  const latest = Math.max(...times.map((time) => time.end))
  return !overlaps && Math.max(start - latest, earliest - end) <= LONGEST_GAP_MS
}

/** What the runner is about to merge, in the order chosen. The first activity can't be removed. */
export function createMergeSelection() {
  const chosen = shallowRef<readonly ActivityEntry[]>([])
  const isChosen = ({ id }: ActivityEntry) => chosen.value.some((activity) => activity.id === id)

  return {
    chosen,
    isActive: computed(() => chosen.value.length > 0),
    isChosen,
    canJoin: (activity: ActivityEntry) => canJoinMerge(chosen.value, activity),
    start(activity: ActivityEntry) {
      chosen.value = [activity]
    },
    toggle(activity: ActivityEntry) {
      if (activity.id === chosen.value[0]?.id) return
      if (isChosen(activity)) chosen.value = chosen.value.filter(({ id }) => id !== activity.id)
      else if (canJoinMerge(chosen.value, activity)) chosen.value = [...chosen.value, activity]
    },
    cancel() {
      chosen.value = []
    },
  }
}
