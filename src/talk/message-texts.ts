import type { LastMessage } from '@/lib/api/friends'
import { daysBetween, momentMillis, toDateKey, todayKey, weekdayIndex, zonedTimeOfDay } from '@/lib/time'

/** One line for a message, as lists and notices tell of it */

const WEEKDAYS = ['周一', '周二', '周三', '周四', '周五', '周六', '周日']
const COMING_DAYS = ['今天', '明天', '后天']

/** 明天 07:05 · 中桥南头 */
export function runInviteWhenText({ inviteAt, invitePlace }: Pick<LastMessage, 'inviteAt' | 'invitePlace'>) {
  const moment = momentMillis(inviteAt)
  const place = invitePlace?.trim()
  if (!moment) return place ?? ''
  const day = toDateKey(moment)
  const ahead = daysBetween(todayKey(), day)
  const name =
    COMING_DAYS[ahead] ??
    (ahead > 0 && ahead < 7
      ? WEEKDAYS[weekdayIndex(day)]
      : ahead === -1
        ? '昨天'
        : `${Number(day.slice(5, 7))}月${Number(day.slice(8))}日`)
  return [`${name} ${zonedTimeOfDay(moment).slice(0, 5)}`, place].filter(Boolean).join(' · ')
}

/** 1′15″ */
export function voiceDurationText(ms: number | null | undefined): string {
  if (!ms || ms <= 0) return ''
  const seconds = Math.max(1, Math.round(ms / 1000))
  return seconds < 60
    ? `${seconds}″`
    : `${Math.floor(seconds / 60)}′${String(seconds % 60).padStart(2, '0')}″`
}

export function mediaPreviewLabel({ attachments = [] }: Pick<LastMessage, 'attachments'>): string {
  const areVideos = attachments.length > 0 && attachments.every(({ mediaType }) => mediaType === 'VIDEO')
  if (attachments.length < 2) return areVideos ? '[视频]' : '[图片]'
  return areVideos ? `[${attachments.length} 个视频]` : `[${attachments.length} 张图片]`
}

const PREVIEWS: Record<string, (message: LastMessage) => string> = {
  CHEER: ({ body }) => (body ? `加油 · ${body}` : '加油'),
  RUN_INVITE: (message) => `约跑 · ${runInviteWhenText(message)}`,
  MEDIA: (message) => `${mediaPreviewLabel(message)} ${message.body ?? ''}`.trimEnd(),
  VOICE: ({ attachments }) => `[语音] ${voiceDurationText(attachments?.[0]?.durationMs)}`.trimEnd(),
  FILE: ({ attachments }) => `[文件] ${attachments?.[0]?.fileName ?? ''}`.trimEnd(),
  STICKER: () => '[表情]',
  LOCATION: () => '[位置]',
  STATUS: () => '[状态卡]',
}

export function directMessagePreview(message: LastMessage | null | undefined): string {
  if (!message) return ''
  const { mine, kind, deleted, body } = message
  if (deleted) return mine ? '你撤回了一条消息' : '对方撤回了一条消息'
  if (kind === 'POKE') return mine ? '你拍了拍对方' : '对方拍了拍你'
  return `${mine ? '你：' : ''}${PREVIEWS[kind]?.(message) ?? body ?? ''}`
}
