import type { ReviewContext } from '@/lib/host/review'
import {
  daysBetween,
  DEFAULT_TIME_ZONE,
  momentMillis,
  monthDayLabel,
  shiftDateKey,
  toDateKey,
  zonedTimeOfDay,
  type DateKey,
} from '@/lib/time'

/** Shown in the header during a review */
export function reviewBannerText({ label, recordsCutoff }: ReviewContext): string {
  const cutoff = momentMillis(recordsCutoff)
  const shown = Number.isNaN(cutoff)
    ? recordsCutoff
    : `${monthDayLabel(toDateKey(cutoff, DEFAULT_TIME_ZONE))} ${zonedTimeOfDay(cutoff, DEFAULT_TIME_ZONE).slice(0, 5)}`
  return `评审只读 · ${label} · 记录截止 ${shown}`
}

const LONGEST_RANGE_DAYS = 14

/** The day to scroll to: the first of the range, or of its last fortnight if the range is longer */
export function clampReviewRange({ from, to }: { from: DateKey; to: DateKey }): DateKey {
  const isLong = daysBetween(from, to) >= LONGEST_RANGE_DAYS
  return isLong ? shiftDateKey(to, 1 - LONGEST_RANGE_DAYS) : from
}
