import type { TrainSet } from '../../src/lib/api/records.ts'
import { todayOf } from '../people.ts'
import { profileOf, storeProfile, type StoredGoal } from '../profile/athlete-profile.ts'
import { updateRacesInCalendar } from '../profile/races.ts'
import { toPlanSession } from '../runs/plan-sessions.ts'
import { diaryOf } from '../training/diary.ts'
import { removeTrainSets } from '../training/linking.ts'
import type { World } from '../world.ts'
import { writeSession } from './applying-plans.ts'
import { changePlanDays, isRaceRun, planDayOn } from './plan-days.ts'
import { ownRaceTest, unfinishedTrainSets, updatePlansFromCalendar } from './calendar-days.ts'
import { planOn, plansOf, type SavedPlan } from './saved-plans.ts'

/** Plans follow the runner's own race to which they lead, so that the calendar never has a second one. */

/** If the runner enters a race on the day on which the plan has already put one into the calendar, the two become one. */
function joinRaces(world: World, saved: SavedPlan, race: TrainSet) {
  const diary = diaryOf(world, saved.userId)
  const planned = unfinishedTrainSets(diary, race.date).find(
    ({ id, details }) => id !== race.id && saved.trainSetIds.has(id) && isRaceRun(toPlanSession(details!)),
  )
  if (!planned) return
  removeTrainSets(diary, [planned])
  saved.trainSetIds.delete(planned.id)
  writeSession(world, saved, planned.date, toPlanSession(planned.details!))
}

/** Once the race has moved or was cancelled, a plan that isn't in the calendar yet has none on the old day, either. */
function updateRaceDay(saved: SavedPlan, isThere: boolean, at: string) {
  const raceDate = saved.plan.raceDate!
  const day = planDayOn(saved.plan, raceDate)
  if (!day || isThere === day.sessions.some(isRaceRun)) return
  const sessions = isThere
    ? [...planDayOn(saved.first, raceDate)!.sessions.filter(isRaceRun), ...day.sessions]
    : day.sessions.filter((session) => !isRaceRun(session))
  changePlanDays(saved, new Map([[raceDate, sessions]]), { source: 'CALENDAR', at })
}

/** The runner has entered another race in place of one that they deleted: it becomes the plan's. */
function replaceRace(world: World, saved: SavedPlan, { date, details }: TrainSet) {
  saved.raceGoalId = details!.raceGoalId
  if (planOn(world, saved.userId, date) !== saved) return
  for (const session of planDayOn(saved.first, date)!.sessions.filter(isRaceRun))
    writeSession(world, saved, date, session)
}

/** Call it after a plan was made. Plans whose race day is over stay as they were. */
export function updatePlansFromRaces(world: World, userId: number) {
  const today = todayOf(world, userId)
  const plans = plansOf(world, userId).filter(({ plan: { raceDate } }) => raceDate && raceDate >= today)
  const races = () => diaryOf(world, userId).trainSets.filter(ownRaceTest(world, userId))
  for (const saved of plans) {
    const race = races().find(({ date }) => date === saved.plan.raceDate)
    if (!race) continue
    saved.raceGoalId ??= race.details!.raceGoalId
    joinRaces(world, saved, race)
    const isGone = races().every(({ details }) => details!.raceGoalId !== saved.raceGoalId)
    if (isGone) replaceRace(world, saved, race)
  }
  updatePlansFromCalendar(world, userId)
  for (const saved of plans.filter(({ raceGoalId }) => raceGoalId)) {
    const race = races().find(({ details }) => details!.raceGoalId === saved.raceGoalId)
    // If its session is the plan's, the day has just been updated from the calendar.
    if (!race || !saved.trainSetIds.has(race.id))
      updateRaceDay(saved, race?.date === saved.plan.raceDate, world.now().toISOString())
  }
}

/** Stores the runner's races in their profile, and updates the calendar and the plans. */
export function storeRaces(world: World, userId: number, raceGoals: StoredGoal[]) {
  const before = profileOf(world, userId)
  updateRacesInCalendar(diaryOf(world, userId), before.raceGoals, raceGoals, todayOf(world, userId))
  storeProfile(world, userId, { ...before, raceGoals })
  updatePlansFromRaces(world, userId)
}

/** Stores a race that was added, changed or removed. `before` is null if it is new, `after` if it is removed. */
export function storeRace(
  world: World,
  userId: number,
  before: StoredGoal | null | undefined,
  after: StoredGoal | null,
) {
  const { raceGoals } = profileOf(world, userId)
  const now = after ? [after] : []
  const place = before ? raceGoals.findIndex(({ goalId }) => goalId === before.goalId) : raceGoals.length
  storeRaces(world, userId, [...raceGoals.slice(0, place), ...now, ...raceGoals.slice(place + 1)])
}
