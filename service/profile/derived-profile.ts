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

/** Seconds over each distance of the profile, as far as they were run of late */
function ranLately(world: World, userId: number): Map<string, number> {
  const { distances } = bestEfforts(diaryOf(world, userId).activities, todayOf(world, userId))
  return new Map(
    Object.entries(METRES).flatMap(([distance, metres]) => {
      const recent = distances.find(({ distanceM }) => distanceM === metres)?.recent
      return recent ? [[distance, recent.elapsedSeconds]] : []
    }),
  )
}

/** Reckoned here alone: what the runner may expect of a race is the same for the profile, the plan and the coach. */
export const ratingOf = (
  world: World,
  userId: number,
  more?: { watchThreshold: number | null; isStale: boolean },
) =>
  orvPowerOf(profileOf(world, userId), todayOf(world, userId), {
    ...more,
    ranLately: ranLately(world, userId),
  })

/** The profile with what follows from it and from the runs */
export function derivedProfile(world: World, userId: number): AthleteProfile {
  const profile = profileOf(world, userId)
  const today = todayOf(world, userId)
  const anchor = anchorStateOf(profileFormOf(profile, today))
  const isAnchored = anchor !== 'unknown'
  const isStale = isAnchored && anchorPromptOf(world, userId).candidates.length > 0
  const lastRun = diaryOf(world, userId).activities.filter(isRun).at(-1)
  const [outing] = lastRun?.outings ?? []
  // A file tells no threshold.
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
