import { daysBetween, type DateKey } from '../../src/lib/time.ts'
import { makePlan } from '../plan-maker/plan.ts'
import type { PlanRequest } from '../plan-maker/records.ts'
import { todayOf } from '../people.ts'
import { detailsOf } from '../runs/plan-sessions.ts'
import type { World } from '../world.ts'
import type { DraftedSession } from './draft.ts'
import { planRunnerFor } from './runner.ts'

/** How many weeks a beginner needs for each race */
const MIN_WEEKS: Record<string, number> = { 全程马拉松: 16, 半程马拉松: 12, '10 公里': 8 }
export const minWeeksForRace = (race: string): number => MIN_WEEKS[race] ?? 6

/**
 * It is too late if the race isn't after the plan's first day. If too little is known about the runner's training, it
 * is also too late if a beginner would need more weeks.
 */
export function isTooLateForPlan(world: World, userId: number, request: PlanRequest): boolean {
  const { startDate, raceDate, raceProject } = request
  if (!raceDate) return false
  const isNear = daysBetween(todayOf(world, userId), raceDate) < 7 * minWeeksForRace(raceProject!)
  return raceDate <= startDate || (isNear && planRunnerFor(world, userId, request).isAssumed === true)
}

/**
 * The first `weeks` weeks of a plan for a race or goal, as the coach drafts them; by default its whole first block.
 * `dates` includes the days of rest.
 */
export function draftFirstPlanWeeks(
  world: World,
  userId: number,
  request: PlanRequest,
  weeks = Infinity,
): { dates: DateKey[]; sessions: DraftedSession[] } {
  const made = makePlan(request, planRunnerFor(world, userId, request))
  const days = made.plan.weeks
    .slice(0, weeks)
    .flatMap((week) => week.days.map((day) => ({ ...day, week })))
    .filter(({ date }) => date >= request.startDate)
  return {
    dates: days.map(({ date }) => date),
    sessions: days.flatMap(({ date, sessions, week }) =>
      sessions.map((planned) => ({ date, details: detailsOf(made, week, planned) })),
    ),
  }
}
