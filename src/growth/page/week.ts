/*
 * Builds the seven days of the current week and describes them in words. `growthWeekOf` merges the
 * details of each day with fallbacks from the rest of the progress, so that the label, the outcome
 * and `hasRun` can read complete days without checking for gaps. Separately, a task's key is
 * mapped to the place in the app where it is done.
 */
import type { GrowthDay, GrowthProgress, GrowthTask } from '@/lib/api/growth'
import { sumOf } from '@/lib/checks'
import { shiftDateKey, WEEK_LENGTH, WEEKDAY_SHORT_LABELS, weekdayIndex, type DateKey } from '@/lib/time'
import { formatOneDecimal } from '@/training/format'

export interface GrowthWeekDay extends Required<GrowthDay> {
  /** 一 */
  label: string
  isToday: boolean
  isFuture: boolean
}

const isDaily = ({ category }: GrowthTask) => category === 'daily'
/**
 * Sorts a copy, because sorting in place would reorder the caller's list. The sort is stable, so
 * tasks keep their order within both groups.
 */
const unfinishedFirst = (tasks: readonly GrowthTask[]) =>
  [...tasks].sort((one, other) => Number(Boolean(one.completed)) - Number(Boolean(other.completed)))

/** Monday to Sunday. What `weekDailyDetails` lacks is taken from other fields if possible. */
export function growthWeekOf(progress: GrowthProgress, today: DateKey): GrowthWeekDay[] {
  // `weekdayIndex` counts from 0 for Monday, while `dow` runs from 1 to 7.
  const todaysDow = weekdayIndex(today) + 1
  return Array.from({ length: WEEK_LENGTH }, (_, index) => {
    const dow = index + 1
    const details = progress.weekDailyDetails?.find((day) => day.dow === dow)
    // If today is a Wednesday (3), Monday is found 2 days back and Sunday 4 days ahead.
    const date = details?.date ?? shiftDateKey(today, dow - todaysDow)
    // An empty list in the details stands; only a missing one is replaced by the recent events of
    // that date.
    const events = details?.events ?? progress.recentEvents.filter(({ occurredOn }) => occurredOn === date)
    const isToday = dow === todaysDow
    // Unlike events, an empty list of tasks is replaced too, but only for today: the current tasks
    // say nothing about other days.
    const tasks = details?.tasks?.length ? details.tasks : isToday ? progress.tasks.filter(isDaily) : []
    return {
      dow,
      date,
      events,
      isToday,
      isFuture: dow > todaysDow,
      label: WEEKDAY_SHORT_LABELS[index]!,
      tasks: isToday ? unfinishedFirst(tasks) : tasks,
      trained: details?.trained ?? progress.weekTrainedDays.includes(dow),
      runningKm: details?.runningKm ?? 0,
      expTotal: details?.expTotal ?? sumOf(events.map(({ points }) => points)),
    }
  })
}

/**
 * Shorter distances count as no run, so 0.05 km doesn't lead to an outcome with kilometres.
 */
const MIN_KM = 0.1
export const hasRun = ({ runningKm }: GrowthWeekDay) => runningKm >= MIN_KM

/** 12-21，今天，8.1 公里，已完成运动 */
export function dayLabel(day: GrowthWeekDay): string {
  // Cuts the year off the date. Parts that don't apply are false, and are filtered out before
  // joining.
  const parts = [day.date.slice(5), day.isToday && '今天']
  if (day.isFuture) parts.push('尚未到')
  else
    parts.push(
      `${formatOneDecimal(day.runningKm)} 公里`,
      day.trained ? '已完成运动' : day.expTotal > 0 && '有经验记录',
    )
  return parts.filter(Boolean).join('，')
}

/** 已跑 8.1 公里, 还没到 */
export function dayOutcomeText(day: GrowthWeekDay): string {
  // The distance comes first, so the plain text about training is left for trained days without a
  // run.
  if (hasRun(day)) return `已跑 ${formatOneDecimal(day.runningKm)} 公里`
  if (day.trained) return '已完成运动'
  return day.isFuture ? '还没到' : '未跑步'
}

/** Where in the app optional and weekly tasks are done. Those that aren't listed have no button. */
const DESTINATIONS: Record<string, string> = {
  ...Object.fromEntries(
    [
      'train_sync',
      'feedback',
      'review',
      'activity_note',
      'share',
      'segment_challenge',
      'weekly_report_view',
    ].map((key) => [key, 'record']),
  ),
  ...Object.fromEntries(
    ['comment', 'team_post', 'team_run', 'group_run', 'help_teammate'].map((key) => [key, 'groups']),
  ),
}
export const destinationOf = ({ key }: GrowthTask): string | null => DESTINATIONS[key] ?? null
