import type { DateKey } from '@/lib/time'
import { daysBetween, shiftDateKey, WEEK_LENGTH } from '@/lib/time'
import { intensityColor, type IntensityClass } from '@/training/zones/anchors'
import {
  isActivityEntry,
  type ActivityEntry,
  type PlanEntry,
  type TrainingEntry,
} from '@/training/entries/entries'
import { PURPOSE_LABELS } from '@/records/statistics/training-days'
import { groupEntriesByWeek, type WeekGroup } from '@/training/entries/entry-weeks'
import { slashDate, weekdayName } from '@/training/format'

/** The records as one line through time: what is ahead, today, and week after week of what was done. */

export interface TimelineRow<Entry extends TrainingEntry = TrainingEntry> {
  item: Entry
  /** Empty for a row that follows another of its day */
  dateLabel: string
}

export interface TimelineWeek {
  group: WeekGroup
  rows: TimelineRow[]
}

export interface TimelineModel {
  /** From the farthest down to the nearest */
  upcoming: TimelineRow<PlanEntry>[]
  later: TimelineRow<PlanEntry>[]
  todayPlans: PlanEntry[]
  past: TimelineWeek[]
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
  const place = daysBetween(thisMonday, date)
  if (place < 0 || place >= 2 * WEEK_LENGTH) return slashDate(date)
  return (place < WEEK_LENGTH ? '' : '下') + weekdayName(date)
}

export const labelFeedRows = <Entry extends TrainingEntry>(
  entries: readonly Entry[],
  today: DateKey,
  thisMonday: DateKey,
): TimelineRow<Entry>[] =>
  entries.map((item, place) => ({
    item,
    dateLabel:
      entries[place - 1]?.date === item.date
        ? ''
        : formatFeedDayLabel(item.date, today, thisMonday, isActivityEntry(item)),
  }))

const NAMED_INTENSITIES: [RegExp, IntensityClass][] = [
  [/冲刺|sprint/i, 'sprint'],
  [/最大摄氧|vo2|间歇|interval|×|\d\s*[x*]\s*\d/i, 'interval'],
  [/阈值|节奏|乳酸|tempo|threshold/i, 'threshold'],
  [/恢复|放松|recovery/i, 'recovery'],
  [/长距离|lsd|有氧|慢跑|轻松跑|easy/i, 'aerobic'],
]

/** Where the service didn't classify an activity, its name may tell. */
export function classifyRunIntensityByName(entry: TrainingEntry): IntensityClass | 'strength' {
  if (!isActivityEntry(entry)) return entry.intensity
  if (entry.activityType === 'STRENGTH') return 'strength'
  if (entry.intensity !== 'unknown') return entry.intensity
  return NAMED_INTENSITIES.find(([words]) => words.test(entry.name))?.[1] ?? 'unknown'
}

/** What the effort was, where the name doesn't say it. */
export function effortWord(entry: TrainingEntry): string {
  const intensity = classifyRunIntensityByName(entry)
  if (intensity === 'strength' || intensity === 'unknown') return ''
  const word = intensity === 'interval' ? '间歇' : PURPOSE_LABELS[intensity]
  return entry.name.includes(word) ? '' : word
}

export const isRacePlan = (entry: TrainingEntry): boolean =>
  !isActivityEntry(entry) && Boolean(entry.raw?.details?.raceGoalId)

/** 北京马拉松 2025, 滨江 10 公里赛; but neither 马拉松配速跑 nor 赛前热身 */
const RACE_NAMES = /(马拉松|半马|全马|赛|marathon|race)[\s\d年]*$/i

/** A run that its record calls a race, with or without a plan for it */
export const isRaceRun = ({ isRun, distanceKm, name, raw }: ActivityEntry): boolean =>
  isRun &&
  distanceKm !== null &&
  (RACE_NAMES.test(name) || /race|competition/i.test(raw.trainResult.activitySubType ?? ''))

/** Nothing was planned for the day: neither what is still to do nor what is done already. */
export const isRestDay = (entries: readonly TrainingEntry[], day: DateKey): boolean =>
  !entries.some((entry) => entry.date === day && (isActivityEntry(entry) ? entry.planned : !entry.declined))

export function timelineIntensityColor(entry: TrainingEntry): string {
  if (isRacePlan(entry)) return 'var(--race-ink)'
  const intensity = classifyRunIntensityByName(entry)
  return intensity === 'strength' ? 'var(--foreground)' : intensityColor(intensity)
}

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
  const past = entries.filter((entry) => !isPlan(entry) || (entry.date <= today && !isTodays(entry)))
  const label = (plans: PlanEntry[]) => labelFeedRows(plans, today, thisMonday)
  return {
    upcoming: label(ahead.filter(({ date }) => date <= lastNear)),
    later: label(ahead.filter(({ date }) => date > lastNear)),
    todayPlans: entries.filter(isPlan).filter(isTodays),
    past: groupEntriesByWeek(past, thisMonday).map((group) => ({
      group,
      rows: labelFeedRows(group.items, today, thisMonday),
    })),
  }
}
