import { parseDurationSeconds } from '../../src/lib/durations.ts'
import { shiftDateKey } from '../../src/lib/time.ts'
import { profileFormOf } from '../../src/profile/form.ts'
import { estimateThresholdPace, parseClockTime } from '../../src/training/ability/estimate.ts'
import { raceEffort } from '../fitness.ts'
import { EASY_SHARE } from '../plan-maker/paces.ts'
import { todayOf } from '../people.ts'
import { dayOf, isRun, kilometresOf, type Activity } from '../runs/activity.ts'
import { zoneThreshold } from '../runs/outing.ts'
import { withThreshold } from '../runs/record.ts'
import { diaryOf } from '../training/diary.ts'
import type { World } from '../world.ts'
import { profileOf } from './athlete-profile.ts'

/** The pace on which a runner's seven zones are based */

const DAYS_OF_LATE = 42

/** The median pace of recent runs, in seconds per kilometre */
function usualPaceOf(world: World, userId: number): number | undefined {
  const since = shiftDateKey(todayOf(world, userId), -DAYS_OF_LATE)
  const paces = diaryOf(world, userId)
    .activities.filter((activity) => isRun(activity) && dayOf(activity) >= since)
    .map((run) => parseDurationSeconds(run.item.summary?.exerciseTime) / kilometresOf(run))
    .filter((pace) => pace > 0 && Number.isFinite(pace))
    .sort((one, other) => one - other)
  return paces[Math.floor(paces.length / 2)]
}

const SHORTEST_KM = 1.5

/**
 * The threshold of the profile, or one calculated from its race times. Without these, it is estimated from the usual
 * pace; undefined if there are no recent runs, either
 */
export function thresholdOf(world: World, userId: number): number | undefined {
  const form = profileFormOf(profileOf(world, userId), todayOf(world, userId))
  const short = parseClockTime(form.pb1500m)
  const known =
    estimateThresholdPace(form)?.ltSec ?? (short && (short / SHORTEST_KM) * raceEffort(short / 60))
  if (known) return Math.round(known)
  const usual = usualPaceOf(world, userId)
  return usual && Math.round(usual / EASY_SHARE)
}

/** Older runs from a watch keep the zones that they had, unless they were corrected. */
const DAYS_FOLLOWING = 90

/**
 * Updates the zones of runs. Imported and corrected runs always follow the runner's threshold, others only if they are
 * recent and the threshold is new.
 */
export function applyThreshold(world: World, userId: number, isNew = false) {
  const threshold = thresholdOf(world, userId)
  if (!threshold) return
  const diary = diaryOf(world, userId)
  const since = shiftDateKey(todayOf(world, userId), -DAYS_FOLLOWING)
  function follows(activity: Activity): boolean {
    const [first] = activity.outings
    if (first?.sport !== 'RUN' || zoneThreshold(first) === threshold) return false
    return first.recorded !== undefined || (isNew && dayOf(activity) >= since)
  }
  diary.activities = diary.activities.map((activity) =>
    follows(activity) ? withThreshold(activity, threshold) : activity,
  )
}
