import { formatClock } from '@/lib/durations'

/** Seconds per kilometre, `fast` the smaller */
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
/** Without a unit, for the fields whose wheels turn minutes per kilometre */
export const formatPaceSpan = (pace: PaceRange) => spanText(pace, '–')
/** To be written back into a text field */
export const paceRangeText = (pace: PaceRange) => spanText(pace, '-')
