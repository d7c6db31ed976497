import type { ServiceContext } from '../responses.ts'
import type { Activity } from '../runs/activity.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { activityWithId, diaryOf, type Diary } from './diary.ts'

/** The training of whoever calls. Another's record is refused with the same words as one that doesn't exist. */
export const ownDiary = (c: ServiceContext): Diary => diaryOf(c.get('world'), userIdOf(c))

/** By default the one that the address names */
export const ownActivity = (c: ServiceContext, id: unknown = c.req.param('id')): Activity | undefined =>
  activityWithId(ownDiary(c), Number(id))
