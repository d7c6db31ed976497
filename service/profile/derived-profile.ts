import type { AthleteProfile } from '../../src/lib/api/profile.ts'
import { anchorStateOf, profileFormOf } from '../../src/profile/form.ts'
import { todayOf } from '../people.ts'
import { isRun } from '../runs/activity.ts'
import { bestEfforts } from '../runs/efforts.ts'
import { diaryOf } from '../training/diary.ts'
import type { World } from '../world.ts'
import { METRES, profileOf } from './athlete-profile.ts'
import { orvPowerOf } from './orv-power.ts'
import { anchorPromptOf } from './pace-anchor.ts'

/** The fastest recent times over the distances in `METRES`, in seconds */
function recentTimes(world: World, userId: number): Map<string, number> {
  const { distances } = bestEfforts(diaryOf(world, userId).activities, todayOf(world, userId))
  return new Map(
    Object.entries(METRES).flatMap(([distance, metres]) => {
      const recent = distances.find(({ distanceM }) => distanceM === metres)?.recent
      return recent ? [[distance, recent.elapsedSeconds]] : []
    }),
  )
}

/** Rates the runner. Race forecasts usually come from here, so that profile and coach agree. */
export const ratingOf = (
  world: World,
  userId: number,
  more?: { watchThreshold: number | null; isStale: boolean },
) =>
  orvPowerOf(profileOf(world, userId), todayOf(world, userId), {
    ...more,
    recentTimes: recentTimes(world, userId),
  })

/** The profile, together with what follows from it and from the runs */
export function derivedProfile(world: World, userId: number): AthleteProfile {
  const profile = profileOf(world, userId)
  const today = todayOf(world, userId)
  const anchor = anchorStateOf(profileFormOf(profile, today))
  const isAnchored = anchor !== 'unknown'
  const isStale = isAnchored && anchorPromptOf(world, userId).candidates.length > 0
  const lastRun = diaryOf(world, userId).activities.filter(isRun).at(-1)
  const [outing] = lastRun?.outings ?? []
  // If a run was imported or corrected, its threshold may have been calculated here instead of by the watch.
  const watchThreshold = outing && !outing.recorded ? outing.threshold : null
  return {
    ...profile,
    profileCompleted: profile.id !== undefined && isAnchored,
    paceAnchorSource: isAnchored ? anchor : 'missing',
    planPaceAnchorReady: isAnchored,
    ...(isAnchored && {
      capability_state: { has_anchor: true, evidence_gap_type: isStale ? 'stale_reference' : 'none' },
    }),
    orvPower: ratingOf(world, userId, { watchThreshold, isStale }),
  }
}
