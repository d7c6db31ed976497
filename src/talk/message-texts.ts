/*
 * Builds the short Chinese texts that stand for a message or a part of it: previews, forwarded
 * cards, invitations, shared training, files and read receipts. Two tables choose the wording by
 * message kind, one for forwarded cards and one for messages in a list; a kind without an entry
 * falls back to the message's body. Missing details give empty strings, which the callers drop or
 * trim. Texts about days take `now`, so that one moment serves the whole text.
 */
import { withTimeZone } from '@/lib/account/clock'
import type {
  ChatAttachment,
  DirectMessage,
  ForwardCard,
  InviteResponse,
  MessageKind,
  SharedActivitySummary,
} from '@/lib/api/talk'
import { daysBetween, momentMillis, monthDayLabel, toDateKey, zonedTimeOfDay } from '@/lib/time'
import { paceText } from '@/training/quantities'
import { chatWeekday, formatChatTime } from './chat-time'
import { chatDistanceText, chatDurationText } from './quantities'

/** Lists know less of a message than its conversation does. */
export type PreviewedMessage = Pick<DirectMessage, 'mine' | 'kind'> & Partial<DirectMessage>

/**
 * Drops empty parts together with their separator: an invitation without a time shows just its
 * place. A 0 is dropped too.
 */
const joined = (parts: readonly (string | 0 | null | undefined)[]) => parts.filter(Boolean).join(' · ')
/** At most so many characters, then an ellipsis */
export const cut = (text: string, most: number) => (text.length > most ? `${text.slice(0, most)}…` : text)

// ---- Runs, shared and agreed on ----

const COMING_DAYS = ['今天', '明天', '后天']

/** 明天 07:05 · 中桥南头 */
export function runInviteWhenText(
  { inviteAt, invitePlace }: Pick<DirectMessage, 'inviteAt' | 'invitePlace'>,
  now: number = Date.now(),
) {
  return joined([whenText(inviteAt, now), invitePlace?.trim()])
}
/**
 * Compares calendar days, not hours: at 23:50, a run at 07:05 the next morning is one day ahead
 * and so reads 明天.
 */
function whenText(inviteAt: string | null | undefined, now: number) {
  const moment = momentMillis(inviteAt)
  // An empty result lets `joined` leave the time out.
  if (Number.isNaN(moment) || !inviteAt) return ''
  const day = toDateKey(moment)
  const ahead = daysBetween(toDateKey(now), day)
  // This catches earlier days only. A time that has passed today still has `ahead` 0 and reads 今天.
  if (ahead < 0) return formatChatTime(moment, now, true)
  // 0 to 2 have a name, 3 to 6 get the weekday, and from 7 on the date is needed, because the
  // weekday alone would be ambiguous.
  const name = COMING_DAYS[ahead] ?? (ahead < 7 ? chatWeekday(day) : monthDayLabel(day))
  return `${name} ${withTimeZone(zonedTimeOfDay(moment).slice(0, 5))}`
}

/** What became of an invitation, for the one who sent it (`mine`) and the one who got it */
export function inviteResponseText(response: InviteResponse | null | undefined, mine: boolean): string {
  if (response === 'GOING') return mine ? '对方：我去' : '已回复：我去'
  if (response === 'DECLINED') return mine ? '对方去不了' : '已回复：去不了'
  // No answer yet: the sender sees that it is awaited, and the other side gets no text.
  return mine ? '待对方回复' : ''
}

export const sharedActivityTitle = (activity: SharedActivitySummary | null | undefined): string =>
  activity
    ? joined([activity.name?.trim() || '一次训练', chatDistanceText(activity.distanceKm)])
    : '训练已不可见'

export const sharedActivityMeta = (activity: SharedActivitySummary | null | undefined): string =>
  joined([
    chatDurationText(activity?.durationSeconds),
    paceText(activity?.avgPaceSecPerKm),
    activity?.avgBpm && `心率 ${activity.avgBpm}`,
  ])

// ---- Files ----

/** 1′15″ */
export function voiceDurationText(ms: number | null | undefined): string {
  if (!ms || ms <= 0) return ''
  // Rounding comes before the split into minutes: 59,600 ms become 60 seconds and read 1′00″, not
  // 60″. A recording of 400 ms still counts as one second.
  const seconds = Math.max(1, Math.round(ms / 1000))
  return seconds < 60
    ? `${seconds}″`
    : `${Math.floor(seconds / 60)}′${String(seconds % 60).padStart(2, '0')}″`
}

/** 1023 B, 2 KB, 5.0 MB */
export function fileSizeText(bytes: number | null | undefined): string {
  if (!bytes || bytes <= 0) return ''
  if (bytes < 1024) return `${bytes} B`
  if (bytes < 2 ** 20) return `${Math.round(bytes / 1024)} KB`
  // One decimal below 10 MB, none from there on: 5.0 MB, but 12 MB for 12.4.
  return `${(bytes / 2 ** 20).toFixed(bytes < 10 * 2 ** 20 ? 1 : 0)} MB`
}

export function mediaPreviewLabel({
  attachments = [],
}: {
  attachments?: readonly Pick<ChatAttachment, 'mediaType'>[]
}): string {
  // `every` also holds for an empty list, so without the length check a message with no
  // attachments would be called a video. A mix of both counts as pictures.
  const areVideos = attachments.length > 0 && attachments.every(({ mediaType }) => mediaType === 'VIDEO')
  if (attachments.length < 2) return areVideos ? '[视频]' : '[图片]'
  return areVideos ? `[${attachments.length} 个视频]` : `[${attachments.length} 张图片]`
}

// ---- Whole messages ----

const FORWARDED: Partial<Record<MessageKind, (card: ForwardCard) => string>> = {
  AI: ({ ai }) => `Orv教练的回答${ai?.question ? `：${ai.question}` : ''}`,
  VOICE: () => '[语音]',
  STICKER: () => '[表情]',
  FILE: ({ attachments }) => `[文件] ${attachments?.[0]?.fileName ?? ''}`,
  LOCATION: ({ location }) => `[位置] ${location?.name ?? ''}`,
  SEGMENT_PB: ({ segmentPb }) => `[赛段] ${segmentPb?.name ?? ''}`,
  CHEER: ({ body }) => `[加油] ${body ?? ''}`,
}

export function forwardedText(card: ForwardCard): string {
  // The entries always return a string, so the body is read only for kinds that have none. A body
  // of mere spaces counts as missing.
  const text =
    FORWARDED[card.kind]?.(card) ?? (card.body?.trim() || (card.attachments?.length ? '[图片]' : ''))
  // Trimming first removes the space that an entry such as `[文件] ` leaves when there is no name.
  return cut(text.trim(), 60)
}

export const forwardPreviewText = (card: ForwardCard | null | undefined): string =>
  card ? `[转发] ${forwardedText(card)}` : '[转发]'

/**
 * Any source other than a team discussion is worded as a private chat.
 */
export const forwardSourceLabel = ({ sourceType, sourceTeamName, sourcePeerName }: ForwardCard): string =>
  sourceType === 'TEAM_DISCUSSION'
    ? `${sourceTeamName ? `「${sourceTeamName}」` : ''}团队讨论`
    : `和 ${sourcePeerName || '跑友'} 的私聊`

/**
 * Adds the mark only if words follow it, so that no separator is left hanging.
 */
const after = (mark: string, text: string | null | undefined) => (text ? mark + text : '')

const PREVIEWS: Partial<Record<MessageKind, (message: PreviewedMessage, now: number) => string>> = {
  CHEER: ({ body }) => `加油${after(' · ', body)}`,
  ACTIVITY: ({ activity }) => `分享了一次训练 · ${sharedActivityTitle(activity)}`,
  RUN_INVITE: (message, now) => `约跑 · ${runInviteWhenText(message, now)}`,
  MEDIA: (message) => `${mediaPreviewLabel(message)} ${message.body ?? ''}`,
  VOICE: ({ attachments }) => `[语音] ${voiceDurationText(attachments?.[0]?.durationMs)}`,
  STICKER: () => '[表情]',
  FILE: ({ attachments }) => `[文件] ${attachments?.[0]?.fileName ?? ''}`,
  PLAN: ({ plan }) => `分享了团队计划 · ${plan?.title || '团队训练计划'}`,
  AI: ({ ai }) => `问Orv教练：${ai?.question ?? ''}`,
  SEGMENT: ({ segment }) => `圈了一段训练${after('：', segment?.comment)}`,
  LOCATION: ({ location }) => `[位置] ${location?.name ?? ''}`,
  SEGMENT_PB: ({ segmentPb }) => `[赛段] ${segmentPb?.name ?? ''}`,
  STATUS: () => '[状态卡]',
  FORWARD: ({ forward }) => forwardPreviewText(forward),
  // `||` rather than `??`, so that an empty body also gives way to the quote, and that to the
  // book's title.
  THOUGHT: ({ thought }) =>
    thought?.recommend
      ? `[推荐] ${thought.bookTitle ?? ''}`
      : `[想法] ${thought?.body || thought?.quote || thought?.bookTitle || ''}`,
}

export function directMessagePreview(
  message: PreviewedMessage | null | undefined,
  now: number = Date.now(),
): string {
  if (!message) return ''
  const { mine, kind, deleted, body } = message
  // Withdrawn messages come first, so a withdrawn poke reads as withdrawn. Both sentences already
  // name who acted and must return before 你： is put in front.
  if (deleted) return mine ? '你撤回了一条消息' : '对方撤回了一条消息'
  if (kind === 'POKE') return mine ? '你拍了拍对方' : '对方拍了拍你'
  // Without an entry the whole chain is undefined, `trimEnd` included, and the body is used.
  // Otherwise `trimEnd` turns `[图片] ` without a body into `[图片]`.
  return `${mine ? '你：' : ''}${PREVIEWS[kind]?.(message, now).trimEnd() ?? body ?? ''}`
}

export function readReceiptText(message: DirectMessage): string {
  const { mine, deleted, pending, failed, kind, readAt } = message
  // Only one's own message that has been sent can be read by the other side; questions to the
  // coach show no receipt.
  if (!mine || deleted || pending || failed || kind === 'AI') return ''
  return readAt ? '已读' : '未读'
}

/** The beginning of the coach's answer, without pictures and most Markdown signs */
export const answerPreviewText = (markdown: string | null | undefined): string =>
  cut(
    (markdown ?? '')
      .replace(/\[(?:(?:做|停)[：:]([^[\]\n]+)|资料：[^\]]*)\](?!\()/g, '$1')
      .replace(/!\[[^\]]*\]\([^)]*\)/g, '')
      .replace(/[#*_>`|]+/g, ' ')
      .replace(/\s+/g, ' ')
      .trim(),
    40,
  )
