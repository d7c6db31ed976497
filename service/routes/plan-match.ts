/*
 * Shows how a run of the caller is linked to a planned session and carries out the caller's
 * decision about that link. Everything starts from the caller's own diary, so an id from another
 * diary is answered with 404.
 */
import type { PlanMatchAction } from '../../src/lib/api/plan-match.ts'
import { isRecord } from '../../src/lib/checks.ts'
import { fail, ok, refuse, type Routes } from '../responses.ts'
import { ownActivity, ownDiary } from '../training/own-diary.ts'
import { activityWithId } from '../training/diary.ts'
import { decideTeamMatch, matchWithTeam, pendingMatches } from '../teams/plan-match.ts'
import { moveSessionBeforeLastRun } from '../training/plan-match.ts'

/**
 * Links between the caller's runs and planned sessions.
 *
 *   POST /api/sample/put-off-run   moves the session of the last linked run to the day before, and unlinks the two
 */
const routes: Routes = (api) => {
  // The id takes digits only, which keeps this path apart from `plan-match/pending`.
  const path = '/statistic/train/:id{[0-9]+}/plan-match'
  api.post('/sample/put-off-run', (c) => ok(c, moveSessionBeforeLastRun(ownDiary(c))))

  api.get('/statistic/train/plan-match/pending', (c) => ok(c, pendingMatches(c.get('world'), ownDiary(c))))

  api.get(path, (c) => {
    const activity = ownActivity(c)
    return activity
      ? ok(c, matchWithTeam(c.get('world'), ownDiary(c), activity))
      : fail(c, 404, 'train-result-not-found')
  })

  api.post(path, async (c) => {
    const decision: unknown = await c.req.json()
    const world = c.get('world')
    const diary = ownDiary(c)
    const id = Number(c.req.param('id'))
    const activity = activityWithId(diary, id)
    if (!activity) return fail(c, 404, 'train-result-not-found')
    if (!isRecord(decision)) return refuse(c, 'invalid-request')
    // `isRecord` has only shown that the body is an object. The cast checks nothing, so the fields
    // of the decision reach `decideTeamMatch` as they were sent.
    const refusal = decideTeamMatch(world, diary, activity, decision as unknown as PlanMatchAction)
    // The activity is looked up again so that the answer shows the diary after the decision, even
    // if the entry was replaced.
    return refusal ? refuse(c, refusal) : ok(c, matchWithTeam(world, diary, activityWithId(diary, id)!))
  })
}

export default routes
