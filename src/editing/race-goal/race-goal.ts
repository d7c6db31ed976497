import type { AthleteProfile } from '@/lib/api/profile'
import type { DateKey } from '@/lib/time'
import { emptyRaceGoal, raceGoalsFromProfile, type RaceGoalForm } from '@/training/races/race-goals'

/** One race of the runner's, as its dialog begins with it. */

/** A random UUID of version 4; the oldest web views can't make one themselves. */
export function newRaceGoalId(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(16))
  bytes[6] = (bytes[6]! & 0x0f) | 0x40
  bytes[8] = (bytes[8]! & 0x3f) | 0x80
  const hex = [...bytes].map((byte) => byte.toString(16).padStart(2, '0')).join('')
  return `race-${hex.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')}`
}

export const newRaceGoal = (date: DateKey): RaceGoalForm => ({
  ...emptyRaceGoal(),
  targetRaceDate: date,
  extra: { goalId: newRaceGoalId(), planRace: true },
})

export const storedRaceGoal = (
  profile: AthleteProfile | null | undefined,
  goalId: unknown,
  today: DateKey,
): RaceGoalForm | undefined =>
  raceGoalsFromProfile(profile?.raceGoals, today).find(({ extra }) => extra.goalId === goalId)
