import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import { isDateKey, type DateKey } from '../../src/lib/time.ts'
import { raceGoalDistanceKm, raceGoalFormRow } from '../../src/training/races/race-goals.ts'
import { treeDistanceKm } from '../../src/training/workout/walk.ts'
import { replaceRecord, type Diary } from '../training/diary.ts'
import type { StoredGoal } from './athlete-profile.ts'

/** Puts the profile's races into the calendar. */

/** What the calendar shows of a race; empty if the race isn't in it */
function shownOf(goal: StoredGoal): string {
  const race = raceGoalFormRow(goal)
  const { targetRaceName, raceType, targetRaceDate, scheduledTime } = race
  if (!goal.planRace || !isDateKey(targetRaceDate)) return ''
  const km = raceGoalDistanceKm(race)
  return JSON.stringify([goal.goalId, targetRaceName || raceType, targetRaceDate, scheduledTime, km])
}

/** The race's session in the calendar */
const sessionOf = ({ trainSets }: Diary, { goalId }: StoredGoal) =>
  trainSets.find(({ details }) => details?.raceGoalId && details.raceGoalId === goalId)

/** The session's workout and pace if it is still as long as the race; otherwise one without a pace */
function workoutOver(km: number, { trainTask, paceRange }: TrainSetDetails): TrainSetDetails {
  // Distances may be rounded to metres.
  if (Math.abs(treeDistanceKm(trainTask) - km) < 0.001) return { trainTask, ...(paceRange && { paceRange }) }
  const targetValue = { targetType: 'DISTANCE', value: km, unit: 'KM' } as const
  return { trainTask: { kind: 'SINGLE', name: '比赛', targetType: 'DISTANCE', targetValue } }
}

/** If a cancelled race is restored unchanged, its session comes back as it was. */
function putInCalendar(diary: Diary, goal: StoredGoal) {
  const session = sessionOf(diary, goal)
  const calledOff = diary.calledOff.get(shownOf(goal))
  if (!session && calledOff) return void diary.trainSets.push(calledOff)
  const race = raceGoalFormRow(goal)
  const date = race.targetRaceDate as DateKey
  const { trainTask, paceRange, ...others } = session?.details ?? {}
  const details: TrainSetDetails = {
    setType: 'SINGLE',
    activityType: 'RUN',
    purpose: '比赛',
    ...others,
    raceGoalId: String(goal.goalId),
    name: race.targetRaceName || race.raceType,
    scheduledTime: race.scheduledTime || null,
    ...workoutOver(raceGoalDistanceKm(race) ?? 0, { trainTask, paceRange }),
  }
  if (session) replaceRecord(diary.trainSets, session, { ...session, date, details })
  else diary.trainSets.push({ id: diary.nextTrainSetId++, ownerId: diary.userId, date, details })
}

/** Updates the calendar after the goals have changed. Past races stay in it, even if their goal is deleted. */
export function updateRacesInCalendar(
  diary: Diary,
  before: readonly StoredGoal[],
  now: readonly StoredGoal[],
  today: DateKey,
) {
  const known = new Set(['', ...before.map(shownOf)])
  for (const goal of now) if (!known.has(shownOf(goal))) putInCalendar(diary, goal)
  const kept = new Set(now.map(({ goalId }) => goalId))
  for (const goal of before) {
    const session = kept.has(goal.goalId) ? undefined : sessionOf(diary, goal)
    if (!session || session.date < today) continue
    diary.trainSets.splice(diary.trainSets.indexOf(session), 1)
    diary.calledOff.set(shownOf(goal), session)
  }
}
