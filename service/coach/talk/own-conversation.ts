/*
 * Wraps the handler of an endpoint so that it runs only with a conversation of the signed-in
 * runner. The id is looked up in the caller's own list alone, so another runner's conversation is
 * refused just like an unknown one.
 */
import { refuse, type ServiceContext } from '../../responses.ts'
import { userIdOf } from '../../sign-in-sessions.ts'
import type { Conversation } from '../conversation.ts'
import { conversationsOf } from './conversations.ts'

/** An endpoint about one of the caller's own conversations */
export const withConversation =
  (answer: (c: ServiceContext, conversation: Conversation) => Response | Promise<Response>) =>
  (c: ServiceContext) => {
    const own = conversationsOf(c.get('world'), userIdOf(c))
    const conversation = own.find(({ id }) => id === Number(c.req.param('id')))
    return conversation ? answer(c, conversation) : refuse(c, 'conversation-not-found')
  }
