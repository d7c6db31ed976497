import { isRecord } from '../../src/lib/checks.ts'
import type { SegmentRole } from '../../src/training/zones/segmentation.ts'
import { fail, ok, refuse, type Routes } from '../answers.ts'
import { requireUser, userOf } from '../sessions.ts'
import { activityWithId, detailOf, diaryOf, replace } from '../training/diary.ts'
import { recount } from '../training/pairing.ts'
import { divide, ROLES } from '../training/segmentation.ts'

const isRole = (value: unknown): value is SegmentRole => ROLES.includes(value as SegmentRole)

/** What a part of a run was, in the runner's own words; null leaves it to the service again. */
const routes: Routes = (api) => {
  api.put('/statistic/train/:id{[0-9]+}/segment-role', requireUser, async (c) => {
    const change: unknown = await c.req.json()
    const diary = diaryOf(c.get('world'), userOf(c))
    const id = Number(c.req.param('id'))
    const activity = activityWithId(diary, id)
    if (!activity) return fail(c, 404, 'train-result-not-found')
    if (!isRecord(change) || !(change.role === null || isRole(change.role)))
      return refuse(c, 'invalid-request')

    const segmentation = divide(activity)?.segmentation
    const segment = segmentation?.segments?.find(({ segmentId }) => segmentId === change.segmentId)
    if (!segment || segmentation?.revision !== change.segmentationRevision)
      return fail(c, 409, 'segment-role-stale')

    const { [segment.roleKey!]: _, ...others } = activity.roles ?? {}
    const roles = change.role ? { ...others, [segment.roleKey!]: change.role } : others
    replace(diary.activities, activity, { ...activity, roles })
    recount(diary, activity.item.trainResult.correspondingTrainSetId)
    return ok(c, detailOf(activityWithId(diary, id)!))
  })
}

export default routes
