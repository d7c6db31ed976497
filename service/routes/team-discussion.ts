import type { ObjectRef } from '../../src/lib/api/records.ts'
import { ok, refuse, type Routes } from '../answers.ts'
import { storeFile, uploadedPicture } from '../files.ts'
import { userOf } from '../sessions.ts'
import { ownTeam } from '../teams/caller.ts'
import { worldPart } from '../world.ts'

/** What a team says to each other */

interface Attachment extends ObjectRef {
  id: number
  teamId: number
}
interface Message {
  id: number
  teamId: number
  userId: number
  body: string | null
  clientRequestId: string
  attachments: Attachment[]
  createdAt: string
}

const discussions = worldPart('team-discussions', () => ({
  messages: [] as Message[],
  attachments: [] as Attachment[],
}))

const routes: Routes = (api) => {
  const path = '/team/:teamId{[0-9]+}/discussion'
  api.use(`${path}/*`, async (c, next) => (ownTeam(c) ? next() : refuse(c, 'member-not-in-team')))

  api.get(`${path}/messages`, (c) => {
    const { messages } = discussions(c.get('world'))
    return ok(
      c,
      messages.filter(({ teamId }) => teamId === ownTeam(c)!.id),
    )
  })
  api.post(`${path}/attachments`, async (c) => {
    const picture = await uploadedPicture(c)
    if (typeof picture === 'string') return refuse(c, picture)
    const { attachments } = discussions(c.get('world'))
    const object = await storeFile(c.get('world'), 'discussion', picture)
    const attachment = { id: attachments.length + 1, teamId: ownTeam(c)!.id, ...object }
    attachments.push(attachment)
    return ok(c, attachment)
  })
  api.post(`${path}/messages`, async (c) => {
    const { body, clientRequestId, attachmentIds = [] } = await c.req.json()
    const { messages, attachments } = discussions(c.get('world'))
    const teamId = ownTeam(c)!.id
    const attached = attachments.filter((item) => item.teamId === teamId && attachmentIds.includes(item.id))
    if (!String(body ?? '').trim() && !attached.length) return refuse(c, 'invalid-request')
    // Sent a second time, it is still one message.
    const known = messages.find((message) => clientRequestId && message.clientRequestId === clientRequestId)
    if (known) return ok(c, known)
    const message: Message = {
      id: messages.length + 1,
      teamId,
      userId: userOf(c),
      body: body ?? null,
      clientRequestId,
      attachments: attached,
      createdAt: c.get('world').now().toISOString(),
    }
    messages.push(message)
    return ok(c, message)
  })
}

export default routes
