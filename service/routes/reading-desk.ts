/*
 * Serves the desk of sources that belongs to a conversation, and the scope set for them. The
 * routes under a conversation run inside `withConversation`, which supplies the object that the
 * handlers work on. They alter its `desk` array or `sourceScope` in place, and after a change to
 * the desk `tell` reads it again for the answer. The caller's own marks need no conversation.
 */
import type { SourceScope } from '../../src/lib/api/coach.ts'
import { knownValueOrNull } from '../../src/lib/checks.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import type { Conversation } from '../coach/conversation.ts'
import { addToDesk, changeSource, sourceRecordOf, type DeskSource } from '../coach/desk/desk.ts'
import { withConversation } from '../coach/talk/own-conversation.ts'
import { markRecordOf, ownMarksOf } from '../library/my-marks.ts'
import { userIdOf } from '../sign-in-sessions.ts'

/** The books and passages on a conversation's reading desk. Adding, changing or removing one returns all of them. */
const routes: Routes = (api) => {
  const one = '/langchain/conversations/:id{[0-9]+}'

  const tell = (c: ServiceContext, { desk }: Conversation) => ok(c, desk.map(sourceRecordOf))

  api.get(`${one}/sources`, withConversation(tell))
  api.post(
    `${one}/sources`,
    withConversation(async (c, conversation) => {
      const problem = await addToDesk(c.get('world'), conversation, await c.req.json())
      return problem ? refuse(c, problem) : tell(c, conversation)
    }),
  )

  const source = `${one}/sources/:sourceId{[0-9]+}`
  const withSource = (change: (c: ServiceContext, source: DeskSource, desk: DeskSource[]) => unknown) =>
    withConversation(async (c, conversation) => {
      const { desk } = conversation
      // The path lets only digits through, so `Number` can't give NaN here.
      const known = desk.find(({ id }) => id === Number(c.req.param('sourceId')))
      if (!known) return refuse(c, 'source-not-found')
      // The result of `change` is dropped, but it has to be awaited: PATCH still reads its body in
      // there, and `tell` must see the desk after the change.
      await change(c, known, desk)
      return tell(c, conversation)
    })
  api.patch(
    source,
    withSource(async (c, known) => changeSource(known, await c.req.json())),
  )
  // `splice` cuts the source out of the conversation's own array. Building a filtered copy instead
  // would leave the conversation as it was.
  api.delete(
    source,
    withSource((_, known, desk) => desk.splice(desk.indexOf(known), 1)),
  )

  api.patch(
    `${one}/source-scope`,
    withConversation(async (c, conversation) => {
      const { sourceScope } = await c.req.json()
      // An unknown value becomes null and leaves the stored scope untouched.
      const scope = knownValueOrNull<SourceScope>(['BOOK_AND_TRAINING', 'STRICT_BOOK'], sourceScope)
      if (!scope) return refuse(c, 'unknown-source-scope')
      conversation.sourceScope = scope
      return ok(c)
    }),
  )

  api.get('/reading/marks/mine', async (c) =>
    ok(c, (await ownMarksOf(c.get('world'), userIdOf(c))).map(markRecordOf)),
  )
}

export default routes
