import { isRecord } from '@/lib/checks'
import type { TrainSet, TrainSetDetails } from '../../src/lib/api/records.ts'
import { isDateKey } from '../../src/lib/time.ts'
import { RACE_DISTANCE_OPTIONS } from '../../src/training/races/race-goals.ts'
import { taskDistanceKm } from '../../src/training/workout/targets.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../answers.ts'
import { requireUser, userOf } from '../sessions.ts'
import { diaryOf, replace, type Diary } from '../training/diary.ts'
import { worldPart } from '../world.ts'

type RaceGoal = Record<string, unknown>

function goalOfSession({ date, details }: TrainSet): RaceGoal[] {
  if (!details?.raceGoalId) return []
  const distanceKm = taskDistanceKm(details.trainTask) ?? undefined
  return [
    {
      goalId: details.raceGoalId,
      planRace: true,
      targetRaceName: details.name,
      targetRaceDate: date,
      scheduledTime: details.scheduledTime,
      raceCategory: 'ROAD',
      raceType: RACE_DISTANCE_OPTIONS.ROAD.find(({ km }) => Math.abs(km - (distanceKm ?? 0)) < 0.01)?.label,
      distanceKm,
    },
  ]
}

/** Everybody's races; at first those that their plan leads to. */
const raceGoals = worldPart('race-goals', () => new Map<number, RaceGoal[]>())
function goalsOf(c: ServiceContext): RaceGoal[] {
  const all = raceGoals(c.get('world'))
  const own = all.get(userOf(c)) ?? diaryOf(c.get('world'), userOf(c)).trainSets.flatMap(goalOfSession)
  all.set(userOf(c), own)
  return own
}

/** A race stands in the calendar as a session of its own. */
function putInCalendar(diary: Diary, goal: RaceGoal) {
  const session = diary.trainSets.find(({ details }) => details?.raceGoalId === goal.goalId)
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
      targetValue: { targetType: 'DISTANCE', value: Number(goal.distanceKm), unit: 'KM' },
    },
  }
  if (session) replace(diary.trainSets, session, { ...session, date, details })
  else diary.trainSets.push({ id: diary.nextTrainSetId++, ownerId: diary.userId, date, details })
}

const routes: Routes = (api) => {
  api.get('/ai/athlete-profile', requireUser, (c) => ok(c, { raceGoals: goalsOf(c) }))

  api.put('/ai/athlete-profile/races/:goalId', requireUser, async (c) => {
    const body = await c.req.json()
    if (!isRecord(body) || !isDateKey(body.targetRaceDate)) return refuse(c, 'invalid-request')
    const goal = { ...body, goalId: c.req.param('goalId') }
    const goals = goalsOf(c)
    const stored = goals.find(({ goalId }) => goalId === goal.goalId)
    if (stored) replace(goals, stored, goal)
    else goals.push(goal)
    putInCalendar(diaryOf(c.get('world'), userOf(c)), goal)
    return ok(c, goal)
  })
}

export default routes
