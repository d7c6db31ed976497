/*
 * Builds the form of a new race under an id of its own, or finds a stored race's form by its id.
 */
import type { AthleteProfile } from '@/lib/api/profile'
import { randomUuidV4 } from '@/lib/random-uuid'
import type { DateKey } from '@/lib/time'
import { emptyRaceGoal, raceGoalsFromProfile, type RaceGoalForm } from './race-goals'

/** The form of a single race, new or stored */

export const newRaceGoalId = () => `race-${randomUuidV4()}`

/**
 * `planRace` makes saving write the target mode even when it is the default `time`.
 */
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
