/*
 * Manages a runner's conversations with the coach: listing, creating, renaming and deleting them,
 * reading their messages, and keeping pictures and ratings. The list from conversationsOf is the
 * shared state, which creating and deleting change in place. Routes for a single conversation go
 * through withConversation, which passes the conversation to the handler. Before these handlers
 * run, a middleware waits until the runner's earlier conversations are prepared.
 */
import { fail, ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { attachedPicture, attachPicture, discardPicture } from '../coach/talk/attachments.ts'
import { newConversation } from '../coach/conversation.ts'
import {
  conversationEtagOf,
  conversationsOf,
  conversationSummaryOf,
  extrasOf,
  mentionsOf,
  messagePageOf,
  recordOf,
} from '../coach/talk/conversations.ts'
import { addToDesk } from '../coach/desk/desk.ts'
import { prepareEarlierConversations } from '../coach/talk/earlier.ts'
import { withConversation } from '../coach/talk/own-conversation.ts'
import { skillsFor } from '../coach/talk/skills.ts'
import { stopTurn } from '../coach/talk/turns.ts'
import { uploadedPicture } from '../files.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { unpublishShare } from '../shares.ts'

/**
 * The conversations with the coach; `coach-turns.ts` has his answers. The list takes `limit`, and `before` with the id
 * of the last conversation on the previous page. Without these, it contains all conversations.
 */
const routes: Routes = (api) => {
  const all = '/langchain/conversations'
  const one = `${all}/:id{[0-9]+}`
  const own = (c: ServiceContext) => conversationsOf(c.get('world'), userIdOf(c))

  // In Hono this pattern matches the bare list path as well, so listing and creating also wait for
  // the earlier conversations.
  api.use(`${all}/*`, async (c, next) => {
    await prepareEarlierConversations(c.get('world'), userIdOf(c))
    await next()
  })
  api.get(all, (c) => {
    const { before, limit } = c.req.query()
    const conversations = own(c)
    // If the id is at index 4, the page starts at 5, and a limit of 20 ends it before 25. An id
    // that isn't in the list gives -1 + 1 = 0, so the answer starts from the beginning again.
    const from = before ? conversations.findIndex(({ id }) => id === Number(before)) + 1 : 0
    const page = conversations.slice(from, limit ? from + Number(limit) : undefined)
    return ok(
      c,
      page.map((conversation) => conversationSummaryOf(c.get('world'), conversation)),
    )
  })

  api.post(all, async (c) => {
    const world = c.get('world')
    const { contextRef = null, sources = [] } = await c.req.json()
    const conversation = newConversation(world, userIdOf(c), { contextRef })
    for (const source of sources) {
      const problem = await addToDesk(world, conversation, source)
      if (problem) return refuse(c, problem)
    }
    // Joins the list only after every source has been accepted, so a refusal in the loop leaves no
    // half-filled conversation in it.
    own(c).push(conversation)
    return ok(c, recordOf(world, conversation))
  })

  api.get(`${all}/mentions`, (c) =>
    ok(c, mentionsOf(c.get('world'), userIdOf(c), Number(c.req.query('trainResultId')))),
  )

  api.get(
    one,
    withConversation((c, conversation) => {
      // A limit that is missing, zero or not a number becomes undefined. The tag is computed from
      // the record as limited here, not from the whole conversation.
      const record = recordOf(c.get('world'), conversation, Number(c.req.query('limit')) || undefined)
      const tag = conversationEtagOf(record)
      c.header('ETag', tag)
      // A web server that compresses the answer marks its ETag as weak.
      const known = c.req.header('If-None-Match')?.replace(/^W\//, '')
      return known === tag ? c.body(null, 304) : ok(c, record)
    }),
  )
  api.get(
    `${one}/messages`,
    withConversation((c, conversation) => {
      // The other query parameters go on unchanged and say where the page lies. Without a usable
      // limit it has no upper bound.
      const { limit, ...place } = c.req.query()
      return ok(c, messagePageOf(conversation, { ...place, limit: Number(limit) || Infinity }))
    }),
  )
  api.get(
    `${one}/extras`,
    withConversation((c, conversation) => ok(c, extrasOf(conversation))),
  )

  api.patch(
    one,
    withConversation(async (c, conversation) => {
      const { title } = await c.req.json()
      if (typeof title !== 'string' || !title.trim()) return refuse(c, 'invalid-request')
      // Both fields change together, so that the source always matches the title that the runner
      // typed.
      Object.assign(conversation, { title: title.trim(), titleSource: 'MANUAL' })
      return ok(c, conversationSummaryOf(c.get('world'), conversation))
    }),
  )

  api.delete(
    one,
    withConversation(async (c, conversation) => {
      const conversations = own(c)
      // This relies on the handler holding the same object as the list. For a copy, indexOf would
      // return -1 and splice would remove the last conversation instead.
      conversations.splice(conversations.indexOf(conversation), 1)
      unpublishShare(c.get('world'), { kind: 'conversation', id: conversation.id, userId: userIdOf(c) })
      // By now the conversation is off the list and its share withdrawn, so neither step has to
      // wait for a running answer to stop.
      await stopTurn(c.get('world'), conversation)
      return ok(c)
    }),
  )

  // ---- Pictures ----

  api.post(
    `${one}/attachments`,
    withConversation(async (c, conversation) => {
      const picture = await uploadedPicture(c)
      // A string is the reason for a refusal, anything else is the picture itself.
      if (typeof picture === 'string') return refuse(c, picture)
      return ok(c, await attachPicture(c.get('world'), conversation, picture))
    }),
  )
  const attachment = `${one}/attachments/:attachmentId{[0-9]+}`
  const attachmentId = (c: ServiceContext) => Number(c.req.param('attachmentId'))
  api.delete(
    attachment,
    withConversation((c, conversation) =>
      ok(c, discardPicture(c.get('world'), conversation, attachmentId(c))),
    ),
  )
  api.get(
    `${attachment}/content`,
    withConversation((c, conversation) => {
      const picture = attachedPicture(c.get('world'), conversation, attachmentId(c))
      if (!picture) return fail(c, 404, 'attachment-not-found')
      return c.body(picture.bytes, 200, { 'Content-Type': picture.about.contentType! })
    }),
  )

  // ---- What the runner thinks of an answer ----

  api.get(
    `${one}/feedback`,
    withConversation((c, { feedback }) => ok(c, [...feedback.values()])),
  )
  const ofMessage = `${one}/messages/:messageId/feedback`
  api.put(
    ofMessage,
    withConversation(async (c, { id, feedback }) => {
      const { rating, comment = null, traceId = null, metadata = {} } = await c.req.json()
      if (rating !== 'UP' && rating !== 'DOWN') return refuse(c, 'invalid-request')
      const messageId = c.req.param('messageId')!
      const updatedAt = c.get('world').now().toISOString()
      // A second rating of the same message replaces the whole entry: a comment left out this time
      // becomes null, even if the earlier rating had one.
      const given = { conversationId: id, messageId, rating, comment, traceId, metadata, updatedAt }
      feedback.set(messageId, given)
      return ok(c, given)
    }),
  )
  // The void drops the boolean that Map.delete returns, so removing a rating that doesn't exist is
  // answered like removing one that does.
  api.delete(
    ofMessage,
    withConversation((c, { feedback }) => ok(c, void feedback.delete(c.req.param('messageId')!))),
  )

  // ---- What the coach can do ----

  api.get('/ai/skills', (c) => ok(c, skillsFor(c.get('world'), userIdOf(c))))
  api.get('/langchain/models', (c) =>
    ok(c, [
      { id: 'orv', label: 'Orv', preferred: true },
      { id: 'orv-swift', label: 'Orv 快答', preferred: false },
    ]),
  )
}

export default routes
