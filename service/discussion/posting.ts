/*
 * Turns the fields of a request into a message of a team's discussion and sets off what follows
 * from it. `postToDiscussion` first looks for an earlier copy, then lets the entry in `KINDS`
 * check the fields. That yields either the parts particular to this kind or an error code as a
 * string, and the message is stored only if it isn't a code. Once stored, it may start the coach,
 * sample replies or notices. Editing and withdrawing find those notices again by the `messageId`
 * in their content.
 */
import { isRecord, listOrEmpty, trimmedText } from '../../src/lib/checks.ts'
import { answerPreviewText } from '../../src/talk/message-texts.ts'
import { hasAgreed } from '../consents.ts'
import { isBlocked } from '../friendships.ts'
import { dropNotices, inboxOf, notify } from '../notices.ts'
import { askCoach, LONGEST_QUESTION } from '../talk/coach.ts'
import { placeCard, segmentRankCard, statusCard } from '../talk/cards.ts'
import { forwardedCard } from '../talk/forwarding.ts'
import { stickerForMessage } from '../talk/stickers.ts'
import { stretchOf } from '../talk/stretches.ts'
import { ownTeamSession } from '../teams/sessions.ts'
import type { Team } from '../teams/teams.ts'
import type { World } from '../world.ts'
import { scheduleDiscussionReplies } from './sample-replies.ts'
import {
  addMessage,
  discussionOf,
  markMessageChanged,
  messageIn,
  uploadsOf,
  type Message,
} from './messages.ts'
import { isSignupForSession, newSignup, signupState } from './signups.ts'
import { personIn, referenceFor, visibleRun } from './view.ts'

/** Adds messages to a team's discussion, and deletes them. */

const LONGEST_TEXT = 2000
const POKE_AGAIN_MS = 60_000

type Fields = Record<string, unknown>
interface Submission {
  world: World
  team: Team
  userId: number
  fields: Fields
}
/**
 * What a kind adds to the message. These values are spread over the common ones in
 * `postToDiscussion`, so they win where both set a field.
 */
type Card = Partial<Message>

// ---- The content of each kind of message ----

function text({ world, team, userId, fields }: Submission): Card | string {
  const body = typeof fields.body === 'string' ? fields.body.trim() : ''
  const attachments = uploadsOf(world, team.id, userId, listOrEmpty(fields.attachmentIds))
  const wanted = isRecord(fields.reference) ? fields.reference : null
  const reference = wanted && {
    kind: wanted.kind === 'PLAN' ? ('PLAN' as const) : ('ACTIVITY' as const),
    id: Number(wanted.id),
  }
  // `attachments` is null only if an id isn't an upload of this sender for this team. A message
  // without files has an empty list, which passes here.
  if (!attachments || body.length > LONGEST_TEXT) return 'invalid-request'
  if (reference && !referenceFor(world, userId, team, reference).available) return 'reference-not-found'
  // Any one of the three is enough, so a shared run needs no words.
  if (!body && !attachments.length && !reference) return 'invalid-request'
  // Ids of people outside the team are dropped without an error, so the message is still sent.
  const mentions = listOrEmpty(fields.mentionUserIds).filter((id): id is number =>
    team.members.has(id as number),
  )
  return { body: body || null, attachments, reference, mentions: new Set(mentions) }
}

function file({ world, team, userId, fields }: Submission): Card | string {
  // Unlike in `text`, an empty list is refused too, because the files are the message here.
  const attachments = uploadsOf(world, team.id, userId, listOrEmpty(fields.attachmentIds))
  return attachments?.length ? { attachments, body: trimmedText(fields.body) || null } : 'invalid-request'
}

function poke({ world, team, userId, fields }: Submission): Card | string {
  const targetId = Number(fields.targetUserId)
  if (!team.members.has(targetId) || targetId === userId) return 'target-not-in-team'
  // A poke exactly 60 seconds old no longer counts, because the comparison below is strict. The
  // limit holds for each pair of sender and target, so poking somebody else at once is possible.
  const since = new Date(world.now().getTime() - POKE_AGAIN_MS).toISOString()
  const isSoon = discussionOf(world, team.id).messages.some(
    (message) =>
      message.kind === 'POKE' &&
      message.authorId === userId &&
      message.targetId === targetId &&
      message.createdAt > since,
  )
  return isSoon ? 'poke-too-frequent' : { targetId }
}

function cheer({ team, fields }: Submission): Card | string {
  // Without a target, the cheer is for nobody in particular. A target that isn't a number becomes
  // NaN, which is no member's id, and is refused.
  const targetId = fields.targetUserId ? Number(fields.targetUserId) : null
  if (targetId !== null && !team.members.has(targetId)) return 'target-not-in-team'
  // Longer words are cut to 100 characters, not refused as in `text`.
  return { body: trimmedText(fields.body).slice(0, 100) || null, targetId }
}

const cardOr = (name: keyof Card, card: unknown, refusal: string): Card | string =>
  card ? { [name]: card } : refusal

const KINDS: Partial<Record<Message['kind'], (submission: Submission) => Card | string>> = {
  TEXT: text,
  FILE: file,
  VOICE: file,
  POKE: poke,
  CHEER: cheer,
  STICKER: ({ world, userId, fields }) => stickerForMessage(world, userId, fields),
  AI({ world, userId, fields }) {
    if (!hasAgreed(world, userId, 'AI_DATA_PROCESSING')) return 'ai-consent-required'
    const question = trimmedText(fields.question)
    return question && question.length <= LONGEST_QUESTION
      ? { ai: { question, status: 'PENDING' } }
      : 'invalid-request'
  },
  SIGNUP({ world, team, userId, fields }) {
    const { teamTrainSetId } = fields
    // Compares the team object itself, so a session of another team is refused just like one that
    // isn't found.
    if (teamTrainSetId && ownTeamSession(world, userId, Number(teamTrainSetId))?.team !== team)
      return 'trainset-not-found'
    const signup = newSignup(world, fields)
    return typeof signup === 'string' ? signup : { signup }
  },
  LOCATION: ({ fields }) => cardOr('location', placeCard(fields), 'location-invalid'),
  SEGMENT_PB: ({ world, team, userId, fields }) =>
    cardOr('segmentPb', segmentRankCard(world, fields.segmentId, userId, { team }), 'segment-not-found'),
  STATUS: ({ world, userId }) => cardOr('statusCard', statusCard(world, userId, userId), 'status-not-found'),
  SEGMENT({ world, team, userId, fields }) {
    const run = visibleRun(world, userId, team, fields.trainResultId)
    // Without a visible run, `stretchOf` isn't called, and the missing value leads to the refusal.
    return cardOr('segment', run && stretchOf(world, run, fields), 'invalid-request')
  },
  FORWARD: ({ world, userId, fields }) =>
    cardOr('forward', forwardedCard(world, userId, fields), 'message-not-found'),
}

// ---- What a new message leads to ----

function ask(world: World, team: Team, message: Message, followUpOf: unknown) {
  // `messageIn` compares strictly and looks in this team only, so an unknown id, or one sent as
  // text, simply makes this a first question.
  const before = messageIn(world, team.id, followUpOf)
  const asked = {
    question: message.ai!.question,
    askerId: message.authorId,
    conversationId: message.authorId === before?.authorId ? before.ai?.conversationId : null,
    readers: { userIds: [...team.members.keys()], teamId: team.id },
  }
  // The message is stored before the coach is asked, so that the callback has a message to mark
  // when the answer changes.
  const ai = askCoach(world, asked, () => markMessageChanged(world, message))
  // Adds to the object that `askCoach` returned instead of copying it, so anything written to that
  // object later shows in the message. This replaces the pending card from `KINDS`.
  message.ai = Object.assign(ai, {
    followUpOf: before?.ai ? before.id : null,
    followUpPreview: (!before?.deletedAt && answerPreviewText(before?.ai?.answer)) || null,
  })
}

/**
 * Used for new and for edited messages, so that both notices read the same. The quoted text ends
 * after 60 characters.
 */
const mentionText = (world: World, team: Team, { authorId, body }: Message) =>
  `${personIn(world, team, authorId).displayName} 在讨论区 @了你：${(body ?? '').slice(0, 60)}`

function notifyMentioned(world: World, team: Team, message: Message) {
  const content = {
    teamId: team.id,
    messageId: message.id,
    actorId: message.authorId,
    text: mentionText(world, team, message),
  }
  // A member who has blocked the author stays in `mentions` but gets no notice.
  for (const userId of message.mentions)
    if (!isBlocked(world, userId, message.authorId))
      notify(world, userId, {
        type: 'TEAM_MENTION',
        title: '讨论区有人提到你',
        content,
        senderId: message.authorId,
      })
}

function notifyOfSignup(world: World, team: Team, { id: messageId, authorId, signup }: Message) {
  const { told, isOver } = signupState(world, team, signup!)
  if (isOver) return
  const content = { teamId: team.id, messageId, text: `${told.title} 开始报名了` }
  for (const userId of team.members.keys())
    notify(world, userId, { type: 'TEAM_SIGNUP', title: '活动报名', content, senderId: authorId })
}

/**
 * A message that is sent again with the same request id is stored once, and a session has only one sign-up at a time.
 */
function saidBefore(world: World, team: Team, userId: number, fields: Fields): Message | undefined {
  const { kind, teamTrainSetId, clientRequestId } = fields
  const { messages } = discussionOf(world, team.id)
  // For a session's sign-up, neither the author nor the request id matters: whoever asks again
  // gets the existing one. A deleted one is passed over, so a new one can follow it.
  if (kind === 'SIGNUP' && teamTrainSetId)
    return messages.find(({ signup, deletedAt }) => !deletedAt && isSignupForSession(signup, teamTrainSetId))
  if (typeof clientRequestId !== 'string' || !clientRequestId) return undefined
  return messages.find(
    (message) => message.authorId === userId && message.clientRequestId === clientRequestId,
  )
}

export function postToDiscussion(world: World, team: Team, userId: number, fields: Fields): Message | string {
  // Comes before all checks. A poke repeated with the same request id thus returns the first one,
  // not 'poke-too-frequent'.
  const known = saidBefore(world, team, userId, fields)
  if (known) return known
  const kind = (fields.kind ?? 'TEXT') as Message['kind']
  const card = KINDS[kind]?.({ world, team, userId, fields }) ?? 'invalid-request'
  if (typeof card === 'string') return card
  // A reply to a message that isn't found in this team is stored without a quote and isn't
  // refused.
  const message = addMessage(world, {
    teamId: team.id,
    authorId: userId,
    kind,
    clientRequestId: typeof fields.clientRequestId === 'string' ? fields.clientRequestId : null,
    createdAt: world.now().toISOString(),
    quotedId: messageIn(world, team.id, fields.replyToMessageId)?.id ?? null,
    ...card,
  })
  if (message.ai) ask(world, team, message, fields.followUpOf)
  else scheduleDiscussionReplies(world, team, message)
  if (message.mentions.size) notifyMentioned(world, team, message)
  if (message.signup) notifyOfSignup(world, team, message)
  return message
}

/** Also changes the notices that cite the message. */
export function editMessage(world: World, team: Team, message: Message, body: string) {
  // The new body has to be in place before `mentionText` reads it below. `mentions` stays as it
  // was, so a person named only in the edited text gets no notice.
  Object.assign(message, { body, editedAt: world.now().toISOString() })
  for (const { type, content } of [...message.mentions].flatMap((userId) => inboxOf(world, userId).notices))
    if (type === 'TEAM_MENTION' && isRecord(content) && content.messageId === message.id)
      content.text = mentionText(world, team, message)
}

/**
 * Deletes a message and the notices about it. If it was a sign-up that isn't over, the people who were expected get
 * a notice. A session's sign-up is deleted without one, because the session itself stays.
 */
export function withdrawMessage(world: World, team: Team, message: Message, userId: number) {
  Object.assign(message, { deletedAt: world.now().toISOString(), pinnedAt: null })
  // Questions that follow the coach's answer in the message showed its beginning.
  for (const next of discussionOf(world, team.id).messages) {
    if (next.ai?.followUpOf !== message.id) continue
    next.ai.followUpPreview = null
    // The preview is part of another message, which has to count as changed too, or readers who
    // ask only for changes would keep the old text.
    markMessageChanged(world, next)
  }
  // Runs over the notices of everybody. The content of the new notice below has no `messageId`, so
  // it isn't tied to the deleted message.
  dropNotices(world, ({ content }) => {
    const about = isRecord(content) ? content : {}
    return about.teamId === team.id && about.messageId === message.id
  })
  // Tests whether the key is there, not its value: a sign-up that carried it with null would also
  // count as a session's.
  if (!message.signup || 'teamTrainSetId' in message.signup) return
  const { told, expected, isOver } = signupState(world, team, message.signup)
  if (isOver) return
  const content = { teamId: team.id, text: `${told.title} 的报名已删除` }
  // The sender is whoever deleted the message, who need not be its author.
  for (const expectedId of expected)
    notify(world, expectedId, { type: 'TEAM_SIGNUP', title: '活动报名', content, senderId: userId })
}
