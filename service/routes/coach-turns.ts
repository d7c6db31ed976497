/*
 * Streams the coach's answer to a question, stops it on request and hands out charts drawn in the
 * background. The chat route checks ownership, consent and the request, gets a turn from turnFor,
 * and lets framesOf turn its growing list of events into server-sent events. The turn holds the
 * events and each stream only its own position, which is why a new connection can replay an
 * answer.
 */
import { hasAgreed } from '../consents.ts'
import { fail, ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { conversationsOf } from '../coach/talk/conversations.ts'
import { drawingWithId } from '../coach/drawing.ts'
import { coachBehaviour } from '../coach/behaviour.ts'
import { stopTurn, turnFor, type Turn } from '../coach/talk/turns.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { eventStream, HEARTBEAT_MS, nextChange } from '../streams.ts'

/**
 * The coach's answers, as server-sent events. If the last question is sent again after a lost connection, its answer is
 * sent from the beginning: what he has said so far at once, the rest as he goes on. Nothing is stored twice.
 */
const routes: Routes = (api) => {
  const one = '/langchain/conversations/:id{[0-9]+}'
  const own = (c: ServiceContext) =>
    conversationsOf(c.get('world'), userIdOf(c)).find(({ id }) => id === Number(c.req.param('id')))

  api.post(`${one}/chat-stream`, async (c) => {
    const world = c.get('world')
    const conversation = own(c)
    if (!conversation) return refuse(c, 'conversation-not-found')
    if (!hasAgreed(world, userIdOf(c), 'AI_DATA_PROCESSING')) return refuse(c, 'ai-consent-required')
    const request = await c.req.json()
    if (!request.message?.id) return refuse(c, 'invalid-request')
    const { message, retry } = request
    // After the questions q1, q2 and q3, a retry of q3 may go on but one of q2 is refused. An id
    // that was never asked passes this check as well.
    const asked = conversation.messages.flatMap(({ id, role }) => (role === 'USER' ? id : []))
    // The new answer replaces everything after its question.
    if (retry && asked.includes(message.id) && asked.at(-1) !== message.id)
      return refuse(c, 'retry-not-allowed')
    const turn = await turnFor(world, conversation, request, c.req.header('X-KLVR-AI-Trace-Id'))
    // Each stream uses up one of the requested silences, so the count falls back to zero by
    // itself.
    const fallsSilent = coachBehaviour(world).silences > 0
    if (fallsSilent) coachBehaviour(world).silences--
    return eventStream(framesOf(turn, fallsSilent))
  })

  api.post(`${one}/stop`, async (c) => {
    const conversation = own(c)
    if (!conversation) return refuse(c, 'conversation-not-found')
    return ok(c, await stopTurn(c.get('world'), conversation))
  })

  api.get(`${one}/background-charts/:jobId`, (c) => {
    const drawing = drawingWithId(c.get('world'), userIdOf(c), c.req.param('jobId')!)
    return drawing ? ok(c, drawing) : fail(c, 404, 'chart-not-found')
  })
}

/**
 * The empty line ends an event. JSON escapes line breaks inside the data, so it stays on a single
 * data line.
 */
const frame = (event: string, data: object) => `event: ${event}\ndata: ${JSON.stringify(data)}\n\n`

async function* framesOf(turn: Turn, fallsSilent: boolean) {
  const heartbeat = () => frame('heartbeat', { elapsedMs: Date.now() - turn.startedAt })
  yield heartbeat()
  // This promise never settles: the connection stays open but nothing follows the first heartbeat.
  if (fallsSilent) await new Promise(() => {})
  let sent = 0
  // Being over isn't enough to stop: if the turn ends with 5 events and 3 are sent, the loop runs
  // twice more. Once all are sent, it waits for a change and sends a heartbeat if none comes in
  // time.
  while (!turn.isOver || sent < turn.events.length) {
    const next = turn.events[sent]
    if (next) {
      sent++
      yield frame(next.event, next.data as object)
    } else if (!(await nextChange(turn, HEARTBEAT_MS))) yield heartbeat()
  }
  // Written by hand because frame would put the marker in JSON quotes.
  yield 'event: done\ndata: [DONE]\n\n'
}

export default routes
