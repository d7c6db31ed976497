import type { PaceAnchorCandidate, PaceAnchorPrompt } from '../../src/lib/api/profile.ts'
import { monthDayLabel, shiftDateKey } from '../../src/lib/time.ts'
import { PB_PACE_FACTORS, parseClockTime } from '../../src/training/ability/estimate.ts'
import { anchorStateOf, personalBestFieldOf, profileFormOf } from '../../src/profile/form.ts'
import { formatClockDuration } from '../../src/training/format.ts'
import { paceClockText } from '../../src/training/quantities.ts'
import { todayOf } from '../people.ts'
import { worldPart, type World } from '../world.ts'
import { dayOf, isRun, type Activity } from '../runs/activity.ts'
import { profileOf } from './athlete-profile.ts'
import { diaryOf } from '../training/diary.ts'
import { EFFORT_DISTANCES } from '../runs/efforts.ts'
import { round } from '../numbers.ts'

/** Finds recent runs that say more about a runner's pace than the profile does. */

const WINDOW_DAYS = 180
/** The effort score above which a run counts as run at full effort */
const ALL_OUT = 0.55

/** Runners who don't want to be asked */
export const dismissedAnchorPrompts = worldPart('pace-anchor-dismissals', () => new Set<number>())

/** The time in seconds, if the run was about as long as the distance and at full effort; otherwise 0 */
function timeOver(metres: number, { item, bestTimes }: Activity): number {
  const { distance, effortScore } = item.summary ?? {}
  const isWholeRun = distance && Math.abs((distance * 1000) / metres - 1) < 0.03
  const seconds = bestTimes[(EFFORT_DISTANCES as readonly number[]).indexOf(metres)]
  return isWholeRun && (effortScore ?? 0) > ALL_OUT ? (seconds ?? 0) : 0
}

function candidateOver(
  { key, km }: (typeof PB_PACE_FACTORS)[number],
  runs: readonly Activity[],
  currentPersonalBest: string,
): PaceAnchorCandidate[] {
  const metres = Math.floor(km * 1000)
  const [fastest] = runs
    .flatMap((run) => {
      const seconds = timeOver(metres, run)
      return seconds ? { run, seconds } : []
    })
    .sort((one, other) => one.seconds - other.seconds)
  const known = parseClockTime(currentPersonalBest)
  if (!fastest || (known && fastest.seconds >= known)) return []
  const { run, seconds } = fastest
  const { distance, label } = personalBestFieldOf(key)!
  return [
    {
      distanceKey: distance,
      distanceLabel: label,
      trainResultId: run.item.trainResult.id,
      activityDate: monthDayLabel(dayOf(run)),
      activityName: run.item.trainResult.name,
      distanceKm: round(km, 1),
      durationText: formatClockDuration(seconds),
      paceText: paceClockText(seconds / km)!,
      currentPersonalBest: currentPersonalBest || null,
    },
  ]
}

export function anchorPromptOf(world: World, userId: number): Required<PaceAnchorPrompt> {
  const { activities } = diaryOf(world, userId)
  const today = todayOf(world, userId)
  const since = shiftDateKey(today, -WINDOW_DAYS)
  const runs = activities.filter((activity) => isRun(activity) && dayOf(activity) >= since)
  const form = profileFormOf(profileOf(world, userId), today)
  const candidates = PB_PACE_FACTORS.flatMap((race) => candidateOver(race, runs, form[race.key]))
  const anchor = anchorStateOf(form)
  return {
    // A candidate means that the profile is outdated or incomplete.
    anchorSource: anchor === 'unknown' || candidates.length ? 'missing' : anchor,
    dismissed: dismissedAnchorPrompts(world).has(userId),
    candidates,
    windowDays: WINDOW_DAYS,
    scannedActivityCount: runs.length,
  }
}
