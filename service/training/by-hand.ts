/*
 * Checks activities that come without samples and adds them to a diary. `isManualEntry` narrows
 * unknown input to a `HandEntry`; `addManualActivity` then fixes the start time in the runner's
 * zone, takes the next id and stores the record through `addActivity`, which keeps the diary
 * sorted by date. `summaryOf` calculates the few figures that distance, duration and load allow.
 */
import type { ActivitySummary } from '../../src/lib/api/records.ts'
import { isDateKey } from '../../src/lib/time.ts'
import { isAtLeastZero } from '../../src/lib/checks.ts'
import { normalizeSportType } from '../../src/training/workout/sport.ts'
import { isoDuration, type Activity } from '../runs/activity.ts'
import { momentAt, offsetText, utcOffsetAt } from '../clock.ts'
import { addActivity, type Diary } from './diary.ts'

/** An activity without samples, such as one that the runner typed in */
interface HandEntry {
  /** With the time, in the runner's time zone: 2025-03-01T07:30 */
  date: string
  setType?: string
  activityType?: string
  name?: string
  description?: string
  activeKilocalories?: number
  distanceKm?: number
  durationSeconds?: number
  trainLoad?: number
}

/**
 * Seconds are optional, but the end is anchored, so a time with an offset or a trailing Z is
 * refused.
 */
const TIME_OF_DAY = /^T([01]\d|2[0-3]):[0-5]\d(:[0-5]\d)?$/

export function isManualEntry(entry: Record<string, unknown>): entry is Record<string, unknown> & HandEntry {
  const { date, setType, activityType, name, description } = entry
  const { activeKilocalories, distanceKm, durationSeconds, trainLoad } = entry
  const texts = [setType, activityType, name, description]
  const amounts = [activeKilocalories, distanceKm, durationSeconds, trainLoad]
  // A missing field is fine, but null is not: it is neither undefined nor a string.
  return (
    typeof date === 'string' &&
    isDateKey(date.slice(0, 10)) &&
    TIME_OF_DAY.test(date.slice(10)) &&
    texts.every((value) => value === undefined || typeof value === 'string') &&
    amounts.every((value) => value === undefined || isAtLeastZero(value))
  )
}

function summaryOf({
  activeKilocalories,
  distanceKm,
  durationSeconds,
  trainLoad,
}: HandEntry): ActivitySummary {
  // A duration of 0 counts as none, which also avoids dividing by it. 5 km in 1500 seconds gives 5
  // / (1500 / 3600) = 12 km/h. A load of 0, however, is a real value and is kept as 'manual',
  // because only undefined means that none was given.
  return {
    distance: distanceKm,
    ...(durationSeconds && { exerciseTime: isoDuration(Math.round(durationSeconds)) }),
    ...(distanceKm && durationSeconds && { avgSpeed: distanceKm / (durationSeconds / 3600) }),
    caloricExpenditure: activeKilocalories,
    ...(trainLoad === undefined
      ? { trainLoadStatus: 'not_applicable' }
      : { avgTrainLoad: trainLoad, trainLoadMethod: 'manual', trainLoadStatus: 'ok' }),
  }
}

export function addManualActivity(diary: Diary, entry: HandEntry): Activity {
  const { date, setType, activityType, name, description, activeKilocalories, distanceKm, durationSeconds } =
    entry
  // 2025-03-01T07:30 has 16 characters and gets its seconds here; with seconds it has 19 and stays
  // as it is.
  const reading = date.length < 19 ? `${date}:00` : date
  // The offset is looked up for the moment of the activity, not for today, since a zone's offset
  // may change during the year.
  const startsAt = reading + offsetText(utcOffsetAt(momentAt(reading, diary.zone), diary.zone))
  return addActivity(diary, {
    item: {
      trainResult: {
        id: diary.nextActivityId++,
        userId: diary.userId,
        name,
        description,
        date: startsAt,
        activityType: normalizeSportType(activityType),
        visibility: 'TEAM',
        entrySource: 'MANUAL',
        setType: setType === 'GROUP' ? 'GROUP' : 'SINGLE',
        manualDistanceKm: distanceKm,
        manualDurationSeconds: durationSeconds,
        activeKilocalories,
        hasTimeSeries: false,
      },
      summary: summaryOf(entry),
    },
    outings: [],
    bandLoads: [],
    bestTimes: [],
    usualLoad: null,
  })
}
