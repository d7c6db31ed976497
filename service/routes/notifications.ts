/*
 * Serves the caller's notices and the marks for system updates they have read, with two sample
 * routes that cause notices. No timer runs here: notices that have come due are put into the inbox
 * when somebody asks for it, so `ownNotices` has to do that work before it reads the list. Paging,
 * counting and marking one notice all start from that list.
 */
import { ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { remindOfSignups } from '../discussion/reminders.ts'
import { inboxOf, markAllNoticesRead, notify } from '../notices.ts'
import { personNamed } from '../people.ts'
import { readableNotices } from '../readable-notices.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { notifyFollower } from '../visibility/following.ts'
import { sendDueReplies } from '../talk/answering.ts'
import { notifyOfSession, sessionSnapshot } from '../teams/session-notices.ts'
import { planForTeam, teamSessionsOf } from '../teams/sessions.ts'
import { teams } from '../teams/teams.ts'
import { fillInboxes } from '../sample-notices.ts'

/**
 * The three calls come before the reading so that what they add is already in this answer.
 */
function ownNotices(c: ServiceContext) {
  const world = c.get('world')
  fillInboxes(world)
  sendDueReplies(world)
  remindOfSignups(world)
  return readableNotices(world, userIdOf(c))
}
const readUpdatesOf = (c: ServiceContext) => inboxOf(c.get('world'), userIdOf(c)).readUpdates

const routes: Routes = (api) => {
  api.get('/notification/list', (c) => {
    const notices = ownNotices(c)
    // A size or page that is missing, zero or not a number falls back to 20 and 1. Page 3 with
    // size 20 starts at index 40.
    const size = Number(c.req.query('size')) || 20
    const start = ((Number(c.req.query('page')) || 1) - 1) * size
    return ok(c, { records: notices.slice(start, start + size), total: notices.length })
  })

  api.get('/notification/unread-count', (c) => {
    // Comes before the count, so that a notice from this step is counted at once.
    notifyFollower(c.get('world'), userIdOf(c))
    return ok(c, ownNotices(c).filter(({ isRead }) => !isRead).length)
  })

  api.post('/notification/read-all', (c) => {
    // Filled first, so that notices added by this step are marked as read too.
    fillInboxes(c.get('world'))
    markAllNoticesRead(c.get('world'), userIdOf(c))
    return ok(c)
  })

  api.post('/notification/:id/read', (c) => {
    const notice = ownNotices(c).find(({ id }) => id === Number(c.req.param('id')))
    if (!notice) return refuse(c, 'notification-not-found', 404)
    // The mark is set on the object from the list, so `readableNotices` has to hand out the stored
    // notices and not copies.
    notice.isRead = true
    return ok(c)
  })

  api.get('/system-update/read', (c) => ok(c, [...readUpdatesOf(c)]))
  api.post('/system-update/read', async (c) => {
    const { updateIds } = await c.req.json()
    if (!Array.isArray(updateIds)) return refuse(c, 'invalid-request')
    const readUpdates = readUpdatesOf(c)
    // Ids are kept as text, so 7 and '7' are the same update, and one that is sent twice is listed
    // once.
    for (const id of updateIds) readUpdates.add(String(id))
    return ok(c, [...readUpdates])
  })

  /** POST notify {person: 'runner', type: 'PLAN_READY', title: '训练计划排好了', content: {}}  puts a notice in their inbox */
  api.post('/sample/notify', async (c) => {
    const { person, ...notice } = await c.req.json()
    const receiver = personNamed(c.get('world'), person)
    if (!receiver) return refuse(c, 'user-not-found', 404)
    return ok(c, notify(c.get('world'), receiver.id, notice))
  })

  /**
   * POST team-session {teamId: 501, by: 'captain', members: ['member'], date: '2026-12-24', name: '绿道慢跑'}  plans
   * a session for these members; with the `id` from the answer and the same date it renames that session instead.
   */
  api.post('/sample/team-session', async (c) => {
    const world = c.get('world')
    const { teamId, by, members, date, name, id } = await c.req.json()
    const team = teams(world).find((one) => one.id === teamId)
    const author = personNamed(world, by)
    if (!team || !author) return refuse(c, 'team-not-found', 404)
    const engaged = (members as string[]).map((member) => personNamed(world, member)!.id)
    const details = { name, activityType: 'RUN', description: name }
    // Looks only at the first member's sessions on that date. Without an `id` in the request
    // nothing matches, and a new session is planned.
    const known = teamSessionsOf(world, engaged[0]!, date, date).find((session) => session.id === id)
    if (known) {
      // Must be taken before `Object.assign` overwrites the details, or the notice would have no
      // earlier state to compare with.
      const before = sessionSnapshot(world, known)
      notifyOfSession(world, team, Object.assign(known, { details }), author.id, before)
      return ok(c, known)
    }
    const planned = planForTeam(world, team, [{ date, details }], { defaultEngagedUsers: engaged })
    // A text in place of a result is the reason for refusing.
    if (typeof planned === 'string') return refuse(c, planned)
    for (const session of planned.created) notifyOfSession(world, team, session, author.id)
    return ok(c, planned.created[0])
  })
}

export default routes
