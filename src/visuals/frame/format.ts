import { formatClock } from '@/lib/durations'
import { isDateKey, monthDayLabel } from '@/lib/time'
import { formatClockDuration } from '@/training/format'

/** Colours and formats for the coach's pictures. Formats for the whole app are in `lib` and `training`. */

/** Variables of the theme, to tell several series apart */
export const SIGNATURE_SERIES_COLORS = [
  '--intensity-interval',
  '--intensity-recovery',
  '--metric-speed',
  '--phase-4',
  '--intensity-threshold',
  '--chart-2',
  '--metric-vital',
  '--brand',
  '--muted-foreground',
] as const

/** Variables of the theme for each `tone` in a picture's data */
export const SIGNATURE_TONE_COLORS: Readonly<Record<string, string>> = {
  good: '--success-foreground',
  warn: '--warning-foreground',
  bad: '--destructive-foreground',
  info: '--info-foreground',
  brand: '--brand',
  purple: '--phase-4',
  teal: '--chart-2',
}

/** 12.3 秒, 1:15, 1:15.5, 10:00 */
export function formatRaceGap(time: number): string {
  const tenths = Math.round(Math.abs(time) * 10)
  if (tenths < 600) return `${(tenths / 10).toFixed(1)} 秒`
  if (tenths >= 6000) return formatClockDuration(tenths / 10)
  const clock = formatClock(Math.floor(tenths / 10))
  return tenths % 10 ? `${clock}.${tenths % 10}` : clock
}

/** 84.0 秒/圈, for runners on a track */
export const formatLapPace = (secondsPerKm: number): string => `${(0.4 * secondsPerKm).toFixed(1)} 秒/圈`

/** 12月9日; empty if the text isn't a date */
export function formatSignatureDate(text: string): string {
  const day = text.slice(0, 10)
  return isDateKey(day) ? monthDayLabel(day) : ''
}

/** +12, −14 with a real minus, 0 */
export function formatSignedDelta(value: number): string {
  const whole = Math.round(value)
  if (!whole) return '0'
  return whole > 0 ? `+${whole}` : `−${-whole}`
}
