/*
 * Checks a submission step by step and stores it only when every step has passed. `sendMessage`
 * looks for an earlier copy, then checks access and the quoted message, and hands the rest to the
 * maker for its kind, or to `askInFront` for a question to the coach. A text returned along the
 * way is an error code and ends the attempt. After saving, the receiver gets a notice and a sample
 * person may schedule an answer.
 */
import type { DirectMessagePayload } from '../../src/lib/api/friends.ts'
import type { MediaType, MessageKind, MessageReplyRef } from '../../src/lib/api/talk.ts'
import { finiteNumberOrNull, isWholeNumber, trimmedText } from '../../src/lib/checks.ts'
import { answerPreviewText } from '../../src/talk/message-texts.ts'
import { friendSettings } from '../friendships.ts'
import { activityCard, placeCard, segmentRankCard, statusCard } from '../talk/cards.ts'
import { askCoach, LONGEST_QUESTION } from '../talk/coach.ts'
import { forwardedCard } from '../talk/forwarding.ts'
import { stickerForMessage } from '../talk/stickers.ts'
import { stretchOf } from '../talk/stretches.ts'
import { ownTeamSession } from '../teams/sessions.ts'
import { commonTeams } from '../teams/teams.ts'
import type { World } from '../world.ts'
import { messageAccessOf } from './access.ts'
import { scheduleFriendReply } from './sample-replies.ts'
import {
  changeMessage,
  messagesBetween,
  messageWithId,
  messageWithRequestId,
  saveMessage,
  type NewMessage,
  type StoredMessage,
} from './messages.ts'
import { notifyFriend } from './notices.ts'
import { runToShare } from './shared-runs.ts'
import { uploadsOf } from './uploads.ts'

/** Sends a message from one person to another, or says why it can't be sent. */

interface Submission {
  world: World
  from: number
  to: number
  /**
   * The values are `unknown` here, so each maker has to check or convert what it takes from them.
   */
  sent: Record<string, unknown>
  /** Trimmed */
  body: string
}
type Content = Omit<NewMessage, 'from' | 'to' | 'kind'>
/** Returns what the message contains, or an error code */
type Maker = (submission: Submission) => Content | string

const LONGEST_TEXT = 1000
const LONGEST_NOTE = 200
const POKE_PAUSE = 60_000

const withFiles =
  (...types: MediaType[]): Maker =>
  ({ world, from, sent, body }) => {
    // `uploadsOf` gives null if a single id is unknown or belongs to somebody else, so one bad id
    // rejects the whole message. Between one and nine files are allowed.
    const attachments = uploadsOf(world, from, sent.attachmentIds)
    const fit = attachments?.length && attachments.length <= 9
    if (!fit || attachments.some(({ mediaType }) => !types.includes(mediaType))) return 'attachment-not-found'
    return { attachments, body: body || null }
  }

const sharedRun = ({ world, from, to, sent }: Submission) => runToShare(world, from, to, sent.trainResultId)

/**
 * A kind without an entry is answered with 'invalid-request'. 'AI' has none because `sendMessage`
 * handles it separately.
 */
const MAKERS: Partial<Record<MessageKind, Maker>> = {
  TEXT: ({ body }) => (body && body.length <= LONGEST_TEXT ? { body } : 'invalid-request'),
  MEDIA: withFiles('IMAGE', 'VIDEO'),
  VOICE: withFiles('AUDIO'),
  FILE: withFiles('FILE', 'IMAGE', 'VIDEO', 'AUDIO'),
  STICKER: ({ world, from, sent }) => stickerForMessage(world, from, sent),
  // A note that is too long is cut, so 250 characters become 200, whereas a text over its limit is
  // refused.
  CHEER: ({ body }) => ({ body: body.slice(0, LONGEST_NOTE) || null }),
  POKE({ world, from, to }) {
    // At 12:00:30, a poke sent after 11:59:30 is too recent. Only the sender's own pokes count, so
    // the other person can poke back at once.
    const since = new Date(world.now().getTime() - POKE_PAUSE).toISOString()
    const isRecent = (message: StoredMessage) =>
      message.kind === 'POKE' && message.from === from && message.createdAt > since
    if (messagesBetween(world, from, to).some(isRecent)) return 'poke-too-frequent'
    return { body: friendSettings(world, to).pokeSuffix || null }
  },
  RUN_INVITE({ world, sent, body }) {
    const at = new Date(String(sent.inviteAt))
    const km = finiteNumberOrNull(sent.inviteDistanceKm)
    // The negated comparison also catches an unreadable date, which compares as false with
    // everything. With `at <= world.now()` it would get through, and `toISOString` would throw. A
    // distance may be missing; 300 km is accepted, 0 is not.
    if (!(at > world.now()) || (km !== null && (km <= 0 || km > 300))) return 'invalid-request'
    return {
      inviteAt: at.toISOString(),
      invitePlace: trimmedText(sent.invitePlace).slice(0, 80) || null,
      inviteDistanceKm: km,
      inviteResponse: null,
      body: body.slice(0, LONGEST_NOTE) || null,
    }
  },
  ACTIVITY(submission) {
    const shared = sharedRun(submission)
    if (!shared) return 'training-activity-not-found'
    // A team id that isn't a whole number is ignored and doesn't stop the run from being shared.
    const teamId = isWholeNumber(submission.sent.teamId) ? submission.sent.teamId : undefined
    return { activity: activityCard(submission.world, shared.activity, teamId) }
  },
  PLAN({ world, from, to, sent }) {
    const known = ownTeamSession(world, from, Number(sent.teamTrainSetId))
    // The receiver must belong to the session's team as well, since the message stores only the
    // plan's id.
    if (!known?.team.members.has(to)) return 'plan-not-found'
    return { planId: known.session.id }
  },
  LOCATION({ sent }) {
    const location = placeCard(sent)
    return location ? { location } : 'location-invalid'
  },
  SEGMENT_PB({ world, from, to, sent }) {
    const segmentPb = segmentRankCard(world, sent.segmentId, from, { friendId: to })
    return segmentPb ? { segmentPb } : 'segment-not-found'
  },
  STATUS({ world, from, to, sent }) {
    // Without `statusUserId` the sender shares their own status. For the receiver's status, the
    // teams that both belong to are passed along.
    const userId = sent.statusUserId ?? from
    if (userId !== from && userId !== to) return 'status-card-not-allowed'
    const card = statusCard(world, from, userId, userId === from ? undefined : commonTeams(world, from, to))
    return card ? { statusCard: card } : 'status-not-shared'
  },
  SEGMENT(submission) {
    const shared = sharedRun(submission)
    // A run that can't be shared and a stretch that can't be found end in the same error code.
    const segment = shared && stretchOf(submission.world, shared.activity, submission.sent)
    return segment ? { segment } : 'training-activity-not-found'
  },
  FORWARD({ world, from, sent }) {
    const forward = forwardedCard(world, from, sent)
    return forward ? { forward } : 'message-not-found'
  },
}

/**
 * What this message replies to: an earlier one between the two, or one of a team's discussion. Null if it isn't a
 * reply, undefined if the other message can't be found.
 */
function answersOf(
  { world, from, to, sent }: Submission,
  quoted: FindQuotedMessage,
): StoredMessage['answers'] | undefined {
  const { replyToMessageId, teamDiscussionMessageId } = sent
  if (replyToMessageId !== undefined) {
    const answered = messageWithId(world, from, Number(replyToMessageId))
    // The sender may have messages with many people, so the receiver must be part of the quoted
    // one. If 1 writes to 2, a message between 1 and 3 counts as not found.
    return answered && [answered.from, answered.to].includes(to) ? answered.id : undefined
  }
  if (teamDiscussionMessageId === undefined) return null
  // Null has to become undefined here, because null would tell `sendMessage` that this isn't a
  // reply at all.
  return quoted(Number(teamDiscussionMessageId)) ?? undefined
}
/** Finds a message of a team's discussion. It is passed in, because this folder doesn't import discussions. */
export type FindQuotedMessage = (messageId: number) => MessageReplyRef | null

function askInFront({ world, from, to, sent }: Submission, onNews: () => void): Content | string {
  const question = trimmedText(sent.question)
  if (!question || question.length > LONGEST_QUESTION) return 'invalid-request'
  const before = isWholeNumber(sent.followUpOf) ? messageWithId(world, from, sent.followUpOf) : null
  // Any `followUpOf` that was sent must lead to a message with a finished answer. An id that isn't
  // a whole number leaves `before` null and so fails here, too.
  if (sent.followUpOf !== undefined && !before?.ai?.answer) return 'follow-up-not-found'
  const readers = { userIds: [to], teamId: null }
  const asked = { question, askerId: from, conversationId: before?.ai?.conversationId, readers }
  const ai = askCoach(world, asked, onNews)
  const followUp = before && {
    followUpOf: before.id,
    followUpPreview: before.isRecalled ? null : answerPreviewText(before.ai?.answer),
  }
  // `Object.assign` extends the object that `askCoach` returned and doesn't make a copy of it, so
  // later changes to that object aren't lost. A null `followUp` adds nothing.
  return { ai: Object.assign(ai, followUp) }
}

export function sendMessage(
  world: World,
  from: number,
  to: number,
  sent: DirectMessagePayload,
  quoted: FindQuotedMessage,
): StoredMessage | string {
  // This comes before the access checks, so a repeated request still gets its stored message when
  // the sender may no longer write, for instance while waiting for a reply.
  const known = messageWithRequestId(world, from, to, sent.clientRequestId)
  // A message that is sent twice is stored once.
  if (known) return known
  const { level, canSend, waitingForReply } = messageAccessOf(world, from, to)
  if (level === 'NONE') return 'chat-unavailable'
  const { kind } = sent
  // People who aren't friends can exchange only texts and questions to the coach.
  if (kind !== 'TEXT' && kind !== 'AI' && level !== 'FRIEND') return 'friend-required'
  if (!canSend) return waitingForReply ? 'waiting-for-reply' : 'chat-unavailable'
  const submission: Submission = { world, from, to, sent, body: trimmedText(sent.body) }
  const answers = answersOf(submission, quoted)
  if (answers === undefined) return 'quote-not-found'
  let message: StoredMessage | undefined
  // The coach needs this callback before the message exists. Until `message` is assigned below,
  // calling it does nothing; afterwards it reports a change to the stored message.
  const onNews = () => message && changeMessage(world, message)
  const content =
    kind === 'AI' ? askInFront(submission, onNews) : (MAKERS[kind]?.(submission) ?? 'invalid-request')
  if (typeof content === 'string') return content
  // `content` is spread first, so the sender, receiver and kind set here take precedence over it.
  message = saveMessage(world, {
    ...content,
    from,
    to,
    kind,
    answers,
    clientRequestId: sent.clientRequestId,
  })
  notifyFriend(world, 'DIRECT_MESSAGE', from, to)
  scheduleFriendReply(world, message)
  return message
}
