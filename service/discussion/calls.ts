import { createMiddleware } from 'hono/factory'
import { ok, refuse, type ServiceContext, type ServiceEnv } from '../responses.ts'
import { isBlocked } from '../friendships.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { sendDueReplies } from '../talk/answering.ts'
import { membersOnly, ownTeam } from '../teams/team-access.ts'
import type { World } from '../world.ts'
import { markMessageChanged, messageIn, type Message } from './messages.ts'
import { messageFor } from './view.ts'
import { startSampleDiscussions } from './sample-talks.ts'

/** What the routes about a team's discussion, or about one of its messages, have in common */

export const DISCUSSION_PATH = '/team/:teamId{[0-9]+}/discussion'
export const MESSAGE_PATH = `${DISCUSSION_PATH}/messages/:messageId{[0-9]+}`

export function addDueMessages(world: World) {
  startSampleDiscussions(world)
  sendDueReplies(world)
}

/** Lets in members only, and adds the sample messages that are due before the request is answered. */
export const forMembers = createMiddleware<ServiceEnv>((c, next) =>
  membersOnly(c, () => {
    addDueMessages(c.get('world'))
    return next()
  }),
)

export function visibleTo(c: ServiceContext) {
  const [world, userId] = [c.get('world'), userIdOf(c)]
  return ({ authorId }: Message) => !isBlocked(world, userId, authorId)
}

export const messageForViewer = (c: ServiceContext) => (message: Message) =>
  messageFor(c.get('world'), userIdOf(c), ownTeam(c)!, message)

export const requestedMessage = (c: ServiceContext) =>
  messageIn(c.get('world'), ownTeam(c)!.id, Number(c.req.param('messageId')))

type Change = (c: ServiceContext, message: Message) => string | null | void | Promise<string | null | void>

/** Responds with the changed message, or with the reason why it can't be changed. */
export const changeRequestedMessage = (change: Change) => async (c: ServiceContext) => {
  const message = requestedMessage(c)
  if (!message || message.deletedAt) return refuse(c, 'message-not-found')
  const refusal = await change(c, message)
  if (refusal) return refuse(c, refusal)
  return ok(c, messageForViewer(c)(markMessageChanged(c.get('world'), message)))
}
