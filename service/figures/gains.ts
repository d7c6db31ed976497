import { bestEffortDistanceLabel, gainText } from '../../src/home/bests/efforts.ts'
import { shiftDateKey } from '../../src/lib/time.ts'
import { formatClockDuration } from '../../src/training/format.ts'
import type { Activity } from '../runs/activity.ts'
import { effortsOver } from '../runs/efforts.ts'
import { activitiesOf, type Glance } from './glance.ts'

/** How much faster somebody has become over a distance */

/** Metres, the most telling first */
export const DISTANCES = [21_097, 10_000, 5000, 42_195]

/** The fastest since then beside the fastest before it */
export function gainedSince(activities: readonly Activity[], metres: number, since: string) {
  const efforts = effortsOver(activities, metres).sort((a, b) => a.elapsedSeconds - b.elapsedSeconds)
  const [now, before] = [efforts.find(({ date }) => date >= since), efforts.find(({ date }) => date < since)]
  return now && before ? { metres, now, before, gain: before.elapsedSeconds - now.elapsedSeconds } : null
}

const QUARTER = 91

/** Of the last three months */
export function gainedFigures(glance: Glance) {
  const since = shiftDateKey(glance.today, -QUARTER)
  const best = DISTANCES.map((metres) => gainedSince(activitiesOf(glance), metres, since)).find(
    (found) => found && found.gain > 0,
  )
  if (!best) return {}
  return {
    race: bestEffortDistanceLabel(best.metres),
    by: gainText(best.gain),
    from: formatClockDuration(best.before.elapsedSeconds),
    to: formatClockDuration(best.now.elapsedSeconds),
  }
}
