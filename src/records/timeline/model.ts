import { daysBetween, shiftDateKey, WEEK_LENGTH, type DateKey } from '@/lib/time'
import { isActivityEntry, type PlanEntry, type TrainingEntry } from '@/training/entries/entries'
import { slashDate, weekdayName } from '@/training/format'

/** Divides the records for the timeline into what is ahead, today's plans and the past. */

export interface TimelineRow<Entry extends TrainingEntry = TrainingEntry> {
  item: Entry
  /** Empty if the row above is of the same day */
  dateLabel: string
}

export interface TimelineModel {
  /** At most a week ahead. Like `later`, the list begins with the farthest day. */
  upcoming: TimelineRow<PlanEntry>[]
  later: TimelineRow<PlanEntry>[]
  todayPlans: PlanEntry[]
  /** What was done, missed or declined */
  past: TrainingEntry[]
}

const HORIZON_DAYS = 7

/** 今天, 周五, 下周二, 3/7 */
export function formatFeedDayLabel(
  date: DateKey,
  today: DateKey,
  thisMonday: DateKey,
  isActivity: boolean,
): string {
  const ahead = daysBetween(today, date)
  if (ahead === 0) return '今天'
  if (ahead === -1) return '昨天'
  if (ahead === 1 && !isActivity) return '明天'
  const offset = daysBetween(thisMonday, date)
  if (offset < 0 || offset >= 2 * WEEK_LENGTH) return slashDate(date)
  return (offset < WEEK_LENGTH ? '' : '下') + weekdayName(date)
}

export const labelFeedRows = <Entry extends TrainingEntry>(
  entries: readonly Entry[],
  today: DateKey,
  thisMonday: DateKey,
): TimelineRow<Entry>[] =>
  entries.map((item, index) => ({
    item,
    dateLabel:
      entries[index - 1]?.date === item.date
        ? ''
        : formatFeedDayLabel(item.date, today, thisMonday, isActivityEntry(item)),
  }))

const isPlan = (entry: TrainingEntry): entry is PlanEntry => !isActivityEntry(entry)

export function buildTimelineModel(
  entries: readonly TrainingEntry[],
  today: DateKey,
  thisMonday: DateKey,
  horizon = HORIZON_DAYS,
): TimelineModel {
  const isTodays = (plan: PlanEntry) => plan.date === today && !plan.declined
  const ahead = entries
    .filter(isPlan)
    .filter(({ date }) => date > today)
    .sort((a, b) => (a.date === b.date ? a.startedAt - b.startedAt : a.date < b.date ? 1 : -1))
  const lastNear = shiftDateKey(today, horizon)
  const label = (plans: PlanEntry[]) => labelFeedRows(plans, today, thisMonday)
  return {
    upcoming: label(ahead.filter(({ date }) => date <= lastNear)),
    later: label(ahead.filter(({ date }) => date > lastNear)),
    todayPlans: entries.filter(isPlan).filter(isTodays),
    past: entries.filter((entry) => !isPlan(entry) || (entry.date <= today && !isTodays(entry))),
  }
}
