/*
 * Names a waiting plan by its goal and length or by its race, with a fixed text where these give
 * no name.
 */
import type { PlanVersion } from '@/lib/api/generated-plans'
import { isDateKey } from '@/lib/time'
import { isGoalOnlyPlan, planGoalText } from '@/training/plan/goals'
import { slashDate } from '@/training/format'

const UNNAMED = 'Orv教练排的课表'

/** The name of a plan that waits for confirmation: 半程马拉松 · 3/15 比赛 */
export function waitingPlanName(version: PlanVersion | undefined): string {
  if (!version) return UNNAMED
  const { goal, weekCount, raceDate, raceProject } = version
  if (isGoalOnlyPlan(version)) return planGoalText(goal, weekCount) || UNNAMED
  // Without a valid race date the whole second part is left out, so that no separator trails the
  // name.
  const day = isDateKey(raceDate) ? slashDate(raceDate) : ''
  return [raceProject || UNNAMED, day && `${day} 比赛`].filter(Boolean).join(' · ')
}
