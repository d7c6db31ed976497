import type { TrainSet, TrainSetDetails } from '../../src/lib/api/records.ts'
import { isRecord } from '../../src/lib/checks.ts'
import { isDateKey, type DateKey } from '../../src/lib/time.ts'
import { withSameNotes } from '../runs/plan-sessions.ts'
import { replaceRecord, trainSetWithId, type Diary } from './diary.ts'

/** Planned sessions as runners write and change them */

/** The session that the runner has sent, with its stored id, owner and completion. Null if it isn't valid */
function trainSetFrom(body: unknown, stored: Pick<TrainSet, 'id' | 'ownerId'> & Partial<TrainSet>) {
  if (!isRecord(body) || !isDateKey(body.date) || !isRecord(body.details)) return null
  const { id, ownerId, correspondingTrainResultId = null, completionPercentage = null } = stored
  const { date } = body
  // If it was only moved, it keeps the stored details, so that its plan still recognises it.
  const sent = body.details as TrainSetDetails
  const isAsBefore = JSON.stringify(sent) === JSON.stringify(stored.details)
  const details = isAsBefore ? stored.details : withSameNotes(sent, stored.details)
  const trainSet: TrainSet = {
    ...stored,
    ...body,
    id,
    ownerId,
    date,
    details,
    correspondingTrainResultId,
    completionPercentage,
  }
  return trainSet
}

export function planSession(diary: Diary, body: unknown): TrainSet | null {
  const trainSet = trainSetFrom(body, { id: diary.nextTrainSetId, ownerId: diary.userId })
  if (!trainSet) return null
  diary.nextTrainSetId++
  diary.trainSets.push(trainSet)
  return trainSet
}

/** The changed session, or an error code */
export function changeSession(diary: Diary, id: number, body: unknown, today: DateKey): TrainSet | string {
  const stored = trainSetWithId(diary, id)
  if (!stored) return 'trainset-not-found'
  const trainSet = trainSetFrom(body, stored)
  if (!trainSet) return 'invalid-request'
  // A missed session may still be moved to today or later.
  if (trainSet.date < today) return 'cannot-update-historical-trainset'
  if (stored.correspondingTrainResultId) return 'cannot-update-today-having-result'
  return replaceRecord(diary.trainSets, stored, trainSet)
}
