/*
 * Keeps the caller's private names for other people and lets them follow teammates. Remarks live
 * in a Map per caller that is edited directly, while following goes through helpers. Both take the
 * other person's id from the address.
 */
import { trimmedText } from '../../src/lib/checks.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { people } from '../people.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { follow, follows, unfollow } from '../visibility/following.ts'
import { privateNamesOf } from '../visibility/remarks.ts'
import { commonTeams } from '../teams/teams.ts'

const LONGEST_REMARK = 50

/** The caller's private names for others, and the teammates whom they follow */
const routes: Routes = (api) => {
  // The PUT route below changes this Map and makes no separate call to save it, so it depends on
  // getting the stored Map and not a copy.
  const ownRemarks = (c: ServiceContext) => privateNamesOf(c.get('world'), userIdOf(c))
  api.get('/user/remarks', (c) =>
    ok(
      c,
      [...ownRemarks(c)].map(([targetUserId, remark]) => ({ targetUserId, remark })),
    ),
  )
  api.put('/user/remarks/:userId{[0-9]+}', async (c) => {
    const targetUserId = Number(c.req.param('userId'))
    const remark = trimmedText((await c.req.json()).remark)
    // The person only has to exist; unlike following, a remark doesn't require a common team.
    if (!people(c.get('world')).has(targetUserId)) return refuse(c, 'user-not-found')
    if (remark.length > LONGEST_REMARK) return refuse(c, 'remark-too-long')
    const own = ownRemarks(c)
    // An empty remark deletes the entry instead of storing an empty name, and the answer then
    // holds null.
    if (remark) own.set(targetUserId, remark)
    else own.delete(targetUserId)
    return ok(c, { targetUserId, remark: remark || null })
  })

  const followed = '/subscription/:userId{[0-9]+}'
  const otherIn = (c: ServiceContext) => Number(c.req.param('userId'))
  api.get(`${followed}/status`, (c) => ok(c, follows(c.get('world'), userIdOf(c), otherIn(c))))
  api.post(followed, (c) => {
    if (!commonTeams(c.get('world'), userIdOf(c), otherIn(c)).length) return refuse(c, 'not-teammates')
    follow(c.get('world'), userIdOf(c), otherIn(c))
    return ok(c)
  })
  api.delete(followed, (c) => {
    // No common team is needed here, so somebody can still unfollow a person after their last
    // shared team has ended.
    unfollow(c.get('world'), userIdOf(c), otherIn(c))
    return ok(c)
  })
}

export default routes
