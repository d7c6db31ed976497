import { isSame, mergeValue } from '@/lib/form'
import type { RaceGoalForm } from '@/training/races/race-goals'
import { PROFILE_FIELDS, type AthleteProfileForm } from './form'

/**
 * The stored profile can change while its form is open, for example through the coach or a confirmed best time. What
 * the runner has typed stays, and everything else is updated.
 */

function mergeRaces(typed: RaceGoalForm[], before: RaceGoalForm[], now: RaceGoalForm[]): RaceGoalForm[] {
  if (isSame(typed, before) || isSame(before, now)) return mergeValue(typed, before, now)
  const withId = (races: RaceGoalForm[], id: unknown) =>
    id === undefined ? undefined : races.find(({ extra }) => extra.goalId === id)
  const kept = typed.flatMap((race) => {
    const old = withId(before, race.extra.goalId)
    if (!old) return race
    return mergeValue<RaceGoalForm | undefined>(race, old, withId(now, race.extra.goalId)) ?? []
  })
  const added = now.filter(
    ({ extra: { goalId } }) => goalId !== undefined && !withId(before, goalId) && !withId(typed, goalId),
  )
  return [...kept, ...added]
}

export function mergeProfileForms(
  typed: AthleteProfileForm,
  before: AthleteProfileForm,
  now: AthleteProfileForm,
): AthleteProfileForm {
  return {
    ...typed,
    ...Object.fromEntries(
      PROFILE_FIELDS.map((field) => [field, mergeValue(typed[field], before[field], now[field])]),
    ),
    lsdStrategies: mergeValue(typed.lsdStrategies, before.lsdStrategies, now.lsdStrategies),
    raceGoals: mergeRaces(typed.raceGoals, before.raceGoals, now.raceGoals),
  }
}
