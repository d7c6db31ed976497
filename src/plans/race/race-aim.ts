import { computed } from 'vue'
import { useToday } from '@/lib/account/clock'
import type { PlanSkeleton } from '@/lib/api/plan-skeleton'
import { athleteProfileApi, profileKey, type AthleteProfile } from '@/lib/api/profile'
import { useRead } from '@/lib/requests/read'
import type { DateKey } from '@/lib/time'
import {
  raceGoalDistanceKm,
  raceGoalsFromProfile,
  targetResultSeconds,
  type RaceGoalForm,
} from '@/training/races/race-goals'
import { planRace } from '@/training/plan/goals'

/** What the plan's race is to become */
export interface RaceAim {
  /** Seconds per kilometre; null where nobody named a target */
  pace: number | null
  /** Seconds; null too for a race of unknown length */
  time: number | null
}

/** Courses are measured to the metre, and typed to a hundred. */
export const isOverDistance = (goal: RaceGoalForm, km: number) =>
  Math.abs((raceGoalDistanceKm(goal) ?? 0) - km) < 0.11
/** In seconds; 0 where none was named */
export const wantedTime = (goal: RaceGoalForm, km: number) =>
  targetResultSeconds(goal) * (goal.targetMode === 'pace' ? km : 1)
/** A pace in whole seconds leaves the time open by a second a kilometre; runners aim at round ones. */
const ROUND_SECONDS = [1, 2, 5, 10, 30, 60]

function roundTime(pace: number, km: number): number {
  const step = ROUND_SECONDS.find((seconds) => seconds >= km) ?? 60
  return Math.round((pace * km) / step) * step
}

/** As the plan says it, else as the runner's own goal for that day does */
export function raceAim(
  {
    raceDate,
    raceProject,
    targetPaceSecPerKm,
  }: Pick<PlanSkeleton, 'raceDate' | 'raceProject' | 'targetPaceSecPerKm'>,
  profile: Pick<AthleteProfile, 'raceGoals'> | null | undefined,
  today: DateKey,
): RaceAim {
  const pace = targetPaceSecPerKm ?? null
  const km = planRace(raceProject?.trim())?.km
  if (!km) return { pace, time: null }
  const goal = raceGoalsFromProfile(profile?.raceGoals, today).find(
    (one) => one.targetRaceDate === raceDate?.slice(0, 10) && isOverDistance(one, km),
  )
  const wanted = goal ? wantedTime(goal, km) : 0
  if (wanted && (!pace || Math.abs(wanted / km - pace) < 1)) return { pace: wanted / km, time: wanted }
  return { pace, time: pace && roundTime(pace, km) }
}

export function useRaceAim(plan: () => PlanSkeleton) {
  const today = useToday()
  const { data: profile } = useRead(profileKey, athleteProfileApi.getCurrentProfile, {
    mayBeNone: true,
    when: () => Boolean(plan().raceDate),
  })
  return computed(() => raceAim(plan(), profile.value, today.value))
}
