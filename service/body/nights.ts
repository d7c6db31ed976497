/*
 * Makes up a watch's measurements for a row of nights from the loads in a runner's diary. Each
 * night depends on how the day before compares with the average of the period.
 */
import { sumOf } from '../../src/lib/checks.ts'
import { shiftDateKey, weekdayIndex, type DateKey } from '../../src/lib/time.ts'
import { randomOn } from '../random.ts'
import type { Diary } from '../training/diary.ts'
import { dailyLoadsUntil } from '../training/loads.ts'

/** What a watch measures while a runner sleeps. A hard day affects the following night. */
export interface Night {
  /** The morning after the night */
  date: DateKey
  /** Hours */
  sleep: number
  /** Milliseconds */
  hrv: number
  /** Beats a minute */
  'resting-heart-rate': number
}

const WEEKEND = 5

export function nightsUntil(diary: Diary, last: DateKey, count: number): Night[] {
  // A runner without activities gets a resting heart rate of 56.
  const { restingHeartRate } = diary.activities.at(-1)?.outings[0]?.body ?? { restingHeartRate: 56 }
  // Begins a day before the first date, whose night needs that load: three nights until 10 June
  // read loads from 7 June.
  const days = dailyLoadsUntil(diary.activities, last, shiftDateKey(last, -count))
  const loads = new Map(days.map(({ date, load }) => [date, load]))
  const dates = Array.from({ length: count }, (_, night) => shiftDateKey(last, night + 1 - count))
  // Without any load the average is 0, and the 1 avoids dividing by it.
  const usual = sumOf(dates.map((date) => loads.get(date) ?? 0)) / count || 1
  return dates.map((date) => {
    const random = randomOn(date, diary.userId)
    // 0 after an average day, 1 after twice the load and -1 after a day of rest.
    const strain = (loads.get(shiftDateKey(date, -1)) ?? 0) / usual - 1
    return {
      date,
      sleep: 7.2 + (weekdayIndex(date) >= WEEKEND ? 0.5 : 0) - 0.1 * strain + 0.45 * random.normal(),
      hrv: (118 - 1.1 * restingHeartRate) * (1 - 0.05 * strain + 0.05 * random.normal()),
      'resting-heart-rate': restingHeartRate + 1.2 * strain + random.normal(),
    }
  })
}
