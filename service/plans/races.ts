import type { TrainSet } from '../../src/lib/api/records.ts'
import { todayOf } from '../people.ts'
import { profileOf, storeProfile, type StoredGoal } from '../profile/athlete-profile.ts'
import { updateRacesInCalendar } from '../profile/races.ts'
import { detailsOf, toPlanSession } from '../runs/plan-sessions.ts'
import { diaryOf } from '../training/diary.ts'
import { removeTrainSets } from '../training/linking.ts'
import type { World } from '../world.ts'
import { weekOf, writeSession } from './calendar.ts'
import { changePlanDays, isRaceRun, planDayOn } from './changes.ts'
import { ownRaceTest, unfinishedTrainSets, updatePlansFromCalendar } from './day-changes.ts'
import { planOn, plansOf, type SavedPlan } from './library.ts'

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

/** The runner has entered another race in place of one that they deleted: it becomes the plan's. */
function replaceRace(world: World, kept: SavedPlan, { date, details }: TrainSet) {
  kept.raceGoalId = details!.raceGoalId
  if (planOn(world, kept.userId, date) !== kept) return
  for (const session of planDayOn(kept.first, date)!.sessions.filter(isRaceRun))
    writeSession(world, kept, date, detailsOf(kept, weekOf(kept, date), session))
}

/** Call it after a plan was made. Plans whose race day is over stay as they were. */
export function updatePlansFromRaces(world: World, userId: number) {
  const today = todayOf(world, userId)
  const plans = plansOf(world, userId).filter(({ plan: { raceDate } }) => raceDate && raceDate >= today)
  const races = () => diaryOf(world, userId).trainSets.filter(ownRaceTest(world, userId))
  for (const kept of plans) {
    const race = races().find(({ date }) => date === kept.plan.raceDate)
    if (!race) continue
    kept.raceGoalId ??= race.details!.raceGoalId
    joinRaces(world, kept, race)
    const isGone = races().every(({ details }) => details!.raceGoalId !== kept.raceGoalId)
    if (isGone) replaceRace(world, kept, race)
  }
  updatePlansFromCalendar(world, userId)
  for (const kept of plans.filter(({ raceGoalId }) => raceGoalId)) {
    const race = races().find(({ details }) => details!.raceGoalId === kept.raceGoalId)
    // If its session is the plan's, the day has just been updated from the calendar.
    if (!race || !kept.trainSetIds.has(race.id))
      updateRaceDay(kept, race?.date === kept.plan.raceDate, world.now().toISOString())
  }
}

/** Stores the runner's races in their profile, and updates the calendar and the plans. */
export function storeRaces(world: World, userId: number, raceGoals: StoredGoal[]) {
  const before = profileOf(world, userId)
  updateRacesInCalendar(diaryOf(world, userId), before.raceGoals, raceGoals, todayOf(world, userId))
  storeProfile(world, userId, { ...before, raceGoals })
  updatePlansFromRaces(world, userId)
}

/** Stores a race that was added, changed or removed. `before` is the same object as in the profile; null if it is new. */
export function storeRace(
  world: World,
  userId: number,
  before: StoredGoal | null | undefined,
  after: StoredGoal | null,
) {
  const { raceGoals } = profileOf(world, userId)
  const now = after ? [after] : []
  const place = before ? raceGoals.indexOf(before) : raceGoals.length
  storeRaces(world, userId, [...raceGoals.slice(0, place), ...now, ...raceGoals.slice(place + 1)])
}
