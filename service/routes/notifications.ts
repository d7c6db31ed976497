import { ok, refuse, type Routes, type ServiceContext } from '../answers.ts'
import { inboxOf, notify, readAll } from '../notices.ts'
import { personNamed } from '../people.ts'
import { userOf } from '../sessions.ts'

const ownInbox = (c: ServiceContext) => inboxOf(c.get('world'), userOf(c))

const routes: Routes = (api) => {
  api.get('/notification/list', (c) => {
    const { notices } = ownInbox(c)
    const size = Number(c.req.query('size')) || 20
    const start = ((Number(c.req.query('page')) || 1) - 1) * size
    return ok(c, { records: notices.slice(start, start + size), total: notices.length })
  })

  api.get('/notification/unread-count', (c) =>
    ok(c, ownInbox(c).notices.filter(({ isRead }) => !isRead).length),
  )

  api.post('/notification/read-all', (c) => {
    readAll(ownInbox(c))
    return ok(c)
  })

  api.post('/notification/:id/read', (c) => {
    const notice = ownInbox(c).notices.find(({ id }) => id === Number(c.req.param('id')))
    if (!notice) return refuse(c, 'notification-not-found', 404)
    notice.isRead = true
    return ok(c)
  })

  api.get('/system-update/read', (c) => ok(c, [...ownInbox(c).readUpdates]))
  api.post('/system-update/read', async (c) => {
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
