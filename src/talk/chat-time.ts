import {
  daysBetween,
  momentMillis,
  monthDayWithYear,
  toDateKey,
  weekdayIndex,
  WEEKDAY_SHORT_LABELS,
  zonedTimeOfDay,
  type DateKey,
  type Moment,
} from '@/lib/time'

export const chatWeekday = (day: DateKey) => `周${WEEKDAY_SHORT_LABELS[weekdayIndex(day)]}`

/** When something was said: 18:40, 昨天, 周三, 3月7日, 2025年3月7日; `withTime` adds the time of day: 今天 18:40. */
export function formatChatTime(
  value: Moment | null | undefined,
  now: Moment = Date.now(),
  withTime = false,
): string {
  const moment = momentMillis(value)
  if (Number.isNaN(moment)) return ''
  const [day, today] = [toDateKey(moment), toDateKey(now)]
  const clock = zonedTimeOfDay(moment).slice(0, 5)
  const days = daysBetween(day, today)
  if (days <= 0) return withTime ? `今天 ${clock}` : clock
  const label = days === 1 ? '昨天' : days < 7 ? chatWeekday(day) : monthDayWithYear(day, today)
  return withTime ? `${label} ${clock}` : label
}

const PAUSE_MS = 5 * 60_000

/** At most five minutes apart: the second message needs no new time above it. */
export const isSoonAfter = (before: Moment, after: Moment): boolean =>
  Math.abs(momentMillis(after) - momentMillis(before)) <= PAUSE_MS

interface Said {
  createdAt: string
}
export const needsTimeDivider = (previous: Said | null | undefined, { createdAt }: Said): boolean =>
  !previous || !isSoonAfter(previous.createdAt, createdAt)
