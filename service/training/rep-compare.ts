import { medianOf } from '../../src/lib/checks.ts'
import type { RepComparison } from '../../src/lib/api/segments.ts'
import { buildRepStructure } from '../../src/training/zones/reps.ts'
import { dayOf, type Activity } from '../runs/activity.ts'
import { segmentationOf } from '../runs/segmentation.ts'
import type { Diary } from './diary.ts'

/** Nobody stops exactly at the planned distance: reps of 1603 m were meant to be 1600 m. */
const toHundreds = (metres: number) => Math.round(metres / 100) * 100

/** The course and the length of the reps; null if there are fewer than two, or no route */
function repsOn({ outings }: Activity) {
  for (const { steps, route } of outings) {
    const reps = steps.filter(({ role }) => role === 'WORK').map(({ metres }) => metres)
    if (route && reps.length > 1) return { course: route.course, metres: toHundreds(medianOf(reps)!) }
  }
  return null
}

const timesOf = (activity: Activity) => buildRepStructure(segmentationOf(activity)?.segmentation).reps

/** Compares a run's reps with the previous ones of the same length on the same course; null if either are missing */
export function compareReps({ activities }: Diary, activity: Activity): RepComparison | null {
  const reps = repsOn(activity)
  if (!reps) return null
  const isLikeIt = (earlier: Activity) => {
    const other = repsOn(earlier)
    return other?.course === reps.course && other.metres === reps.metres
  }
  const previous = activities.slice(0, activities.indexOf(activity)).filter(isLikeIt).at(-1)
  if (!previous) return null

  const earlierReps = timesOf(previous)
  const pairs = timesOf(activity)
    .slice(0, earlierReps.length)
    .map((rep, index) => ({
      index: index + 1,
      thisSeconds: rep.durationS,
      thisHeartRate: rep.avgHeartRate && Math.round(rep.avgHeartRate),
      previousSeconds: earlierReps[index]!.durationS,
      previousHeartRate: earlierReps[index]!.avgHeartRate && Math.round(earlierReps[index]!.avgHeartRate),
    }))
  return {
    track: reps.course === 'track',
    repDistanceMeters: reps.metres,
    previousDate: dayOf(previous),
    pairs,
    fasterCount: pairs.filter(({ thisSeconds, previousSeconds }) => thisSeconds < previousSeconds).length,
  }
}
