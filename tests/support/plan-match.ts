import { sampleId } from '../../service/people.ts'
import { changeActivity, diaryOf, replace, trainSetWithId } from '../../service/training/diary.ts'
import type { World } from '../../service/world.ts'
import { shiftDateKey } from '../../src/lib/time.ts'

/** The runner's last run was meant for the day before, and nobody has said yet that it was that session. */
export function putOffLastRun(world: World) {
  const diary = diaryOf(world, sampleId.runner)
  const run = diary.activities.filter(({ item }) => item.trainResult.activityType === 'RUN').at(-1)!
  const session = trainSetWithId(diary, run.item.trainResult.correspondingTrainSetId!)!
  const plan = { date: shiftDateKey(session.date, -1), correspondingTrainResultId: null }
  replace(diary.trainSets, session, { ...session, ...plan, completionPercentage: null })
  changeActivity(diary, run, { correspondingTrainSetId: undefined })
  return { diary, activityId: run.item.trainResult.id, sessionId: session.id }
}
