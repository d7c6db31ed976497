/*
 * Edits the first race ahead directly in the form. `race` and `weeks` are computed from the form,
 * so changes made elsewhere show up here too. Races given up and earlier versions of the race are
 * remembered only within one call of `useNextRace`, not in the form.
 */
import { computed, toRaw, type Ref } from 'vue'
import { newRaceGoal } from '@/training/races/race-goal'
import { daysBetween, shiftDateKey, type DateKey } from '@/lib/time'
import {
  raceCategoryOf,
  raceGoalDistanceKm,
  raceGoalStatusGroup,
  type RaceGoalForm,
} from '@/training/races/race-goals'
import type { AthleteProfileForm } from '../form'

export const NEXT_RACE_DISTANCES = [
  { label: '10公里', km: 10 },
  { label: '半程马拉松', km: 21.0975 },
  { label: '全程马拉松', km: 42.195 },
] as const
type RaceTarget = (typeof NEXT_RACE_DISTANCES)[number]

const USUAL_WEEKS = 14

/** The next race, set with a few presses. Past races stay as they are. */
export function useNextRace(form: AthleteProfileForm, today: Readonly<Ref<DateKey>>) {
  // `aimFor` relies on a new race passing this test, because it reads `race.value` right after
  // adding one.
  const isAhead = (goal: RaceGoalForm) => raceGoalStatusGroup(goal, today.value) < 2
  const race = computed(() => form.raceGoals.find(isAhead))
  const dayIn = (weeks: number) => shiftDateKey(today.value, weeks * 7)

  /** The future races that the runner gave up: choosing a distance again brings them back. */
  let givenUp: RaceGoalForm[] = []
  // How the race looked when the runner left a distance, by its kilometres, so that the target can
  // return with it.
  const overOtherDistances = new Map<number | null, RaceGoalForm>()

  function giveUp() {
    // Without this return, a second press would overwrite `givenUp` with an empty list.
    if (!race.value) return
    givenUp = form.raceGoals.filter(isAhead)
    form.raceGoals = form.raceGoals.filter((goal) => !isAhead(goal))
  }

  const isOver = (goal: RaceGoalForm, { km }: RaceTarget) =>
    raceGoalDistanceKm(goal) === km && raceCategoryOf(goal) === 'ROAD'

  function aimFor(target: RaceTarget) {
    if (!race.value)
      form.raceGoals = [...(givenUp.length ? givenUp : [newRaceGoal(dayIn(USUAL_WEEKS))]), ...form.raceGoals]
    const goal = race.value!
    goal.targetRaceDate ||= dayIn(USUAL_WEEKS)
    if (isOver(goal, target)) return
    // A copy, because `Object.assign` below changes the race itself.
    overOtherDistances.set(raceGoalDistanceKm(goal), { ...toRaw(goal) })
    const { distanceSelection: _, ...extra } = goal.extra
    const anew = {
      raceType: target.label,
      customType: false,
      distanceKm: '',
      raceCategory: '',
      elevationGainM: '',
      elevationLossM: '',
      targetResult: '',
      extra,
    }
    // The date is set last, because a remembered version can hold an older one: a marathon moved
    // by a week while it was a 10 km race keeps the new date.
    Object.assign(goal, overOtherDistances.get(target.km) ?? anew, { targetRaceDate: goal.targetRaceDate })
  }

  const weeks = computed(() => {
    const date = race.value?.targetRaceDate
    return date ? Math.round(daysBetween(today.value, date) / 7) : USUAL_WEEKS
  })
  function move(byWeeks: 1 | -1) {
    // Each limit holds only in its own direction, so a race 45 weeks ahead can still be moved
    // closer, to 44.
    const moved = weeks.value + byWeeks
    if (!race.value || (byWeeks > 0 ? moved > 40 : moved < 2)) return
    race.value.targetRaceDate = shiftDateKey(race.value.targetRaceDate || dayIn(USUAL_WEEKS), byWeeks * 7)
  }

  return { race, weeks, move, aimFor, giveUp, isOver }
}
