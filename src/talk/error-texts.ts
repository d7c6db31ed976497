/*
 * Maps error codes to the messages a runner reads, in one table for forwarding and one for direct
 * messages. The tables are separate because the same code can need other words: `friend-required`
 * is about forwarding in one and about pictures, voice and stickers in the other.
 */
import type { ErrorTexts } from '@/lib/requests/errors'

export const FORWARD_ERROR_TEXTS: ErrorTexts = {
  'forward-not-supported': '这条消息转发不了',
  'message-not-found': '原消息已经撤回、删除，或者你看不到它了',
  'follow-up-not-found': '要追问的那条回答找不到了，直接问一句吧',
  'friend-required': '加好友之后才能转发给他',
  'team-not-found': '你已经不在这个团队了',
}

/**
 * The limits in these messages are plain text, so they don't follow a constant such as
 * `VOICE_MAX_MS` when it changes.
 */
export const DIRECT_MESSAGE_ERROR_TEXTS: ErrorTexts = {
  'file-type-blocked': '不支持发送可执行文件',
  'waiting-for-reply': '对方回复前仅限发 1 条',
  'friend-required': '加好友后才可发图片、语音、表情',
  'location-invalid': '位置无效，请重新定位',
  'segment-not-found': '赛段不存在',
  'status-card-not-allowed': '仅可发送自己或对方本人的状态',
  'status-not-shared': '对方未向团队共享伤病与状态',
  'chat-unavailable': '非好友且不在同一团队，无法发消息',
  'recall-window-passed': '超过 2 分钟无法撤回',
  'ai-consent-required': '请先在「设置 → AI 数据处理」同意后再问Orv教练',
  'friend-ai-consent-required': '对方未同意 AI 数据处理，暂不可问 AI',
  'training-activity-not-found': '无法转发：需同队且训练非仅自己可见',
  'plan-not-found': '无法转发：对方需与你在同一团队',
  'voice-duration-invalid': '语音时长无效（最长 60 秒）',
  'sticker-limit-reached': '「我的表情」上限 300 个，请先删除部分',
  'sticker-too-large': '表情图不能超过 5MB',
  'poke-too-frequent': '1 分钟内仅可拍 1 次',
  'poke-suffix-too-long': '后缀最多 16 个字',
  'quote-not-found': '原消息不存在或已不在同一团队',
  'transcribe-failed': '语音转文字失败，请稍后重试',
  'transcribe-empty': '未识别到语音内容',
}
