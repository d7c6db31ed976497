import type { PlanMatchAction } from '../../src/lib/api/plan-match.ts'
import { isRecord } from '../../src/lib/checks.ts'
import { fail, ok, refuse, type Routes, type ServiceContext } from '../answers.ts'
import { requireUser, userOf } from '../sessions.ts'
import { activityWithId, diaryOf } from '../training/diary.ts'
import { decide, matchOf, pendingMatches } from '../training/plan-match.ts'

/** Which planned session each run of the caller carried out. */
const routes: Routes = (api) => {
  const path = '/statistic/train/:id{[0-9]+}/plan-match'
  const ownDiary = (c: ServiceContext) => diaryOf(c.get('world'), userOf(c))

  api.get('/statistic/train/plan-match/pending', requireUser, (c) =>
    ok(c, pendingMatches(c.get('world'), ownDiary(c))),
  )

  api.get(path, requireUser, (c) => {
    const diary = ownDiary(c)
    const activity = activityWithId(diary, Number(c.req.param('id')))
    return activity ? ok(c, matchOf(c.get('world'), diary, activity)) : fail(c, 404, 'train-result-not-found')
  })

  api.post(path, requireUser, async (c) => {
    const said: unknown = await c.req.json()
    const world = c.get('world')
    const diary = ownDiary(c)
    const id = Number(c.req.param('id'))
    const activity = activityWithId(diary, id)
    if (!activity) return fail(c, 404, 'train-result-not-found')
    if (!isRecord(said)) return refuse(c, 'invalid-request')
    const refusal = decide(world, diary, activity, said as unknown as PlanMatchAction)
    return refusal ? refuse(c, refusal) : ok(c, matchOf(world, diary, activityWithId(diary, id)!))
  })
}

export default routes
