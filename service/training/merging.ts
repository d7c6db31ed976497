import { parseDurationSeconds } from '../../src/lib/durations.ts'
import { kilometresOf, type Activity } from '../runs/activity.ts'
import { activityFromOutings } from '../runs/record.ts'
import type { World } from '../world.ts'
import { activityWithId, addActivity, trainSetWithId, type Diary } from './diary.ts'
import { feedbackByActivity, feedbackOnAll } from './feedback.ts'
import { unlinkRuns, updateCompletion } from './linking.ts'
import { copyNotes } from './notes.ts'
import { copyProofs } from './proofs.ts'

/** Merges the parts of a workout that were recorded separately, and splits them again. */

const MAX_PARTS = 6
const OVERLAP = 5_000
const LONGEST_GAP = 3 * 3_600_000

const startOf = ({ item }: Activity) => Date.parse(item.trainResult.date)
const endOf = (activity: Activity) =>
  startOf(activity) + parseDurationSeconds(activity.item.summary?.totalTime) * 1000

const inOrder = (activities: readonly Activity[]) => [...activities].sort((a, b) => startOf(a) - startOf(b))

/** Returns an error code if these activities can't be merged. */
export function mergeFault(activities: readonly Activity[]): string | null {
  if (activities.length < 2) return 'merge-activities-need-two'
  if (activities.length > MAX_PARTS) return 'merge-activities-too-many'
  if (activities.some(({ item }) => item.trainResult.entrySource === 'MANUAL'))
    return 'merge-activities-manual'
  if (activities.some(({ outings }) => !outings.length)) return 'merge-activities-need-series'
  if (activities.some(({ corrections }) => corrections)) return 'merge-activities-corrected'
  const sports = new Set(activities.map(({ item }) => item.trainResult.activityType))
  if (sports.size > 1) return 'merge-activities-sport-mismatch'
  const parts = inOrder(activities)
  const gaps = parts.slice(1).map((part, index) => startOf(part) - endOf(parts[index]!))
  if (gaps.some((gap) => gap < -OVERLAP)) return 'merge-activities-overlap'
  return gaps.some((gap) => gap > LONGEST_GAP) ? 'merge-activities-gap-too-long' : null
}

const planOf = ({ item }: Activity) => item.trainResult.correspondingTrainSetId

/**
 * The longest part gives the name. It also gives description and session if it has them, otherwise another part does.
 * What the runner has told about the parts is copied, so they have it back when they are split again.
 */
export function mergeDiaryActivities(world: World, diary: Diary, activities: readonly Activity[]): Activity {
  const parts = inOrder(activities)
  const main = parts.reduce((most, part) => (kilometresOf(part) > kilometresOf(most) ? part : most))
  const { userId, name, nameSource } = main.item.trainResult
  const candidates = [main, ...parts].map(({ item }) => item.trainResult)
  // If one part is private, the merged activity is, too.
  const { visibility } = candidates.find((part) => part.visibility === 'PRIVATE') ?? main.item.trainResult
  const { correspondingTrainSetId, correspondingTeamTrainSetId } =
    candidates.find((part) => part.correspondingTrainSetId ?? part.correspondingTeamTrainSetId) ??
    main.item.trainResult
  const merged = activityFromOutings(
    parts.flatMap(({ outings }) => outings),
    main.usualLoad,
    {
      id: diary.nextActivityId++,
      userId,
      name,
      nameSource,
      visibility,
      description: candidates.find(({ description }) => description)?.description,
      correspondingTrainSetId,
      correspondingTeamTrainSetId,
      nativeMetricsJson: { merge: { trainResultIds: parts.map(({ item }) => item.trainResult.id) } },
    },
  )
  diary.activities = diary.activities.filter((activity) => !activities.includes(activity))
  addActivity(diary, { ...merged, parts })
  for (const plan of new Set(parts.map(planOf))) updateCompletion(diary, plan)

  const { id } = merged.item.trainResult
  const told = [...new Set(candidates)].flatMap((part) => feedbackByActivity(world).get(part.id) ?? [])
  if (told.length) feedbackByActivity(world).set(id, feedbackOnAll(told))
  for (const part of parts) {
    copyNotes(world, part.item.trainResult.id, id, (startOf(part) - startOf(merged)) / 1000)
    copyProofs(world, part.item.trainResult.id, id)
  }
  return activityWithId(diary, id)!
}

/** Restores the parts as they were, but without links to sessions deleted from the runner's plan since. */
export function splitMergedActivity(diary: Diary, merged: Activity): Activity[] {
  diary.activities = diary.activities.filter((activity) => activity !== merged)
  for (const part of merged.parts!) {
    addActivity(diary, part)
    const plan = planOf(part)
    if (plan && !trainSetWithId(diary, plan)) unlinkRuns(diary, plan, [part])
  }
  for (const plan of new Set([merged, ...merged.parts!].map(planOf))) updateCompletion(diary, plan)
  return merged.parts!.map(({ item }) => activityWithId(diary, item.trainResult.id)!)
}
