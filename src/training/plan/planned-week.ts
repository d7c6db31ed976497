/*
 * Adds up the planned sessions from today to a given day, as totals, by intensity and by date.
 * Kilometres are turned into minutes and load at the average rates of the past weeks, and a
 * session cut short counts only with its open share.
 */
import type { DateKey } from '@/lib/time'
import { isActivityEntry, type TrainingEntry } from '@/training/entries/entries'
import type { IntensityClass } from '@/training/zones/anchors'
import { completeTotals } from '@/training/workout/walk'
import { addToPurpose, type WeekAmounts, type WeekBucket } from '@/training/load/training-weeks'

interface PlannedDay {
  /** Usually that of the longest session */
  purpose: IntensityClass
  km: number
  minutes: number
  load: number
}

/**
 * What is still planned up to a day, such as the end of this week. The time and load of planned kilometres are
 * estimated from the last weeks, if these have any kilometres.
 */
export interface PlannedRemainder extends WeekAmounts {
  byDay: ReadonlyMap<DateKey, PlannedDay>
}

export function plannedRemainder(
  entries: readonly TrainingEntry[],
  today: DateKey,
  weeks: readonly WeekBucket[],
  until: DateKey,
): PlannedRemainder {
  // Sums before dividing, so that weeks with more kilometres weigh more in the rates.
  const past = { km: 0, minutes: 0, load: 0 }
  for (const { km, minutes, load } of weeks) {
    past.km += km
    past.minutes += minutes
    past.load += load
  }
  const remainder = { km: 0, minutes: 0, load: 0, daysTrained: 0, kmBy: {}, minBy: {} }
  const byDay = new Map<DateKey, PlannedDay>()
  const trainedToday = entries.some((entry) => isActivityEntry(entry) && entry.date === today)

  for (const plan of entries) {
    // Date keys compare correctly as text. Both today and the last day are included.
    if (isActivityEntry(plan) || plan.declined || plan.date < today || plan.date > until) continue
    // A partial session at 70 per cent leaves 0.3; without a percentage it counts in full, and
    // above 100 it leaves nothing.
    const remainingShare = plan.partial ? 1 - Math.min(100, plan.completionPercentage ?? 0) / 100 : 1
    const km = (plan.targetKm ?? 0) * remainingShare
    const { seconds = 0 } = completeTotals(plan.details.trainTask) ?? {}
    // Without kilometres, now or in the past weeks, the task's own duration is used, which also
    // avoids dividing by zero.
    const minutes = km && past.km ? (km * past.minutes) / past.km : (seconds / 60) * remainingShare
    remainder.km += km
    remainder.minutes += minutes
    const load = past.km ? (km * past.load) / past.km : 0
    remainder.load += load
    addToPurpose(remainder.kmBy, plan.intensity, km)
    addToPurpose(remainder.minBy, plan.intensity, minutes)

    const day = byDay.get(plan.date)
    // A date counts once however many sessions it has, and today not at all if it has an activity.
    if (!day && !(plan.date === today && trainedToday)) remainder.daysTrained += 1
    // Compares with the day's sum so far: after 8 and 6 km, a session of 10 km doesn't change the
    // purpose. The first session of a day passes, as its km is at least 0.
    const isLonger = km >= (day?.km ?? 0)
    byDay.set(plan.date, {
      purpose: isLonger ? plan.intensity : day!.purpose,
      km: km + (day?.km ?? 0),
      minutes: minutes + (day?.minutes ?? 0),
      load: load + (day?.load ?? 0),
    })
  }
  return { ...remainder, byDay }
}
