import type { ChatAiQuestion, ChatAttachment, DirectMessage, MessageKind } from '@/lib/api/talk'

export const CHEER_PRESETS = ['加油！', '这次练得漂亮', '配速稳住', '比赛顺利'] as const
export const REACTIONS = ['👍', '❤️', '😂', '😮', '😢', '🔥', '💪', '👏'] as const

const FORWARDABLE: readonly MessageKind[] = [
  'TEXT',
  'MEDIA',
  'VOICE',
  'STICKER',
  'FILE',
  'CHEER',
  'AI',
  'LOCATION',
  'SEGMENT_PB',
  'FORWARD',
]

export const isCoachAnswerReady = (ai: ChatAiQuestion | null | undefined): boolean =>
  ai?.status === 'DONE' && Boolean(ai.answer)

export const canFollowUpCoach = (ai: ChatAiQuestion | null | undefined, messageId: number): boolean =>
  messageId > 0 && isCoachAnswerReady(ai)

/**
 * The length of the coach's answer to the last message while it arrives, for `LogFrame`. Before his first words, what he
 * is doing counts.
 */
export function arrivingAnswerLength(messages: readonly { ai?: ChatAiQuestion | null }[]): number | null {
  const { status = 'DONE', partial, progress, question = '' } = messages.at(-1)?.ai ?? {}
  return status === 'DONE' || status === 'FAILED' ? null : (partial || progress || question).length
}

const canForward = (id: number, kind: MessageKind, ai: ChatAiQuestion | null | undefined) =>
  id > 0 && FORWARDABLE.includes(kind) && (kind !== 'AI' || isCoachAnswerReady(ai))

export const canForwardDirectMessage = ({ id, kind, ai, deleted, pending, failed }: DirectMessage): boolean =>
  !deleted && !pending && !failed && canForward(id, kind, ai)

export const canForwardDiscussionMessage = (message: {
  id: number
  kind?: MessageKind | null
  body?: string | null
  ai?: ChatAiQuestion | null
  deletedAt?: string | null
  attachments?: readonly unknown[] | null
}): boolean => {
  const { id, kind, body, ai, deletedAt, attachments } = message
  if (deletedAt || !canForward(id, kind ?? 'TEXT', ai)) return false
  return (kind ?? 'TEXT') !== 'TEXT' || Boolean(body?.trim() || attachments?.length)
}

type Words = string | null | undefined
/** A message of a friend's chat or of a team's discussion, or one that it forwards */
export interface Copyable {
  body?: Words
  ai?: ChatAiQuestion | null
  attachments?: readonly { transcript?: Words }[] | null
  segment?: { comment?: Words } | null
  signup?: { note?: Words } | null
  location?: { address?: Words; name?: Words } | null
  forward?: Copyable | null
}

/** The words to copy from a message: the coach's answer, what somebody wrote or said, or where a place is */
export function wordsIn({ forward, ...message }: Copyable): string {
  if (forward) return wordsIn(forward)
  const { body, ai, attachments, segment, signup, location } = message
  const words = [
    isCoachAnswerReady(ai) && ai!.answer,
    body,
    attachments?.find(({ transcript }) => transcript)?.transcript,
    segment?.comment,
    signup?.note,
    [location?.name, location?.address].filter(Boolean).join('\n'),
  ]
  return words.find(Boolean) || ''
}

// ---- Files ----

export const LARGEST_FILE = 30 * 2 ** 20

/** Opening one of these may run what a stranger wrote. */
const BLOCKED_ENDINGS = /\.(?:exe|msi|bat|cmd|com|scr|ps1|vbs|jar|apk|ipa|dmg|pkg|sh|app)$/i
export const isBlockedFileName = (fileName: string): boolean => BLOCKED_ENDINGS.test(fileName.trim())

/** A file's state in the coach's knowledge base; null if nobody has submitted it */
export function knowledgeBaseStatus({
  kbStatus,
  kbMessage,
}: Pick<ChatAttachment, 'kbStatus' | 'kbMessage'>): { text: string; retry: boolean } | null {
  if (kbStatus === 'SUBMITTED') return { text: '已交给 AI 知识库，等管理员收下', retry: false }
  if (kbStatus === 'DUPLICATE') return { text: 'AI 知识库已有该文件', retry: false }
  return kbStatus === 'REJECTED' ? { text: kbMessage || '知识库无法收录该文件', retry: true } : null
}
