/*
 * Publishes a conversation under a token, withdraws it and serves it to readers without a session.
 * Sharing stores a list of the messages on the conversation itself, and the public route answers
 * from that list, so later messages stay out until the owner shares again.
 */
import { randomUUID } from 'node:crypto'
import { ok, refuse, type Routes, type ServiceContext } from '../answers.ts'
import { conversationsOf, sharedConversation } from '../coach/conversations.ts'
import { open, userOf } from '../sessions.ts'

/** Links that show a conversation to people outside, as it was when the link was made or made anew. */
const routes: Routes = (api) => {
  const own = (c: ServiceContext) =>
    conversationsOf(c.get('world'), userOf(c)).find(({ id }) => id === Number(c.req.param('id')))

  const path = '/shares/conversation/:id{[0-9]+}'
  api.post(path, (c) => {
    const conversation = own(c)
    if (!conversation) return refuse(c, 'conversation-not-found')
    const now = c.get('world').now().toISOString()
    // Sharing again keeps the token and the first createdAt, so links already sent go on working,
    // while the messages and updatedAt are renewed.
    const { token = randomUUID(), createdAt = now } = conversation.share ?? {}
    const messages = conversation.messages.filter(isSaid)
    conversation.share = { token, isEnabled: true, createdAt, updatedAt: now, messages }
    return ok(c, { shareToken: token, enabled: true, createdAt, updatedAt: now })
  })
  api.delete(path, (c) => {
    const { share } = own(c) ?? {}
    if (!share) return refuse(c, 'share-not-found')
    // The share is switched off, not deleted, because its token has to survive for the next time
    // the owner shares.
    share.isEnabled = false
    return ok(c)
  })

  api.get('/share-links/:token', open, (c) => {
    const conversation = sharedConversation(c.get('world'), c.req.param('token'))
    if (!conversation?.share) return refuse(c, 'share-not-found')
    const { token: shareToken, createdAt, updatedAt, messages } = conversation.share
    const { title } = conversation
    return ok(c, { kind: 'CONVERSATION', shareToken, title, snapshot: { messages }, createdAt, updatedAt })
  })
}

/** What the coach looked at is nobody else's business. */
const isSaid = ({ role, toolCalls }: { role: string; toolCalls?: unknown }) => role !== 'TOOL' && !toolCalls

export default routes
