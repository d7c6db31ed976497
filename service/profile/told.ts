/*
 * Overlays the stored profile with fields derived from its pace anchor, the runs and today's date.
 * The function itself stores none of them, so they are worked out anew at each call.
 */
import type { AthleteProfile } from '../../src/lib/api/profile.ts'
import { anchorStateOf, profileFormOf } from '../../src/profile/form.ts'
import { todayOf } from '../people.ts'
import { isRun } from '../runs/activity.ts'
import { diaryOf } from '../training/diary.ts'
import type { World } from '../world.ts'
import { profileOf } from './athlete-profile.ts'
import { orvPowerOf } from './orv-power.ts'
import { anchorPromptOf } from './pace-anchor.ts'

/** The profile with what follows from it and from the runs */
export function toldProfile(world: World, userId: number): AthleteProfile {
  const profile = profileOf(world, userId)
  const today = todayOf(world, userId)
  const anchor = anchorStateOf(profileFormOf(profile, today))
  const isAnchored = anchor !== 'unknown'
  // An unknown anchor can't be stale, so the prompt is only worked out for a known one.
  const isStale = isAnchored && anchorPromptOf(world, userId).candidates.length > 0
  const lastRun = diaryOf(world, userId).activities.filter(isRun).at(-1)
  // Taken from the first outing of the last run in diary order; null if there is no run, outing or
  // threshold.
  const watchThreshold = lastRun?.outings[0]?.threshold ?? null
  return {
    ...profile,
    profileCompleted: profile.id !== undefined && isAnchored,
    paceAnchorSource: isAnchored ? anchor : 'missing',
    planPaceAnchorReady: isAnchored,
    ...(isAnchored && {
      capability_state: { has_anchor: true, evidence_gap_type: isStale ? 'stale_reference' : 'none' },
    }),
    orvPower: orvPowerOf(profile, today, { watchThreshold, isStale }),
  }
}
