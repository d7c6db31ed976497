import { formatClockDuration } from '../../src/training/format.ts'
import { replace } from '../training/diary.ts'
import { profileOf } from '../profile/athlete-profile.ts'
import { hoped, nextRace } from '../figures/races.ts'
import type { Glance } from '../figures/glance.ts'

/** A time that the runner wants of the next race. It is kept at once, and the receipt takes it back. */

export function hopesForRace(glance: Glance): boolean {
  const race = nextRace(glance)
  const km = hoped(glance)?.km
  return Boolean(race && km && Math.abs(race.km - km) < 0.1)
}

/** A time over a distance for which no race is in the calendar */
export const hopesElsewhere = (glance: Glance) => hoped(glance) !== null && !hopesForRace(glance)

export function saveGoal(glance: Glance) {
  const { raceGoals } = profileOf(glance.world, glance.userId)
  const { goalId, name } = nextRace(glance)!
  const previous = raceGoals.find((goal) => goal.goalId === goalId)!
  const targetResult = formatClockDuration(hoped(glance)!.wanted)
  replace(raceGoals, previous, { ...previous, targetResult, targetMode: 'time' })
  return { status: 'updated', goalRef: String(goalId), text: `${name} ${targetResult}`, previous }
}
