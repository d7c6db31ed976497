/*
 * Offers reasons for rating an answer and decides when short answers may be suggested. The reasons
 * are filtered by rating and by what the turn contained. Votes for "too long" are kept in storage;
 * each new vote reads them, leaves out old or malformed ones and writes the rest back.
 */
import { isRecord, listOrEmpty } from '@/lib/checks'
import { readStored, readStoredJson, writeStored } from '@/lib/storage'

/** Why an answer was good or not. */

export type Rating = 'UP' | 'DOWN'

/** What the rated turn held besides words */
export type RichContentKind = 'chart' | 'table' | 'image' | 'plan'

interface Reason {
  id: string
  label: string
  rating: Rating
  /** Only offered if the turn contained one of these */
  needs?: readonly RichContentKind[]
}

/**
 * The order matters: labels are joined in this order, not in that of the given ids, and
 * `reasonsFor` cuts from the end.
 */
const FEEDBACK_REASONS: readonly Reason[] = [
  { id: 'data_wrong', label: '数据不对', rating: 'DOWN' },
  { id: 'missed_question', label: '没回答问题', rating: 'DOWN' },
  { id: 'unsolicited_advice', label: '没问却给建议', rating: 'DOWN' },
  { id: 'too_long', label: '太长', rating: 'DOWN' },
  { id: 'feels_off', label: '和我的体感不符', rating: 'DOWN' },
  { id: 'screenshot_misread', label: '截图读错了', rating: 'DOWN', needs: ['image'] },
  { id: 'chart_unclear', label: '图或表看不懂', rating: 'DOWN', needs: ['chart', 'table'] },
  { id: 'plan_unreasonable', label: '计划不合理', rating: 'DOWN', needs: ['plan'] },
  { id: 'missing_big_picture', label: '没看整体训练', rating: 'DOWN' },
  { id: 'overreach', label: '读得太多', rating: 'DOWN' },
  { id: 'on_point', label: '说到点子上', rating: 'UP' },
  { id: 'data_accurate', label: '数据准', rating: 'UP' },
  { id: 'actionable', label: '建议能照着做', rating: 'UP' },
]
const MAX = 8

/** 数据不对、太长 */
export const reasonLabels = (rating: Rating, ids: readonly string[] = []): string =>
  FEEDBACK_REASONS.filter((reason) => reason.rating === rating && ids.includes(reason.id))
    .map(({ label }) => label)
    .join('、')

/**
 * A turn with an image, a chart and a plan matches ten DOWN reasons; the cut at eight then drops
 * `missing_big_picture` and `overreach`. Without rich content seven match, and none is cut.
 */
export const reasonsFor = (rating: Rating, kinds: readonly RichContentKind[]): Reason[] =>
  FEEDBACK_REASONS.filter(
    (reason) =>
      reason.rating === rating && (!reason.needs || reason.needs.some((kind) => kinds.includes(kind))),
  ).slice(0, MAX)

// ---- Runners who find two answers too long within two weeks may be offered short ones ----

const VOTES = 'klvr.ai.feedback.tooLongVotes'
const DECLINED = 'klvr.ai.feedback.briefNudgeDismissedAt'
/**
 * 14 days in milliseconds, used both for the age of votes and for how long a refusal counts.
 */
const REMEMBERED_MS = 14 * 86_400_000

interface Vote {
  messageId: string
  at: number
}
const isRecent = (at: number) => Date.now() - at < REMEMBERED_MS

const readVotes = (): Vote[] => {
  return listOrEmpty(readStoredJson(VOTES)).filter(
    (vote): vote is Vote =>
      isRecord(vote) &&
      typeof vote.messageId === 'string' &&
      typeof vote.at === 'number' &&
      isRecent(vote.at),
  )
}

/** True when short answers may be offered */
export function voteTooLong(messageId: string, isTooLong: boolean): boolean {
  // An earlier vote on the same message is taken out first, so rating it twice counts once, and a
  // call with `isTooLong` false withdraws it.
  const others = readVotes().filter((vote) => vote.messageId !== messageId)
  const votes = isTooLong ? [...others, { messageId, at: Date.now() }] : others
  writeStored(VOTES, JSON.stringify(votes))
  // Takes votes on two different messages and no refusal in the last 14 days. If nobody has ever
  // declined, the time is 0, which is long past.
  return isTooLong && votes.length >= 2 && !isRecent(Number(readStored(DECLINED) ?? 0))
}
export const forgetTooLongVotes = () => writeStored(VOTES, null)
export const declineShortAnswers = () => writeStored(DECLINED, String(Date.now()))
