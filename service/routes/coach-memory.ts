/*
 * Lets runners read, correct and delete what the coach remembers and notes about them, and decide
 * about what he suggests. The handlers change the object from memoryOf in place; its facts and
 * notes are arrays, its suggestions and drafts are looked up by id. A suggestion or draft can be
 * decided while it is PENDING: approving passes its text on to become a fact or note, dismissing
 * only changes its status.
 */
import { ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { conversationsOf } from '../coach/talk/conversations.ts'
import { memoryOf, proposeNote, rememberFact, saveCoachNote } from '../coach/cards/memory.ts'
import { userIdOf } from '../sign-in-sessions.ts'

/** What the coach remembers about the runner, and the notes that he keeps. */
const routes: Routes = (api) => {
  const own = (c: ServiceContext) => memoryOf(c.get('world'), userIdOf(c))
  const withId = <T extends { id: number }>(c: ServiceContext, items: readonly T[]) =>
    items.find(({ id }) => id === Number(c.req.param('id')))
  // Anything that isn't text, and text made of spaces alone, becomes '', so callers need a single
  // test for missing text.
  const textIn = ({ text }: { text?: unknown }) => (typeof text === 'string' ? text.trim() : '')

  // ---- Remembered facts ----

  const fact = '/ai/memory/:id{[0-9]+}'
  api.get('/ai/memory', (c) => ok(c, own(c).facts))
  api.put(fact, async (c) => {
    const known = withId(c, own(c).facts)
    const text = textIn(await c.req.json())
    if (!known) return refuse(c, 'memory-fact-not-found')
    if (!text) return refuse(c, 'memory-text-required')
    // Changes the stored fact itself and returns it. Since the runner has just confirmed the
    // wording, it no longer counts as stale.
    return ok(c, Object.assign(known, { text, stale: false }))
  })
  api.delete(fact, (c) => {
    const { facts } = own(c)
    const known = withId(c, facts)
    if (!known) return refuse(c, 'memory-fact-not-found')
    return ok(c, void facts.splice(facts.indexOf(known), 1))
  })

  // ---- Facts that the coach suggests remembering ----

  const suggestion = '/ai/memory/suggestions/:suggestionId'
  const suggestionIn = (c: ServiceContext) => own(c).suggestions.get(c.req.param('suggestionId')!)
  api.get(suggestion, (c) => {
    const known = suggestionIn(c)
    return known ? ok(c, known) : refuse(c, 'memory-suggestion-not-found')
  })
  api.post(`${suggestion}/approve`, (c) => {
    const known = suggestionIn(c)
    if (!known || known.status === 'DISMISSED') return refuse(c, 'memory-suggestion-not-found')
    // Approving again skips this block and returns the factId from the first time, so a repeated
    // request doesn't create a second fact.
    if (known.status === 'PENDING') {
      const { factId } = rememberFact({ world: c.get('world'), userId: userIdOf(c) }, known.text)
      Object.assign(known, { status: 'APPROVED', factId: Number(factId) })
    }
    return ok(c, { factId: known.factId })
  })
  api.post(`${suggestion}/dismiss`, (c) => {
    const known = suggestionIn(c)
    // An unknown suggestion gives undefined here and is refused in the same way as one that has
    // been decided.
    if (known?.status !== 'PENDING') return refuse(c, 'memory-suggestion-not-found')
    known.status = 'DISMISSED'
    return ok(c)
  })

  // ---- Notes ----

  const note = '/ai/coach-notes/:id{[0-9]+}'
  api.get('/ai/coach-notes', (c) => ok(c, own(c).notes))
  // Empties the array in place, so whatever refers to the stored list sees it empty too.
  api.delete('/ai/coach-notes', (c) => ok(c, void own(c).notes.splice(0)))
  api.put(note, async (c) => {
    const known = withId(c, own(c).notes)
    // The request replaces the note as a whole: basis, hesitation and toVerify become null if they
    // are left out. The text remains in the other fields and is read from there.
    const { basis = null, hesitation = null, toVerify = null, ...more } = await c.req.json()
    const text = textIn(more)
    if (!known) return refuse(c, 'coach-note-not-found')
    if (!text) return refuse(c, 'coach-note-text-required')
    return ok(c, Object.assign(known, { text, basis, hesitation, toVerify, editedByAthlete: true }))
  })
  api.delete(note, (c) => {
    const { notes } = own(c)
    const known = withId(c, notes)
    if (!known) return refuse(c, 'coach-note-not-found')
    return ok(c, void notes.splice(notes.indexOf(known), 1))
  })

  // ---- Notes that the coach suggests ----

  const drafts = '/ai/coach-notes/drafts'
  api.post(`${drafts}/regenerate`, async (c) => {
    const world = c.get('world')
    const { conversationId, messageId } = await c.req.json()
    const conversation = conversationsOf(world, userIdOf(c)).find(({ id }) => id === Number(conversationId))
    const reply = conversation?.messages.find(({ id }) => id === messageId)
    if (!conversation || !reply) return refuse(c, 'coach-note-message-not-found')
    if (!conversation.principle) return refuse(c, 'coach-note-draft-nothing-to-note')
    // The message only has to exist in the conversation. The proposal is made from the
    // conversation's principle, not from what the message says.
    const { suggestionId, text } = proposeNote({ world, userId: userIdOf(c) }, conversation.principle)
    return ok(c, { id: suggestionId, text })
  })

  const draftIn = (c: ServiceContext) => own(c).drafts.get(c.req.param('draftId')!)
  api.get(`${drafts}/:draftId`, (c) => {
    const draft = draftIn(c)
    return draft ? ok(c, draft) : refuse(c, 'coach-note-draft-not-found')
  })
  api.post(`${drafts}/:draftId/approve`, async (c) => {
    const draft = draftIn(c)
    if (draft?.status !== 'PENDING') return refuse(c, 'coach-note-draft-not-found')
    const { text } = await c.req.json()
    // Without a text, the draft is approved with no new wording and undefined is passed on. A text
    // that is sent but blank is refused, and ' easy ' is passed on as 'easy'.
    if (text !== undefined && !textIn({ text })) return refuse(c, 'coach-note-text-required')
    return ok(c, saveCoachNote(c.get('world'), userIdOf(c), draft, textIn({ text }) || undefined))
  })
  api.post(`${drafts}/:draftId/dismiss`, (c) => {
    const draft = draftIn(c)
    if (draft?.status !== 'PENDING') return refuse(c, 'coach-note-draft-not-found')
    draft.status = 'DISMISSED'
    return ok(c)
  })
}

export default routes
