/*
 * Stores the role that a runner gives to one segment of a run, under the segment's `roleKey` in
 * the activity's `roles`.
 */
import type { SegmentRole } from '../../src/training/zones/segmentation.ts'
import type { Activity } from '../runs/activity.ts'
import { ROLES, segmentationOf } from '../runs/segmentation.ts'
import { activityWithId, replaceRecord, type Diary } from './diary.ts'
import { updateCompletion } from './linking.ts'

export const isRole = (value: unknown): value is SegmentRole => ROLES.includes(value as SegmentRole)

/** Undefined if the run has no such segment, or if its segments or their roles have changed since */
export function setSegmentRole(
  diary: Diary,
  activity: Activity,
  { segmentId, segmentationRevision }: { segmentId?: unknown; segmentationRevision?: unknown },
  role: SegmentRole | null,
): Activity | undefined {
  const segmentation = segmentationOf(activity)?.segmentation
  const segment = segmentation?.segments?.find((one) => one.segmentId === segmentId)
  // A segment id alone isn't enough, since the same id could mean another stretch after a new
  // segmentation.
  if (!segment || segmentation?.revision !== segmentationRevision) return undefined

  // The previous choice is taken out first, so null clears it and the other roles stay.
  const { [segment.roleKey!]: _, ...others } = activity.roles ?? {}
  const roles = role ? { ...others, [segment.roleKey!]: role } : others
  replaceRecord(diary.activities, activity, { ...activity, roles })
  // Must follow the replacement, because it gets only the diary and has to find the new roles
  // there.
  updateCompletion(diary, activity.item.trainResult.correspondingTrainSetId)
  return activityWithId(diary, activity.item.trainResult.id)
}
