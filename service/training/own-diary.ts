import type { ServiceContext } from '../responses.ts'
import type { Activity } from '../runs/activity.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { activityWithId, diaryOf, type Diary } from './diary.ts'

/** The caller's own training. Other people's records get the same refusal as records that don't exist. */
export const ownDiary = (c: ServiceContext): Diary => diaryOf(c.get('world'), userIdOf(c))

/** By default the activity whose id is in the path */
export const ownActivity = (c: ServiceContext, id: unknown = c.req.param('id')): Activity | undefined =>
  activityWithId(ownDiary(c), Number(id))
