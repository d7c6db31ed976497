import { formatClock } from '@/lib/durations'

/** Seconds per kilometre; `fast` is the smaller number. */
export interface PaceRange {
  fast: number
  slow: number
}
/** One of the runner's own pace zones */
export interface PaceBand extends PaceRange {
  key: string
  zone: string
  name: string
}

const spanText = ({ fast, slow }: PaceRange, dash: string) =>
  fast === slow ? formatClock(fast) : formatClock(fast) + dash + formatClock(slow)
/** 5:00–5:15, without a unit */
export const formatPaceSpan = (pace: PaceRange) => spanText(pace, '–')
/** 5:00-5:15, with a plain hyphen, as plans store it */
export const paceRangeText = (pace: PaceRange) => spanText(pace, '-')
