import type { BestEffort, BestEffortsData } from '../../src/lib/api/schedule.ts'
import type { DateKey } from '../../src/lib/time.ts'
import { parseClockTime } from '../../src/training/ability/estimate.ts'
import { PERSONAL_BEST_FIELDS, profileFormOf } from '../../src/profile/form.ts'
import type { World } from '../world.ts'
import { METRES, profileOf } from './athlete-profile.ts'
import { diaryOf } from '../training/diary.ts'
import type { Activity } from '../runs/activity.ts'
import { bestEfforts, EFFORT_DISTANCES } from '../runs/efforts.ts'

/**
 * For each distance, the fastest of these activities, or the personal best in the profile if no run was as fast. A time
 * in the profile is often that of a run, so it would tell others what the runner has hidden.
 */
export function bestEffortsOf(
  world: World,
  userId: number,
  today: DateKey,
  activities: readonly Activity[] = diaryOf(world, userId).activities,
): BestEffortsData {
  const fromRuns = bestEfforts(activities, today)
  const recorded = bestEfforts(diaryOf(world, userId).activities, today).distances
  const profile = profileFormOf(profileOf(world, userId), today)
  const fromProfile = new Map(
    PERSONAL_BEST_FIELDS.map(({ distance, field }) => [METRES[distance], parseClockTime(profile[field])]),
  )
  const distances = EFFORT_DISTANCES.flatMap((distanceM) => {
    const run = fromRuns.distances.find((known) => known.distanceM === distanceM)
    const seconds = fromProfile.get(distanceM)
    const fastest = recorded.find((known) => known.distanceM === distanceM)?.best
    if (!seconds || (fastest && fastest.elapsedSeconds <= seconds)) return run ?? []
    const best: BestEffort = {
      distanceM,
      elapsedSeconds: seconds,
      trainResultId: null,
      source: 'PROFILE',
    }
    return { distanceM, best, recent: run?.recent ?? null }
  })
  return { ...fromRuns, distances }
}
