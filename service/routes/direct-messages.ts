/*
 * Serves the chats between two people: reading and sending, actions on one message, run
 * invitations and stickers. Requests below `/direct-messages/` first pass a hook that brings the
 * sample talks and due replies up to date. Routes for a conversation take the other person from
 * the path, while routes for one message go through `ofMessage`, which finds and checks the
 * message before their own code runs. Several helpers return either a result or a string, and the
 * string is the refusal to send.
 */
import type { MessageReplyRef } from '../../src/lib/api/talk.ts'
import { directReportReasons } from '../../src/lib/api/friends.ts'
import { knownValueOrNull } from '../../src/lib/checks.ts'
import { messagePreviewText } from '../../src/talk/transcript.ts'
import { hasAgreed } from '../consents.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { messageIn } from '../discussion/messages.ts'
import { storeFile, uploadedPicture } from '../files.ts'
import { answerInvite } from '../friends/sample-replies.ts'
import { conversationNews, conversationPage, searchConversation } from '../friends/conversation.ts'
import {
  changeMessage,
  isWithinRecallTime,
  messageFor,
  messageWithId,
  recallMessage,
  runInMessage,
  saveMessage,
  type StoredMessage,
} from '../friends/messages.ts'
import { notifyFriend } from '../friends/notices.ts'
import { runInvites } from '../friends/overview.ts'
import { sendMessage } from '../friends/sending.ts'
import { saveChatUpload } from '../friends/uploads.ts'
import { startSampleTalks } from '../friends/sample-talks.ts'
import { isBlockedBetween } from '../friendships.ts'
import { people, personNamed } from '../people.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { sendDueReplies } from '../talk/answering.ts'
import { turnBehind } from '../talk/coach.ts'
import { toggleReaction } from '../talk/reactions.ts'
import { dropSticker, saveSticker, stickersOf } from '../talk/stickers.ts'
import { storeAttachment } from '../talk/uploads.ts'
import { voiceNote, voiceNoteText } from '../talk/voices.ts'
import { ownTeamSession } from '../teams/sessions.ts'
import { commonTeams } from '../teams/teams.ts'
import { detailOf } from '../training/diary.ts'
import type { World } from '../world.ts'

/**
 * 5 MiB, or 5,242,880 bytes. A picture of exactly this size is still accepted.
 */
const LARGEST_STICKER = 5 * 2 ** 20

/** Finds a quoted message in the discussions of the teams that both people are in. */
const quotedFrom =
  (world: World, userId: number, other: number) =>
  (id: number): MessageReplyRef | null => {
    // The first common team that has the message wins. Null means that neither person's shared
    // teams offer anything to quote.
    for (const team of commonTeams(world, userId, other)) {
      const message = messageIn(world, team.id, id)
      // A deleted message is treated like a missing one, which is why `deleted` below can be a
      // constant.
      if (!message || message.deletedAt) continue
      const authorName = people(world).get(message.authorId)?.nickname
      const preview = messagePreviewText(message)
      return { id, source: 'TEAM_DISCUSSION', teamName: team.name, authorName, preview, deleted: false }
    }
    return null
  }

/** Chats between two people */
const routes: Routes = (api) => {
  // The digits in the pattern keep words such as `stickers` or `run-invites` from being taken for
  // a user id.
  const talk = '/direct-messages/:userId{[0-9]+}'
  const one = '/direct-messages/messages/:messageId{[0-9]+}'

  // Hono runs handlers in the order of their registration, so this has to stay above the routes.
  // Below them, a chat would be answered before its due replies were sent.
  api.use('/direct-messages/*', async (c, next) => {
    startSampleTalks(c.get('world'))
    sendDueReplies(c.get('world'))
    await next()
  })

  const them = (c: ServiceContext) => Number(c.req.param('userId'))
  // Nobody has a chat with themselves, so the caller's own id is answered like an unknown one.
  const isThere = (c: ServiceContext) => people(c.get('world')).has(them(c)) && them(c) !== userIdOf(c)

  api.get(talk, (c) => {
    if (!isThere(c)) return refuse(c, 'friend-not-found')
    const { before, since } = c.req.query()
    const about = [c.get('world'), userIdOf(c), them(c)] as const
    // `since` takes precedence over `before`. An empty or unreadable value counts as 0, so
    // `since=abc` asks for the news since 0.
    if (since !== undefined) return ok(c, conversationNews(...about, Number(since) || 0))
    return ok(c, conversationPage(...about, before === undefined ? undefined : Number(before)))
  })
  api.get(`${talk}/search`, (c) =>
    ok(c, searchConversation(c.get('world'), userIdOf(c), them(c), c.req.query('q') ?? '')),
  )

  api.post(talk, async (c) => {
    const [world, userId, other] = [c.get('world'), userIdOf(c), them(c)]
    if (!isThere(c)) return refuse(c, 'friend-not-found')
    const sent = await c.req.json()
    // An AI message needs the consent of both people. The two refusals differ so that the client
    // can tell whose is missing.
    if (sent.kind === 'AI') {
      if (!hasAgreed(world, userId, 'AI_DATA_PROCESSING')) return refuse(c, 'ai-consent-required')
      if (!hasAgreed(world, other, 'AI_DATA_PROCESSING')) return refuse(c, 'friend-ai-consent-required')
    }
    // The lookup is handed over as a function, so the teams are only searched if `sendMessage`
    // asks for a quoted message.
    const message = sendMessage(world, userId, other, sent, quotedFrom(world, userId, other))
    return typeof message === 'string' ? refuse(c, message) : ok(c, messageFor(world, userId, message))
  })

  api.post('/direct-messages/attachments', async (c) => {
    const attachment = await storeAttachment(c, 'direct')
    if (typeof attachment === 'string') return refuse(c, attachment)
    saveChatUpload(c.get('world'), userIdOf(c), attachment)
    return ok(c, attachment)
  })

  // ---- One message ----

  const ofMessage =
    (answer: (c: ServiceContext, message: StoredMessage) => Response | Promise<Response>) =>
    (c: ServiceContext) => {
      const message = messageWithId(c.get('world'), userIdOf(c), Number(c.req.param('messageId')))
      // A recalled message, and one between people of whom one blocked the other, get the same
      // answer as a missing one. The handlers below needn't check for either.
      const isOpen =
        message && !message.isRecalled && !isBlockedBetween(c.get('world'), message.from, message.to)
      return isOpen ? answer(c, message) : refuse(c, 'message-not-found')
    }
  // `changes` is absent after a reaction, because `toggleReaction` works on the message's own
  // `reactions`. The other callers pass the fields to replace.
  const changed = (c: ServiceContext, message: StoredMessage, changes?: Partial<StoredMessage>) =>
    ok(c, messageFor(c.get('world'), userIdOf(c), changeMessage(c.get('world'), message, changes)))

  api.delete(
    one,
    ofMessage((c, message) => {
      // Ownership is checked before the time, so only the writer can learn that the time for a
      // recall has passed.
      if (message.from !== userIdOf(c)) return refuse(c, 'message-not-found')
      if (!isWithinRecallTime(c.get('world'), message)) return refuse(c, 'recall-window-passed')
      return ok(c, messageFor(c.get('world'), userIdOf(c), recallMessage(c.get('world'), message)))
    }),
  )
  api.put(
    `${one}/reaction`,
    ofMessage(async (c, message) => {
      const { emoji } = await c.req.json()
      return toggleReaction(message.reactions, userIdOf(c), emoji)
        ? changed(c, message)
        : refuse(c, 'invalid-request')
    }),
  )
  api.post(
    `${one}/report`,
    ofMessage(async (c, message) => {
      const { reason } = await c.req.json()
      // The valid reasons are the keys of the object that is shared with the client's code, so a
      // reason added there is accepted here too. People can't report their own messages.
      const isKnown = knownValueOrNull(Object.keys(directReportReasons), reason)
      return isKnown && message.from !== userIdOf(c) ? ok(c) : refuse(c, 'invalid-request')
    }),
  )
  api.post(
    `${one}/transcribe`,
    ofMessage((c, message) => {
      // Forwarded attachments only count if the message has no list of its own. With an empty list
      // `voice` is undefined, and the request is refused below.
      const [voice] = message.attachments ?? message.forward?.attachments ?? []
      if (voice?.mediaType !== 'AUDIO') return refuse(c, 'transcribe-failed')
      const transcript = voiceNoteText(c.get('world'), voice.id)
      if (!transcript) return refuse(c, 'transcribe-empty')
      // The text is stored with the attachment, so later reads of the message can include it.
      return changed(c, message, { attachments: [{ ...voice, transcript }] })
    }),
  )
  api.post(
    `${one}/kb-submit`,
    ofMessage((c, message) => {
      // Without a usable `attachmentId` the number is NaN or 0, and the first attachment is meant.
      // An id that matches none leaves the files as they are, but the request still succeeds.
      const id = Number(c.req.query('attachmentId')) || message.attachments?.[0]?.id
      const attachments = message.attachments?.map((file) =>
        file.id === id ? { ...file, kbStatus: 'SUBMITTED' as const } : file,
      )
      return attachments ? changed(c, message, { attachments }) : refuse(c, 'message-not-found')
    }),
  )

  api.get(
    `${one}/activity`,
    ofMessage((c, message) => {
      const activity = runInMessage(c.get('world'), userIdOf(c), message)
      return activity ? ok(c, detailOf(activity)) : refuse(c, 'training-activity-not-found')
    }),
  )
  api.get(
    `${one}/plan`,
    ofMessage((c, { planId }) => {
      // A message without a plan looks for session 0, which relies on no session having that id.
      const known = ownTeamSession(c.get('world'), userIdOf(c), planId ?? 0)
      return known ? ok(c, known.session) : refuse(c, 'plan-not-found')
    }),
  )

  // Only the writer can see the coach's turn behind an AI message. The other person is refused,
  // and so is a request about a message without `ai`.
  api.get(
    `${one}/ai-turn`,
    ofMessage((c, { from, ai }) =>
      ai && from === userIdOf(c)
        ? ok(c, turnBehind(c.get('world'), from, ai))
        : refuse(c, 'permission-denied'),
    ),
  )

  // ---- Invitations to run together ----

  api.get('/direct-messages/run-invites', (c) => ok(c, runInvites(c.get('world'), userIdOf(c))))
  api.post(
    `${one}/invite-response`,
    ofMessage(async (c, message) => {
      const response = knownValueOrNull(['GOING', 'DECLINED'] as const, (await c.req.json()).response)
      // Only the invited person can answer, and only with one of the two known values. The sender
      // of the invitation gets the same refusal as an invalid answer.
      if (!response || message.kind !== 'RUN_INVITE' || message.to !== userIdOf(c))
        return refuse(c, 'invalid-request')
      return ok(c, messageFor(c.get('world'), userIdOf(c), answerInvite(c.get('world'), message, response)))
    }),
  )

  // ---- Stickers ----

  const stickers = '/direct-messages/stickers'
  // Uploaded pictures and pictures taken from a message both end here, so the refusals of
  // `saveSticker` apply to both.
  const kept = (c: ServiceContext, object: Parameters<typeof saveSticker>[2]) => {
    const sticker = saveSticker(c.get('world'), userIdOf(c), object)
    return typeof sticker === 'string' ? refuse(c, sticker) : ok(c, sticker)
  }
  api.get(stickers, (c) => ok(c, stickersOf(c.get('world'), userIdOf(c))))
  api.post(stickers, async (c) => {
    const picture = await uploadedPicture(c)
    if (typeof picture === 'string') return refuse(c, picture)
    // The size is checked before `storeFile`, so that a picture that is too large doesn't take up
    // storage.
    if (picture.size > LARGEST_STICKER) return refuse(c, 'sticker-too-large')
    return kept(c, await storeFile(c.get('world'), 'sticker', picture))
  })
  api.delete(`${stickers}/:id{[0-9]+}`, (c) => {
    dropSticker(c.get('world'), userIdOf(c), Number(c.req.param('id')))
    return ok(c)
  })
  api.post(
    `${one}/favorite-sticker`,
    ofMessage((c, { sticker, attachments = [] }) => {
      // Without an `attachmentId` this is NaN, which equals no id, so the message's own sticker is
      // used. An attachment that isn't an image also leads there.
      const id = Number(c.req.query('attachmentId'))
      const picture = attachments.find((file) => file.id === id && file.mediaType === 'IMAGE')
      const object = picture?.object ?? sticker?.object
      return object ? kept(c, object) : refuse(c, 'sticker-not-found')
    }),
  )

  /**
   * POST direct-message {from: 'friend', to: 'runner', text: '明早跑吗'}  sends a message; with {voice: 6} it is a voice
   * message of so many seconds
   */
  api.post('/sample/direct-message', async (c) => {
    const world = c.get('world')
    const { from, to, text, voice } = await c.req.json()
    const [writer, reader] = [from, to].map((name: string) => personNamed(world, name))
    if (!writer || !reader) return refuse(c, 'user-not-found', 404)
    // The path of this route lies outside `/direct-messages/`, so the hook above doesn't run for
    // it.
    startSampleTalks(world)
    // A `voice` of 0 counts as absent and gives a text message. In a voice message the text goes
    // to `voiceNote` instead of the body.
    const said = voice
      ? { kind: 'VOICE' as const, attachments: [voiceNote(world, voice, text)] }
      : { kind: 'TEXT' as const, body: text }
    saveMessage(world, { ...said, from: writer.id, to: reader.id })
    notifyFriend(world, 'DIRECT_MESSAGE', writer.id, reader.id)
    return ok(c)
  })
}

export default routes
