import { isRecord } from '../../src/lib/checks.ts'
import { fail, ok, refuse, type Routes } from '../responses.ts'
import { ownActivity, ownDiary } from '../training/own-diary.ts'
import { detailOf } from '../training/diary.ts'
import { isRole, setSegmentRole } from '../training/segment-roles.ts'

/** Corrects what a part of a run was, such as the warm-up; null lets the service decide again. */
const routes: Routes = (api) => {
  api.put('/statistic/train/:id{[0-9]+}/segment-role', async (c) => {
    const change: unknown = await c.req.json()
    const activity = ownActivity(c)
    if (!activity) return fail(c, 404, 'train-result-not-found')
    if (!isRecord(change) || !(change.role === null || isRole(change.role)))
      return refuse(c, 'invalid-request')
    const named = setSegmentRole(ownDiary(c), activity, change, change.role)
    return named ? ok(c, detailOf(named)) : fail(c, 409, 'segment-role-stale')
  })
}

export default routes
