import type { PlanSkeleton } from '@/lib/api/plan-skeleton'
import type { AthleteProfile } from '@/lib/api/profile'
import type { DateKey } from '@/lib/time'
import {
  raceGoalDistanceKm,
  raceGoalsFromProfile,
  targetResultSeconds,
  type RaceGoalForm,
} from '@/training/races/race-goals'
import { planRace, raceTimeAt } from '@/training/plan/goals'

/** What the runner wants to achieve in the plan's race */
export interface RaceAim {
  /** Seconds per kilometre; null if no target is known */
  pace: number | null
  /** Seconds; null without a target, or if the distance of the race isn't known */
  time: number | null
}

/** Whether the goal is for this distance, which runners may have rounded: 42 for 42.195 km */
export const isForDistance = (goal: RaceGoalForm, km: number) =>
  Math.abs((raceGoalDistanceKm(goal) ?? 0) / km - 1) < 0.006
/** In seconds; 0 if the goal has no target */
export const targetSecondsFor = (goal: RaceGoalForm, km: number) =>
  targetResultSeconds(goal) * (goal.targetMode === 'pace' ? km : 1)

/** The plan's target, or else the runner's goal for that race. If both agree, the goal is used, because it is exact. */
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
    (one) => one.targetRaceDate === raceDate?.slice(0, 10) && isForDistance(one, km),
  )
  const wanted = goal ? targetSecondsFor(goal, km) : 0
  if (wanted && (!pace || Math.abs(wanted / km - pace) < 1)) return { pace: wanted / km, time: wanted }
  return { pace, time: pace && raceTimeAt(pace, km) }
}
