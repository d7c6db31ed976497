import type { SentMessage } from '../../src/lib/api/friends.ts'
import type { MediaType, MessageKind, MessageReplyRef } from '../../src/lib/api/talk.ts'
import { finiteNumberOrNull, isWholeNumber, trimmedText } from '../../src/lib/checks.ts'
import { answerPreviewText } from '../../src/talk/message-texts.ts'
import { friendSettings } from '../friendships.ts'
import { activityCard, placeCard, standingCard, statusCard } from '../talk/cards.ts'
import { askCoach, LONGEST_QUESTION } from '../talk/coach.ts'
import { forwarded } from '../talk/forwarding.ts'
import { stickerSent } from '../talk/stickers.ts'
import { stretchOf } from '../talk/stretches.ts'
import { ownTeamSession } from '../teams/sessions.ts'
import { teamsShared } from '../teams/teams.ts'
import type { World } from '../world.ts'
import { accessOf } from './access.ts'
import { answerAsFriend } from './sample-replies.ts'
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

/** One more message between two, or why not */

interface Asked {
  world: World
  from: number
  to: number
  sent: Record<string, unknown>
  /** Trimmed */
  body: string
}
type Content = Omit<NewMessage, 'from' | 'to' | 'kind'>
/** What the message carries, or the refusal */
type Maker = (asked: Asked) => Content | string

const LONGEST_TEXT = 1000
const LONGEST_NOTE = 200
const POKE_PAUSE = 60_000

const withFiles =
  (...types: MediaType[]): Maker =>
  ({ world, from, sent, body }) => {
    const attachments = uploadsOf(world, from, sent.attachmentIds)
    const fit = attachments?.length && attachments.length <= 9
    if (!fit || attachments.some(({ mediaType }) => !types.includes(mediaType))) return 'attachment-not-found'
    return { attachments, body: body || null }
  }

const sharedRun = ({ world, from, to, sent }: Asked) => runToShare(world, from, to, sent.trainResultId)

const MAKERS: Partial<Record<MessageKind, Maker>> = {
  TEXT: ({ body }) => (body && body.length <= LONGEST_TEXT ? { body } : 'invalid-request'),
  MEDIA: withFiles('IMAGE', 'VIDEO'),
  VOICE: withFiles('AUDIO'),
  FILE: withFiles('FILE', 'IMAGE', 'VIDEO', 'AUDIO'),
  STICKER: ({ world, from, sent }) => stickerSent(world, from, sent),
  CHEER: ({ body }) => ({ body: body.slice(0, LONGEST_NOTE) || null }),
  POKE({ world, from, to }) {
    const since = new Date(world.now().getTime() - POKE_PAUSE).toISOString()
    const isRecent = (message: StoredMessage) =>
      message.kind === 'POKE' && message.from === from && message.createdAt > since
    if (messagesBetween(world, from, to).some(isRecent)) return 'poke-too-frequent'
    return { body: friendSettings(world, to).pokeSuffix || null }
  },
  RUN_INVITE({ world, sent, body }) {
    const at = new Date(String(sent.inviteAt))
    const km = finiteNumberOrNull(sent.inviteDistanceKm)
    if (!(at > world.now()) || (km !== null && (km <= 0 || km > 300))) return 'invalid-request'
    return {
      inviteAt: at.toISOString(),
      invitePlace: trimmedText(sent.invitePlace).slice(0, 80) || null,
      inviteDistanceKm: km,
      inviteResponse: null,
      body: body.slice(0, LONGEST_NOTE) || null,
    }
  },
  ACTIVITY(asked) {
    const shared = sharedRun(asked)
    if (!shared) return 'training-activity-not-found'
    const teamId = isWholeNumber(asked.sent.teamId) ? asked.sent.teamId : undefined
    return { activity: activityCard(asked.world, shared.activity, teamId) }
  },
  PLAN({ world, from, to, sent }) {
    const known = ownTeamSession(world, from, Number(sent.teamTrainSetId))
    if (!known?.team.members.has(to)) return 'plan-not-found'
    return { planId: known.session.id }
  },
  LOCATION({ sent }) {
    const location = placeCard(sent)
    return location ? { location } : 'location-invalid'
  },
  SEGMENT_PB({ world, from, sent }) {
    const segmentPb = standingCard(world, sent.segmentId, from)
    return segmentPb ? { segmentPb } : 'segment-not-found'
  },
  STATUS({ world, from, to, sent }) {
    const userId = sent.statusUserId ?? from
    if (userId !== from && userId !== to) return 'status-card-not-allowed'
    const card = statusCard(world, from, userId, userId === from ? undefined : teamsShared(world, from, to))
    return card ? { statusCard: card } : 'status-not-shared'
  },
  SEGMENT(asked) {
    const shared = sharedRun(asked)
    const segment = shared && stretchOf(asked.world, shared.activity, asked.sent)
    return segment ? { segment } : 'training-activity-not-found'
  },
  FORWARD({ world, from, sent }) {
    const forward = forwarded(world, from, sent)
    return forward ? { forward } : 'message-not-found'
  },
}

/** An earlier message of the two, or one that was said in a team of both */
function answersOf({ world, from, to, sent }: Asked, quoted: Quoted): StoredMessage['answers'] | undefined {
  const { replyToMessageId, teamDiscussionMessageId } = sent
  if (replyToMessageId !== undefined) {
    const answered = messageWithId(world, from, Number(replyToMessageId))
    return answered && [answered.from, answered.to].includes(to) ? answered.id : undefined
  }
  if (teamDiscussionMessageId === undefined) return null
  return quoted(Number(teamDiscussionMessageId)) ?? undefined
}
/** What was said in a team's discussion, which this room doesn't know */
export type Quoted = (messageId: number) => MessageReplyRef | null

function askInFront({ world, from, sent }: Asked, onNews: () => void): Content | string {
  const question = trimmedText(sent.question)
  if (!question || question.length > LONGEST_QUESTION) return 'invalid-request'
  const before = isWholeNumber(sent.followUpOf) ? messageWithId(world, from, sent.followUpOf)?.ai : null
  if (sent.followUpOf !== undefined && !before?.answer) return 'follow-up-not-found'
  const ai = askCoach(world, { question, askerId: from, conversationId: before?.conversationId }, onNews)
  const followUp = before && {
    followUpOf: Number(sent.followUpOf),
    followUpPreview: answerPreviewText(before.answer),
  }
  return { ai: Object.assign(ai, followUp) }
}

export function sendMessage(
  world: World,
  from: number,
  to: number,
  sent: SentMessage,
  quoted: Quoted,
): StoredMessage | string {
  const known = messageWithRequestId(world, from, to, sent.clientRequestId)
  // Sent a second time, it is still one message.
  if (known) return known
  const { level, canSend, waitingForReply } = accessOf(world, from, to)
  if (level === 'NONE') return 'chat-unavailable'
  const { kind } = sent
  if (kind !== 'TEXT' && kind !== 'AI' && level !== 'FRIEND') return 'friend-required'
  if (!canSend) return waitingForReply ? 'waiting-for-reply' : 'chat-unavailable'
  const asked: Asked = { world, from, to, sent, body: trimmedText(sent.body) }
  const answers = answersOf(asked, quoted)
  if (answers === undefined) return 'quote-not-found'
  let message: StoredMessage | undefined
  const onNews = () => message && changeMessage(world, message)
  const content = kind === 'AI' ? askInFront(asked, onNews) : (MAKERS[kind]?.(asked) ?? 'invalid-request')
  if (typeof content === 'string') return content
  message = saveMessage(world, {
    ...content,
    from,
    to,
    kind,
    answers,
    clientRequestId: sent.clientRequestId,
  })
  notifyFriend(world, 'DIRECT_MESSAGE', from, to)
  answerAsFriend(world, message)
  return message
}
