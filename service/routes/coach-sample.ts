import { ok, type Routes } from '../responses.ts'
import { conversationsOf } from '../coach/talk/conversations.ts'
import { createEarlierConversation } from '../coach/talk/earlier.ts'
import { coachBehaviour } from '../coach/behaviour.ts'
import { userIdOf } from '../sign-in-sessions.ts'

const BETWEEN_QUESTIONS = 60_000

/**
 * How the coach behaves in the sample world. `sample.ts` explains such switches.
 *
 *   POST coach  {pace: 0}                          he answers at once; 1 is as people speak, 0.2 five times as fast
 *   POST coach  {waitsAfter: '慢跑'}               once he has said this, he waits until it changes
 *   POST coach  {mayRead: true}                    he looks at the records without asking first
 *   POST coach  {hears: '…'}                       what speech input recognises in each recording; '' is silence
 *   POST coach  {failures: ['agent-loop-failed']}  the next answers end with these errors, one each
 *   POST coach  {silences: 1}                      so many of the next streams fall silent after their first event
 *   POST coach-conversation {questions: ['…']}     adds a conversation with these questions, the last asked a minute ago
 *
 * The failure `ai-consent-required` acts as if the runner hadn't agreed to the use of AI. A stream is refused
 * with `POST refuse`, and breaks after its first event with `POST cut {path: '*chat-stream', after: 60, times: 1}`.
 */
const routes: Routes = (api) => {
  api.post('/sample/coach', async (c) =>
    ok(c, Object.assign(coachBehaviour(c.get('world')), await c.req.json())),
  )

  api.post('/sample/coach-conversation', async (c) => {
    const world = c.get('world')
    const { questions } = (await c.req.json()) as { questions: string[] }
    const at = (place: number) => world.now().getTime() - (questions.length - place) * BETWEEN_QUESTIONS
    const asked = questions.map((question, place) => ({ at: at(place), question }))
    const conversation = createEarlierConversation(world, userIdOf(c), asked)
    conversationsOf(world, userIdOf(c)).push(conversation)
    return ok(c, { id: conversation.id })
  })
}

export default routes
