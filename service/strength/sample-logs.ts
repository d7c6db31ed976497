import type { LoggedExercise, StrengthSet } from '../../src/lib/api/strength.ts'
import { mondayOf, daysBetween, shiftDateKey, WEEK_LENGTH, type DateKey } from '../../src/lib/time.ts'
import { randomOn, type Random } from '../random.ts'
import { dayOf, type Activity } from '../runs/activity.ts'
import { sessionFor, type Exercise } from '../runs/sessions.ts'
import type { StrengthLog } from './logs.ts'

/** Sample logs of the last half-year. A watch recorded each session; for most, the runner also wrote down the sets. */

const REMEMBERED_WEEKS = 26

/** Weights as a share of the body weight, after half a year of training */
const STRENGTH: Readonly<Record<string, number>> = {
  深蹲: 1.05,
  硬拉: 1.2,
  臀桥: 1.15,
  弓步: 0.4,
  保加利亚分腿蹲: 0.35,
  提踵: 0.5,
}
/** The share of this strength that a runner had so many weeks ago */
const gainedBy = (weeksAgo: number) => 1 - 0.22 * (weeksAgo / REMEMBERED_WEEKS)
const toPlates = (kg: number) => Math.round(kg / 2.5) * 2.5

function setsOf({ name, sets, reps, holdSeconds, restSeconds }: Exercise, most: number, random: Random) {
  const weight = STRENGTH[name] && toPlates(STRENGTH[name] * most)
  return Array.from({ length: sets }, (_, index): StrengthSet => {
    const isLast = index === sets - 1
    return {
      // The first set is lighter, and in the last one a repetition is sometimes missing.
      weightKg: weight ? (index ? weight : toPlates(weight * 0.85)) : null,
      reps: reps ? reps - (isLast && random.chance(0.3) ? 1 : 0) : null,
      rpe: isLast && weight ? random.whole(7, 9) : null,
      durationSec: holdSeconds ?? null,
      restSec: isLast ? null : restSeconds,
      distanceM: null,
      rounds: null,
    }
  })
}

export function sampleLogs(activities: readonly Activity[], userId: number, today: DateKey): StrengthLog[] {
  const monday = mondayOf(today)
  const from = shiftDateKey(monday, -REMEMBERED_WEEKS * WEEK_LENGTH)
  return activities
    .filter((activity) => activity.item.trainResult.activityType === 'STRENGTH' && dayOf(activity) >= from)
    .flatMap((activity) => {
      const { id, name } = activity.item.trainResult
      const [outing] = activity.outings
      const random = randomOn(dayOf(activity), userId)
      // No watch recorded sessions that were typed in or imported.
      if (!outing || random.chance(0.15)) return []
      const weeksAgo = Math.round(daysBetween(mondayOf(dayOf(activity)), monday) / WEEK_LENGTH)
      const most = outing.body.kilograms * gainedBy(weeksAgo)
      const { exercises } = sessionFor('strength', { week: -weeksAgo, weekKm: 0, threshold: 300 })
      return {
        draftId: `earlier-${id}`,
        trainResultId: id,
        kind: 'STRENGTH' as const,
        title: name!,
        exercises: exercises!.map((exercise): LoggedExercise => ({
          exerciseId: null,
          name: exercise.name,
          nameZh: null,
          target: null,
          bodyPart: null,
          equipment: null,
          sets: setsOf(exercise, most, random),
        })),
      }
    })
}
