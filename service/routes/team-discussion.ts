/*
 * Runs a team's discussion, from paging and posting to search and digests. Reads pick messages
 * with firstOrLastMessages, keep those the caller may see and, where whole messages are answered,
 * shape them with messageForViewer. Most changes to a message go through changeRequestedMessage,
 * whose callback returns a refusal code, or null or nothing once the change is made. The read map
 * of the discussion holds each member's last read id and decides what is unread.
 */
import type { DiscussionPage } from '../../src/lib/api/team-discussion.ts'
import { trimmedText } from '../../src/lib/checks.ts'
import { hasAgreed } from '../consents.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import {
  addDueMessages,
  changeRequestedMessage,
  DISCUSSION_PATH,
  forMembers,
  MESSAGE_PATH,
  messageForViewer,
  requestedMessage,
  visibleTo,
} from '../discussion/calls.ts'
import { digestOf } from '../discussion/digest.ts'
import {
  discussionOf,
  firstOrLastMessages,
  lastChange,
  saveDiscussionUpload,
} from '../discussion/messages.ts'
import { editMessage, postToDiscussion, withdrawMessage } from '../discussion/posting.ts'
import { referencesFor } from '../discussion/references.ts'
import { markChangedDiscussionCards, mayDelete, mayEdit, personIn, titleOf } from '../discussion/view.ts'
import { changeQuotes } from '../friends/messages.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { replyBehaviour } from '../talk/answering.ts'
import { turnBehind } from '../talk/coach.ts'
import { toggleReaction } from '../talk/reactions.ts'
import { storeAttachment } from '../talk/uploads.ts'
import { voiceNoteText } from '../talk/voices.ts'
import { ownTeam } from '../teams/team-access.ts'
import { teamsOf, type Team } from '../teams/teams.ts'

const PAGE = 40
const LARGEST_PAGE = 100

/** The messages of a team's discussion */
const routes: Routes = (api) => {
  // Collects what is new to the caller: messages above their read mark, by other people, neither
  // deleted nor hidden from them. It also writes, because a member without a mark gets one at the
  // newest message. Both the summary and the message page rely on this.
  const unreadBy = (c: ServiceContext, { id }: Team) => {
    const { messages, read } = discussionOf(c.get('world'), id)
    const userId = userIdOf(c)
    // For new members, everything before their first request counts as read.
    if (!read.has(userId)) read.set(userId, messages.at(-1)?.id ?? 0)
    const isVisible = visibleTo(c)
    return firstOrLastMessages(messages, Infinity, 'start', (message) => {
      const isNew = message.id > read.get(userId)! && message.authorId !== userId
      return isNew && !message.deletedAt && isVisible(message)
    })
  }

  api.get('/team/discussion/unread-summary', (c) => {
    addDueMessages(c.get('world'))
    const counts = teamsOf(c.get('world'), userIdOf(c)).map((team) => [team.id, unreadBy(c, team).length])
    return ok(c, { countsByTeamId: Object.fromEntries(counts) })
  })

  api.get(`${DISCUSSION_PATH}/messages`, forMembers, (c) => {
    const world = c.get('world')
    const team = ownTeam(c)!
    const { beforeId, afterId, updatedSince, limit: asked } = c.req.query()
    // A missing or non-numeric limit gives 40, and 500 is cut to 100.
    const limit = Math.min(LARGEST_PAGE, Number(asked) || PAGE)
    // Stays ahead of the selection and the cursor below, as both depend on change numbers.
    markChangedDiscussionCards(world, team)
    const { messages } = discussionOf(world, team.id)
    const isVisible = visibleTo(c)
    // Only one parameter counts: updatedSince goes before afterId, and afterId before beforeId.
    // Updates have no limit, because the client continues from the new cursor and would miss
    // whatever was cut off. With afterId the page starts at the oldest newer message. Otherwise it
    // ends at the newest message, or just before beforeId.
    const wanted = updatedSince
      ? firstOrLastMessages(
          messages,
          Infinity,
          'start',
          (message) => message.change > Number(updatedSince) && isVisible(message),
        )
      : afterId
        ? firstOrLastMessages(
            messages,
            limit,
            'start',
            (message) => message.id > Number(afterId) && isVisible(message),
          )
        : firstOrLastMessages(
            messages,
            limit,
            'end',
            (message) => (!beforeId || message.id < Number(beforeId)) && isVisible(message),
          )
    // An empty page gives 0. With positive ids nothing lies below that, so hasMoreBefore is false.
    const first = wanted[0]?.id ?? 0
    const unread = unreadBy(c, team)
    // The cursor is the latest change number as text. Sent back as updatedSince, it selects only
    // messages with a higher change number, for example 58 and up after a cursor of 57.
    const page: DiscussionPage = {
      items: wanted.map(messageForViewer(c)),
      cursor: String(lastChange(world)),
      hasMoreBefore:
        firstOrLastMessages(messages, 1, 'end', (message) => message.id < first && isVisible(message))
          .length > 0,
      firstUnreadMessageId: unread[0]?.id ?? null,
      unreadCount: unread.length,
    }
    return ok(c, page)
  })

  api.post(`${DISCUSSION_PATH}/attachments`, forMembers, async (c) => {
    const attachment = await storeAttachment(c, 'discussion')
    // A string is a refusal code, and anything else is the stored attachment. Posting a message
    // below follows the same convention.
    if (typeof attachment === 'string') return refuse(c, attachment)
    return ok(c, saveDiscussionUpload(c.get('world'), ownTeam(c)!.id, userIdOf(c), attachment))
  })
  api.post(`${DISCUSSION_PATH}/messages`, forMembers, async (c) => {
    const said = postToDiscussion(c.get('world'), ownTeam(c)!, userIdOf(c), await c.req.json())
    return typeof said === 'string' ? refuse(c, said) : ok(c, messageForViewer(c)(said))
  })

  // ---- One message ----

  api.get(MESSAGE_PATH, forMembers, (c) => {
    // A message that the caller may not see gets the same answer as one that doesn't exist.
    const message = requestedMessage(c)
    const isVisible = message && visibleTo(c)(message)
    return isVisible ? ok(c, messageForViewer(c)(message)) : refuse(c, 'message-not-found')
  })
  api.patch(
    MESSAGE_PATH,
    forMembers,
    changeRequestedMessage(async (c, message) => {
      const body = trimmedText((await c.req.json()).body)
      if (!mayEdit(message, userIdOf(c))) return 'permission-denied'
      // The limit applies to the trimmed text, so a body of spaces counts as empty and is refused.
      if (!body || body.length > 2000) return 'invalid-request'
      editMessage(c.get('world'), ownTeam(c)!, message, body)
      // Quotes of this message are given the new text as well. Withdrawing the message gives them
      // null instead.
      changeQuotes(c.get('world'), message.id, body)
    }),
  )
  api.delete(
    MESSAGE_PATH,
    forMembers,
    changeRequestedMessage((c, message) => {
      if (!mayDelete(message, ownTeam(c)!, userIdOf(c))) return 'permission-denied'
      withdrawMessage(c.get('world'), ownTeam(c)!, message, userIdOf(c))
      changeQuotes(c.get('world'), message.id, null)
    }),
  )
  api.put(
    `${MESSAGE_PATH}/reaction`,
    forMembers,
    changeRequestedMessage(async (c, { reactions }) => {
      const { emoji } = await c.req.json()
      // Adding and removing a reaction both count as success. A falsy result means that the emoji
      // wasn't accepted.
      return toggleReaction(reactions, userIdOf(c), emoji) ? null : 'invalid-reaction'
    }),
  )
  api.post(
    `${MESSAGE_PATH}/transcribe`,
    forMembers,
    changeRequestedMessage((c, message) => {
      // The consent of the author counts here, not that of the caller, because it is the author's
      // voice that gets processed.
      const hasAuthorAgreed = hasAgreed(c.get('world'), message.authorId, 'AI_DATA_PROCESSING')
      if (!hasAuthorAgreed) return 'author-ai-consent-required'
      // Only the first attachment is tried as a voice note. No attachment and no text for it both
      // end in transcribe-empty.
      const [voice] = message.attachments
      const transcript = voice && voiceNoteText(c.get('world'), voice.id)
      if (!transcript) return 'transcribe-empty'
      message.attachments = [{ ...voice, transcript }]
    }),
  )
  api.post(
    `${MESSAGE_PATH}/kb-submit`,
    forMembers,
    changeRequestedMessage((c, message) => {
      // Without a usable attachmentId this is 0 or NaN, and all attachments of the message are
      // marked. With an id, only the matching one is.
      const id = Number(c.req.query('attachmentId'))
      message.attachments = message.attachments.map((file) =>
        !id || file.id === id ? { ...file, kbStatus: 'SUBMITTED' } : file,
      )
    }),
  )

  api.get(`${MESSAGE_PATH}/ai-turn`, forMembers, (c) => {
    // The empty object lets a missing message fall into the same refusal as one without an AI
    // part.
    const { ai, authorId, deletedAt } = requestedMessage(c) ?? {}
    if (!ai || deletedAt) return refuse(c, 'message-not-found')
    // Other members may see the message, but only its author gets the turn behind it.
    return authorId === userIdOf(c)
      ? ok(c, turnBehind(c.get('world'), authorId, ai))
      : refuse(c, 'permission-denied')
  })

  // ---- The whole discussion ----

  api.put(`${DISCUSSION_PATH}/read`, forMembers, async (c) => {
    const { read } = discussionOf(c.get('world'), ownTeam(c)!.id)
    // The mark only moves up: with 50 stored, a late request for 40 leaves 50. A value that isn't
    // a number counts as 0 and can't lower it.
    const { lastReadMessageId } = await c.req.json()
    // The requests of two open pages may arrive in the wrong order.
    read.set(userIdOf(c), Math.max(read.get(userIdOf(c)) ?? 0, Number(lastReadMessageId) || 0))
    return ok(c)
  })
  api.get(`${DISCUSSION_PATH}/search`, forMembers, (c) => {
    const words = (c.req.query('q') ?? '').trim().toLowerCase()
    const isVisible = visibleTo(c)
    const [world, team] = [c.get('world'), ownTeam(c)!]
    // An empty search must be caught here, because every text includes the empty string and all
    // visible messages would match.
    const found = words
      ? firstOrLastMessages(discussionOf(world, team.id).messages, LARGEST_PAGE, 'end', (message) => {
          // Body, title and AI question are searched as one text. Missing parts become empty, so a
          // search for "null" or "undefined" doesn't match them.
          const text = `${message.body ?? ''} ${titleOf(world, team, message) ?? ''} ${message.ai?.question ?? ''}`
          return !message.deletedAt && isVisible(message) && text.toLowerCase().includes(words)
        })
      : []
    return ok(
      c,
      found.map(({ id }) => id),
    )
  })
  api.post(`${DISCUSSION_PATH}/digest`, forMembers, (c) => {
    // A missing or non-numeric id becomes NaN. No message passes a comparison with NaN, so the
    // count is then 0.
    const from = Number(c.req.query('fromMessageId'))
    const world = c.get('world')
    const team = ownTeam(c)!
    const isVisible = visibleTo(c)
    const missed = firstOrLastMessages(
      discussionOf(world, team.id).messages,
      Infinity,
      'start',
      (message) => message.id >= from && isVisible(message),
    )
    // Names and titles are passed as functions, so digestOf can look them up without being given
    // the world or the team.
    const summary = digestOf(
      missed,
      (userId) => personIn(world, team, userId).displayName,
      (message) => titleOf(world, team, message),
    )
    return ok(c, { summary, count: missed.length })
  })
  api.get(`${DISCUSSION_PATH}/references`, forMembers, (c) =>
    ok(c, referencesFor(c.get('world'), userIdOf(c), ownTeam(c)!, c.req.query())),
  )

  api.post('/discussion/messages/:messageId{[0-9]+}/report', (c) => ok(c))

  /**
   *   POST talk  {answers: false}    nobody answers what is written to a team or a friend
   *   POST talk  {pace: 0}           they answer at once; 1 is as people write
   */
  api.post('/sample/talk', async (c) =>
    ok(c, Object.assign(replyBehaviour(c.get('world')), await c.req.json())),
  )
}

export default routes
