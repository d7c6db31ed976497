import type { AppNotification } from '../../src/lib/api/notifications.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../answers.ts'
import { inboxOf, notify } from '../notices.ts'
import { personNamed } from '../people.ts'
import { requireUser, userOf } from '../sessions.ts'

const ownInbox = (c: ServiceContext) => inboxOf(c.get('world'), userOf(c))

/** An invitation to a team waits for its answer, read or not. */
const awaitsAnswer = ({ type, content }: AppNotification) =>
  type === 'TEAM_INVITATION' && !(typeof content === 'object' && content?.trainSetId)

const routes: Routes = (api) => {
  api.get('/notification/list', requireUser, (c) => {
    const { notices } = ownInbox(c)
    const size = Number(c.req.query('size')) || 20
    const start = ((Number(c.req.query('page')) || 1) - 1) * size
    return ok(c, { records: notices.slice(start, start + size), total: notices.length })
  })

  api.get('/notification/unread-count', requireUser, (c) =>
    ok(c, ownInbox(c).notices.filter(({ isRead }) => !isRead).length),
  )

  api.post('/notification/read-all', requireUser, (c) => {
    for (const notice of ownInbox(c).notices) notice.isRead ||= !awaitsAnswer(notice)
    return ok(c)
  })

  api.post('/notification/:id/read', requireUser, (c) => {
    const notice = ownInbox(c).notices.find(({ id }) => id === Number(c.req.param('id')))
    if (!notice) return refuse(c, 'notification-not-found', 404)
    notice.isRead = true
    return ok(c)
  })

  api.get('/system-update/read', requireUser, (c) => ok(c, [...ownInbox(c).readUpdates]))
  api.post('/system-update/read', requireUser, async (c) => {
    const { updateIds } = await c.req.json()
    if (!Array.isArray(updateIds)) return refuse(c, 'invalid-request')
    const { readUpdates } = ownInbox(c)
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
}

export default routes
