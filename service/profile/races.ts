import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import { isRecord } from '../../src/lib/checks.ts'
import { isDateKey, type DateKey } from '../../src/lib/time.ts'
import { raceGoalDistanceKm, raceGoalFormRow } from '../../src/training/races/race-goals.ts'
import { replaceRecord, type Diary } from '../training/diary.ts'
import type { StoredGoal, StoredProfile } from './athlete-profile.ts'

/** Puts the profile's races into the calendar. */

/** The race's session in the calendar */
const sessionOf = ({ trainSets }: Diary, { goalId }: StoredGoal) =>
  trainSets.find(({ details }) => details?.raceGoalId && details.raceGoalId === goalId)

/** If a cancelled race is restored unchanged, its session comes back as it was. */
function putInCalendar(diary: Diary, goal: StoredGoal) {
  const session = sessionOf(diary, goal)
  const calledOff = diary.calledOff.get(JSON.stringify(goal))
  if (!session && calledOff) return void diary.trainSets.push(calledOff)
  const date = String(goal.targetRaceDate)
  const details: TrainSetDetails = {
    setType: 'SINGLE',
    activityType: 'RUN',
    purpose: '比赛',
    ...session?.details,
    raceGoalId: String(goal.goalId),
    name: String(goal.targetRaceName ?? goal.raceType),
    scheduledTime: goal.scheduledTime ? String(goal.scheduledTime) : null,
    trainTask: {
      kind: 'SINGLE',
      name: '比赛',
      targetType: 'DISTANCE',
      targetValue: {
        targetType: 'DISTANCE',
        value: raceGoalDistanceKm(raceGoalFormRow(goal)) ?? 0,
        unit: 'KM',
      },
    },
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
  const known = new Set(before.map((goal) => JSON.stringify(goal)))
  for (const goal of now)
    if (goal.planRace && isDateKey(goal.targetRaceDate) && !known.has(JSON.stringify(goal)))
      putInCalendar(diary, goal)
  const kept = new Set(now.map(({ goalId }) => goalId))
  for (const goal of before) {
    const session = kept.has(goal.goalId) ? undefined : sessionOf(diary, goal)
    if (!session || session.date < today) continue
    diary.trainSets.splice(diary.trainSets.indexOf(session), 1)
    diary.calledOff.set(JSON.stringify(goal), session)
  }
}

/** Stores one race in the profile and in the calendar. */
export function storeGoal(diary: Diary, { raceGoals }: StoredProfile, goal: StoredGoal) {
  const stored = raceGoals.find(({ goalId }) => goalId === goal.goalId)
  if (stored) replaceRecord(raceGoals, stored, goal)
  else raceGoals.push(goal)
  putInCalendar(diary, goal)
}

/**
 * Restores a race that the coach changed or removed, or removes one that he added. Returns false if there is nothing to
 * undo.
 */
export function undoGoal({ raceGoals }: StoredProfile, goalId: string, previous: unknown): boolean {
  const stored = raceGoals.find((goal) => goal.goalId === goalId)
  if (isRecord(previous)) {
    if (stored) replaceRecord(raceGoals, stored, previous)
    else raceGoals.push(previous)
    return true
  }
  if (stored) raceGoals.splice(raceGoals.indexOf(stored), 1)
  return stored !== undefined
}
