import type { TrainSet } from '../../src/lib/api/records.ts'
import { toPlanSession } from '../runs/plan-sessions.ts'
import { diaryOf } from '../training/diary.ts'
import { removeTrainSets } from '../training/linking.ts'
import type { World } from '../world.ts'
import { writeSession } from './calendar.ts'
import { changePlanDays, isRaceRun, planDayOn } from './changes.ts'
import { ownRaceTest, unfinishedTrainSets, updatePlansFromCalendar } from './day-changes.ts'
import { plansOf, type SavedPlan } from './library.ts'

/** Plans follow the runner's own race to which they lead, so that the calendar never has a second one. */

/** If the runner enters a race on the day on which the plan has already put one into the calendar, the two become one. */
function joinRaces(world: World, kept: SavedPlan, race: TrainSet) {
  const diary = diaryOf(world, kept.userId)
  const planned = unfinishedTrainSets(diary, race.date).find(
    ({ id, details }) => id !== race.id && kept.trainSetIds.has(id) && isRaceRun(toPlanSession(details!)),
  )
  if (!planned) return
  removeTrainSets(diary, [planned])
  kept.trainSetIds.delete(planned.id)
  writeSession(world, kept, planned.date, planned.details!)
}

/** Once the race has moved or was cancelled, a plan that isn't in the calendar yet has none on the old day, either. */
function updateRaceDay(kept: SavedPlan, isThere: boolean, at: string) {
  const raceDate = kept.plan.raceDate!
  const day = planDayOn(kept.plan, raceDate)
  if (!day || isThere === day.sessions.some(isRaceRun)) return
  const sessions = isThere
    ? [...planDayOn(kept.first, raceDate)!.sessions.filter(isRaceRun), ...day.sessions]
    : day.sessions.filter((session) => !isRaceRun(session))
  changePlanDays(kept, new Map([[raceDate, sessions]]), { source: 'CALENDAR', at })
}

/** Call it after the runner's races have changed or a plan was made. */
export function updatePlansFromRaces(world: World, userId: number) {
  const plans = plansOf(world, userId)
  const races = () => diaryOf(world, userId).trainSets.filter(ownRaceTest(world, userId))
  for (const kept of plans) {
    const race = races().find(({ date }) => date === kept.plan.raceDate)
    if (!race) continue
    kept.raceGoalId ??= race.details!.raceGoalId
    joinRaces(world, kept, race)
  }
  updatePlansFromCalendar(world, userId)
  for (const kept of plans.filter(({ raceGoalId }) => raceGoalId)) {
    const race = races().find(({ details }) => details!.raceGoalId === kept.raceGoalId)
    // If its session is the plan's, the day has just been updated from the calendar.
    if (!race || !kept.trainSetIds.has(race.id))
      updateRaceDay(kept, race?.date === kept.plan.raceDate, world.now().toISOString())
  }
}
