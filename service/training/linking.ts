import { changeActivity, replaceRecord, trainSetWithId, type Diary } from './diary.ts'
import type { Activity } from '../runs/activity.ts'
import { completionOf } from '../runs/planned.ts'
import { pairKey } from '../../src/training/days/claims.ts'

/** Links activities to the planned sessions that they fulfilled, and calculates how much of a session was done. */

const carriesOut = (trainSetId: number) => (activity: Activity) =>
  activity.item.trainResult.correspondingTrainSetId === trainSetId

/** Call it whenever the activities linked to a session have changed. */
export function updateCompletion(diary: Diary, trainSetId: number | null | undefined) {
  const trainSet = trainSetId && trainSetWithId(diary, trainSetId)
  if (!trainSet) return
  const done = diary.activities.filter(carriesOut(trainSetId))
  const completionPercentage = done.length ? completionOf(trainSet.details, done) : null
  replaceRecord(diary.trainSets, trainSet, {
    ...trainSet,
    correspondingTrainResultId: done[0]?.item.trainResult.id ?? null,
    completionPercentage,
  })
  for (const activity of done) {
    const { trainResult, summary } = activity.item
    const item = { trainResult, summary: { ...summary, completePercentage: completionPercentage } }
    replaceRecord(diary.activities, activity, { ...activity, item })
  }
}

/** Links activities to a session of the runner's own plan. They lose any link to a team's session. */
export function linkRuns(diary: Diary, trainSetId: number, activities: readonly Activity[]) {
  const earlier = activities.map(({ item }) => item.trainResult.correspondingTrainSetId)
  const changes = { correspondingTrainSetId: trainSetId, correspondingTeamTrainSetId: null }
  for (const activity of activities) changeActivity(diary, activity, changes)
  for (const id of new Set([...earlier, trainSetId])) updateCompletion(diary, id)
}

/** Keeps the calendar from matching the two again. */
function rememberUnlinked(diary: Diary, { item }: Activity, trainSetId: number | null | undefined) {
  if (trainSetId) diary.unlinked = new Set([...diary.unlinked, pairKey(item.trainResult.id, trainSetId)])
}

/** Links activities to a team's session; null unlinks them. Either way they lose any link to the runner's own plan. */
export function linkToTeamSession(diary: Diary, trainSetId: number | null, activities: readonly Activity[]) {
  for (const activity of activities) {
    const { correspondingTrainSetId: earlier, correspondingTeamTrainSetId: teams } = activity.item.trainResult
    if (trainSetId === null) rememberUnlinked(diary, activity, teams)
    const changes = { correspondingTeamTrainSetId: trainSetId, correspondingTrainSetId: null }
    changeActivity(diary, activity, changes)
    updateCompletion(diary, earlier)
  }
}

export function unlinkRuns(diary: Diary, trainSetId: number, activities: readonly Activity[]) {
  for (const activity of activities.filter(carriesOut(trainSetId))) {
    rememberUnlinked(diary, activity, trainSetId)
    const { trainResult, summary } = activity.item
    replaceRecord(diary.activities, activity, {
      ...activity,
      item: {
        trainResult: { ...trainResult, correspondingTrainSetId: null },
        summary: { ...summary, completePercentage: null },
      },
    })
  }
  updateCompletion(diary, trainSetId)
}

/** The activities stay, and are only unlinked. */
export function removeTrainSets(diary: Diary, trainSets: readonly { id: number }[]): number {
  const ids = trainSets.map(({ id }) => id)
  const removed = diary.trainSets.filter(({ id }) => ids.includes(id))
  for (const { id } of removed) unlinkRuns(diary, id, diary.activities)
  diary.trainSets = diary.trainSets.filter(({ id }) => !ids.includes(id))
  return removed.length
}

export function removeActivity(diary: Diary, activity: Activity) {
  diary.activities = diary.activities.filter((other) => other !== activity)
  updateCompletion(diary, activity.item.trainResult.correspondingTrainSetId)
}
