import { computed } from 'vue'
import { useToday } from '@/lib/account/clock'
import type { PlanSkeleton, PlanWeek } from '@/lib/api/plan-skeleton'
import { athleteProfileApi, profileKey, type AthleteProfile } from '@/lib/api/profile'
import { useRead } from '@/lib/requests/read'
import { monthDayInSentence, type DateKey } from '@/lib/time'
import { normalizeRaceDate, raceGoalsFromProfile } from '@/training/races/race-goals'
import { planDayKey } from '@/training/plan/weeks'
import type { PlanOnShow } from '../page/plan-on-show'
import { farRaceTiming } from '../request/criteria'
import { comingRacesOf, type KnownRace } from '../request/known'

/**
 * The runner's next race over the plan's distance, if it was moved since the plan was made. If the plan has a session on
 * its race day, it is for another race, which the profile doesn't have.
 */
export function movedRaceOf(
  plan: Pick<PlanSkeleton, 'raceDate' | 'raceProject'> & { weeks: readonly PlanWeek[] },
  profile: Pick<AthleteProfile, 'raceGoals'>,
  today: DateKey,
): KnownRace | undefined {
  const day = normalizeRaceDate(plan.raceDate)
  const isOnItsDay =
    raceGoalsFromProfile(profile.raceGoals, today).some(({ targetRaceDate }) => targetRaceDate === day) ||
    plan.weeks.some(({ days }) => days.some((one) => planDayKey(one) === day && one.sessions?.length))
  if (day < today || isOnItsDay) return undefined
  return comingRacesOf(profile, today).find(({ raceProject }) => raceProject === plan.raceProject?.trim())
}

export function useMovedRace(plan: () => PlanOnShow) {
  const today = useToday()
  const { data: profile } = useRead(profileKey, athleteProfileApi.getCurrentProfile, {
    mayBeNone: true,
    when: () => Boolean(plan().skeleton.raceDate),
  })
  const race = computed(() => {
    const { skeleton, weeks } = plan()
    return profile.value && movedRaceOf({ ...skeleton, weeks }, profile.value, today.value)
  })
  return {
    race,
    /** Empty if the race is on the plan's day */
    text: computed(() => {
      if (!race.value) return ''
      const { raceProject, raceDate } = race.value
      const day = monthDayInSentence(plan().skeleton.raceDate!)
      // The runner may have postponed the race, or the plan is for another one that the profile doesn't have.
      return `这份课表按 ${day}的比赛排；档案里的${raceProject}在 ${monthDayInSentence(raceDate)}。`
    }),
    /** The day from which a plan for the new date can be made; null if that is possible today */
    possibleFrom: computed(() =>
      race.value ? (farRaceTiming(race.value.raceDate, today.value)?.from ?? null) : null,
    ),
  }
}
