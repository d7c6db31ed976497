/*
 * Holds the answers a runner can choose about a run, and the helpers that unpack the daily records
 * and group them by day. A response goes through `feedbackItemsOf` first; its list can then go to
 * `groupFeedbackByDate`.
 */
import type { DateKey } from '@/lib/time'
import { parseTimestampMs } from '../format'
import { optionLabel, toOptions } from './options'

/** What a runner answers about a run and about the day. */

export const COMPLETION_FEELINGS = toOptions(
  ['EASY', '轻松完成'],
  ['OK', '正常完成'],
  ['HARD', '较吃力'],
  ['FAILED', '未完成'],
)

/**
 * A code without a label is shown as it is; null and undefined give an empty text.
 */
export const completionFeelingLabel = (feeling: string | null | undefined): string =>
  optionLabel(COMPLETION_FEELINGS, feeling) || (feeling ?? '')

export const PERCEIVED_EFFORT_SCALE = toOptions(
  [1, '几乎没动'],
  [2, '很轻松'],
  [3, '轻松'],
  [4, '还算轻松'],
  [5, '有点吃力'],
  [6, '吃力'],
  [7, '很吃力'],
  [8, '非常吃力'],
  [9, '接近极限'],
  [10, '用尽全力'],
)

/** Whether pain changed the run. */
export const PAIN_IMPACT_OPTIONS = toOptions(
  ['NONE', '没有'],
  ['REDUCED', '降速或缩短了'],
  ['STOPPED', '跑不下去'],
)

export const PAIN_KIND_OPTIONS = toOptions(
  ['STABBING', '刺痛'],
  ['SORE', '酸痛'],
  ['SWOLLEN', '胀痛'],
  ['DULL', '隐痛'],
  ['UNCLEAR', '说不上来'],
)

export const PAIN_SEVERITY_OPTIONS = toOptions([1, '轻微'], [2, '中等'], [3, '明显'])

export const PAIN_TREND_LABELS = { BETTER: '好转', SAME: '差不多', WORSE: '加重' } as const

// ---- The daily records ----

export interface DailyFeedback {
  feedbackDate?: DateKey | null
  /** 0 to 10 */
  fatigueScore?: number | null
  /** 0 to 10 */
  sleepQualityScore?: number | null
  painPresent?: boolean | null
  illnessPresent?: boolean | null
  submittedAt?: string | null
  createdAt?: string | null
}

const LIST_FIELDS = ['items', 'content', 'records']

/** The service answers with the list itself, or with a page that holds it. */
export function feedbackItemsOf<Item = DailyFeedback>(payload: unknown): Item[] {
  const page = (payload ?? {}) as Record<string, unknown>
  // The payload itself is tried first, then the fields in the order of `LIST_FIELDS`; the first
  // array wins, even an empty one. The items aren't checked against `Item`.
  const lists = [payload, ...LIST_FIELDS.map((field) => page[field])]
  return (lists.find((list) => Array.isArray(list)) as Item[] | undefined) ?? []
}

/**
 * An empty `submittedAt` also falls back to `createdAt`.
 */
const submittedMillis = ({ submittedAt, createdAt }: DailyFeedback) =>
  parseTimestampMs(submittedAt || createdAt)

/** Each day's records, the newest first. */
export function groupFeedbackByDate<Item extends DailyFeedback>(
  records: readonly Item[],
): Map<DateKey, Item[]> {
  const days = new Map<DateKey, Item[]>()
  // The copy keeps the caller's array unsorted. Since a Map keeps insertion order, the days come
  // out by their latest submission, not by date: a record for Monday sent on Wednesday precedes
  // Tuesday's sent on Tuesday.
  for (const record of [...records].sort((a, b) => submittedMillis(b) - submittedMillis(a))) {
    const date = record.feedbackDate
    // Records without a day are left out.
    if (!date) continue
    const day = days.get(date)
    if (day) day.push(record)
    else days.set(date, [record])
  }
  return days
}
