/*
 * Reads daily feedback and condenses it for the columns of the chart. One record per date is kept,
 * then placed in a map by its distance from today, where a column looks up its days. Since the
 * keys are relative, the map must be built again when today changes.
 */
import { feedbackApi } from '@/lib/api/daily-feedback'
import type { ApiEnvelope } from '@/lib/requests/envelope'
import { meanOf } from '@/lib/checks'
import { daysBetween, type DateKey } from '@/lib/time'
import { feedbackItemsOf, groupFeedbackByDate, type DailyFeedback } from '@/training/body/feedback'
import type { TrendBucket } from './buckets'

/** How the runner felt, beside how much they ran. */

/** By day: 0 is today, -1 yesterday */
type Feelings = ReadonlyMap<number, DailyFeedback>

export interface SubjectiveBucket {
  /** From 0 to 10; null if no day has an answer */
  fatigue: number | null
  sleepQuality: number | null
  /** With pain or illness */
  flaggedDays: number
  filledDays: number
}

/**
 * Rounds to one decimal, so 3, 4 and 4 give 3.7. A mean of 0 passes through as 0 and isn't turned
 * into null.
 */
const meanScore = (scores: (number | null | undefined)[]): number | null => {
  const mean = meanOf(scores)
  return mean && Math.round(mean * 10) / 10
}

export function summarizeFeelings(
  { from, to }: Pick<TrendBucket, 'from' | 'to'>,
  feelings: Feelings,
): SubjectiveBucket {
  // `to` is exclusive: -6 to 1 covers the seven days ending today. Days without a record become
  // empty arrays, which `flat` removes, so `filledDays` doesn't count them.
  const days = Array.from({ length: to - from }, (_, day) => feelings.get(from + day) ?? []).flat()
  return {
    fatigue: meanScore(days.map(({ fatigueScore }) => fatigueScore)),
    sleepQuality: meanScore(days.map(({ sleepQualityScore }) => sleepQualityScore)),
    flaggedDays: days.filter(({ painPresent, illnessPresent }) => painPresent || illnessPresent).length,
    filledDays: days.length,
  }
}

/** The newest record of each day */
export async function readFeelings(
  dateFrom: DateKey,
  dateTo: DateKey,
): Promise<ApiEnvelope<DailyFeedback[]>> {
  const answer = await feedbackApi.query({ dateFrom, dateTo })
  const days = groupFeedbackByDate(feedbackItemsOf(answer.data))
  return { ...answer, data: [...days.values()].map(([newest]) => newest!) }
}

/**
 * If two records had the same date, the later one in the list would win.
 */
export const feelingsByDay = (records: readonly DailyFeedback[], today: DateKey): Feelings =>
  new Map(records.map((record) => [daysBetween(today, record.feedbackDate!), record]))
