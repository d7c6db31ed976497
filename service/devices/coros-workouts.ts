import type { CorosWorkoutSendResult } from '../../src/lib/api/coros.ts'
import { todayOf } from '../people.ts'
import { diaryOf, trainSetWithId } from '../training/diary.ts'
import { worldPart, type World } from '../world.ts'
import { isOnWatch, sendToWatch } from './coros-sessions.ts'

/** Single workouts that the coach has drafted for the watch. What is on the watch already isn't sent again. */

interface Workout {
  draftToken: string
  userId: number
  trainSetId: number
}

const workouts = worldPart('coros-workouts', () => new Map<string, Workout>())

export const draftWorkout = (world: World, workout: Workout) =>
  workouts(world).set(workout.draftToken, workout)

/** A returned string is an error code. */
export function sendWorkout(
  world: World,
  userId: number,
  draftToken: string,
): CorosWorkoutSendResult | string {
  const workout = workouts(world).get(draftToken)
  if (!workout) return 'coros-draft-expired'
  if (workout.userId !== userId) return 'coros-draft-not-yours'
  const trainSet = trainSetWithId(diaryOf(world, userId), workout.trainSetId)
  if (!trainSet) return 'coros-draft-expired'
  if (trainSet.date < todayOf(world, userId)) return 'coros-draft-date-passed'
  if (isOnWatch(world, userId, trainSet)) return { alreadyThere: true, onCalendar: true }
  return { alreadyThere: false, onCalendar: sendToWatch(world, userId, trainSet) }
}
