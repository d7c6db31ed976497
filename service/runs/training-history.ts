/*
 * Generates a runner's past activities and planned sessions by going through the planned outings
 * in order. Each planned occasion first becomes a train set; if it was also carried out before
 * today, it is simulated, recorded as an activity and linked to that set. Ids come from the
 * lengths of the two lists, and each load is judged against a running average, so the order of the
 * occasions matters. trainingHistoryOf does all this at once, while generateHistory lets its
 * caller pause between sessions.
 */
import type { TrainSet } from '../../src/lib/api/records.ts'
import { mondayOf, shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { PACE_LOAD_METHOD } from '../../src/training/zones/intensity-distribution.ts'
import type { Activity } from './activity.ts'
import { courseName } from './courses.ts'
import { simulateOuting } from './simulate-outing.ts'
import { plannedOutingsOf, type PlannedOuting } from './occasions.ts'
import type { Outing } from './outing.ts'
import { completionOf, sessionDetails } from './planned.ts'
import { activityFromOutings } from './record.ts'
import type { SampleRunner } from './runners.ts'
import type { SessionKind } from './sessions.ts'

/** A runner's activities, the oldest first, and their planned sessions, past and future */
export interface TrainingHistory {
  activities: Activity[]
  trainSets: TrainSet[]
}

/** Each person has their own range of activity ids. */
export const firstActivityId = (userId: number) => userId * 100_000 + 1
/** The person whose range contains this id */
export const runnerOfActivity = (activityId: number) => Math.floor(activityId / 100_000)
/**
 * For user 3, activities start at 300001 and planned sessions at 350001, so the two stay apart for
 * up to 50,000 activities.
 */
export const firstTrainSetId = (userId: number) => userId * 100_000 + 50_001

const SHOWN_TO_TEAM = 0.92

const PLAIN_RUNS = new Set<SessionKind>(['recovery', 'easy', 'long'])

/** 滨江绿道晨跑: place and time of day, for unplanned easy runs outdoors; null for all others */
function placeName(
  { session, isPlanned, teamSession }: PlannedOuting,
  { route, startedAt, utcOffset }: Outing,
): string | null {
  if (isPlanned || teamSession || !PLAIN_RUNS.has(session.kind) || !route) return null
  // Adding the offset and then reading the hour as UTC gives the runner's local hour, whatever the
  // time zone of the server.
  const hour = new Date(startedAt + utcOffset * 1000).getUTCHours()
  return courseName(route.course) + (hour < 10 ? '晨跑' : hour < 17 ? '午后跑' : '夜跑')
}

export function trainingHistoryOf(
  runner: SampleRunner,
  userId: number,
  today: DateKey,
  zone: string,
): TrainingHistory {
  const life: TrainingHistory = { activities: [], trainSets: [] }
  // The loop has no body: running the generator to its end is what fills life.
  for (const _ of generateHistory(life, runner, userId, today, zone));
  return life
}

/** Yields before each session, so that other work can run while years of them are made. */
export function* generateHistory(
  { activities, trainSets }: TrainingHistory,
  runner: SampleRunner,
  userId: number,
  today: DateKey,
  zone: string,
): Generator<void> {
  // A moving average of the loads based on pace, null until the first one. Each activity is
  // recorded before its own load is added: after 100, a load of 140 gives 95 + 7 = 102.
  let usualLoad: number | null = null
  // From this day on, sessions are still planned but no longer carried out.
  const restingSince = runner.restsFor ? shiftDateKey(today, -runner.restsFor) : today

  const plan = ({ date, session, threshold }: PlannedOuting): TrainSet => {
    const id = firstTrainSetId(userId) + trainSets.length
    const trainSet = { id, ownerId: userId, date, details: sessionDetails(session, threshold, id) }
    trainSets.push(trainSet)
    return trainSet
  }

  const train = (occasion: PlannedOuting): Activity => {
    const { session, random, teamSession } = occasion
    const outing = simulateOuting(occasion, runner)
    const ownName = placeName(occasion, outing)
    const activity = activityFromOutings([outing], usualLoad, {
      id: firstActivityId(userId) + activities.length,
      userId,
      name: ownName ?? session.name,
      nameSource: ownName && 'AI',
      visibility: teamSession || random.chance(SHOWN_TO_TEAM) ? 'TEAM' : 'PRIVATE',
    })
    activities.push(activity)
    const { trainLoadMethod, avgTrainLoad } = activity.item.summary!
    if (trainLoadMethod === PACE_LOAD_METHOD)
      usualLoad = 0.95 * (usualLoad ?? avgTrainLoad!) + 0.05 * avgTrainLoad!
    return activity
  }

  for (const occasion of plannedOutingsOf(runner, userId, mondayOf(today), zone)) {
    yield
    // Comes before the checks below, so that future, missed and given-up sessions are listed too.
    const trainSet = occasion.isPlanned ? plan(occasion) : null
    if (occasion.date >= today || occasion.outcome === 'missed') continue
    if (occasion.isGivenUp) {
      // The results are dropped. The calls still draw from the occasion's random numbers, but add
      // no activity and leave the usual load as it was.
      simulateOuting(occasion, runner)
      occasion.random.chance(SHOWN_TO_TEAM)
      continue
    }
    if (occasion.date >= restingSince) continue
    const activity = train(occasion)
    if (occasion.teamSession) activity.item.trainResult.correspondingTeamTrainSetId = occasion.teamSession
    if (!trainSet) continue
    // The session was planned two days before the run, so only the runner can say that they belong together.
    if (occasion.outcome === 'made up') {
      // The set was made with the date of the run, so it is moved back here, and neither side gets
      // a link or a completion.
      trainSet.date = shiftDateKey(trainSet.date, -2)
      continue
    }
    // Activity and train set are linked in both directions, and both hold the same completion
    // percentage.
    const { trainResult, summary } = activity.item
    trainSet.correspondingTrainResultId = trainResult.id
    trainSet.completionPercentage = completionOf(trainSet.details, [activity])
    trainResult.correspondingTrainSetId = trainSet.id
    summary!.completePercentage = trainSet.completionPercentage
  }
}
