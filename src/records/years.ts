import { shiftDateKey, WEEK_LENGTH, type DateKey, type WeekRange } from '@/lib/time'

/** The year in which a week ends */
export const yearOfWeek = (monday: DateKey): string => shiftDateKey(monday, WEEK_LENGTH - 1).slice(0, 4)

/**
 * The weeks of a block, newest first, with the heading of a past year above its last week, even if that week is empty.
 * Years that ended before `firstDay` have no heading.
 */
export function withYearHeadings<Week extends { key: DateKey }>(
  weeks: readonly Week[],
  { dateFrom, dateTo }: WeekRange,
  thisMonday: DateKey,
  /** Empty while it isn't known */
  firstDay: DateKey = '',
): (Week | string)[] {
  let last = shiftDateKey(dateTo, 1 - WEEK_LENGTH)
  while (last >= dateFrom && yearOfWeek(last) === yearOfWeek(shiftDateKey(last, WEEK_LENGTH)))
    last = shiftDateKey(last, -WEEK_LENGTH)
  const isBefore = shiftDateKey(last, WEEK_LENGTH - 1) < firstDay
  if (last < dateFrom || last >= thisMonday || isBefore) return [...weeks]
  const newer = weeks.filter(({ key }) => key > last)
  return [...newer, yearOfWeek(last), ...weeks.slice(newer.length)]
}
