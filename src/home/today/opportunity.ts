/*
 * Chooses at most one suggestion for home and words it. `pickOpportunity` tries a recent recorded
 * activity first; without one, and early in a week that has no sessions, it points to the sessions
 * of the next week or offers to plan this one. A suggestion carries a key by which the caller can
 * tell that it was dismissed. `opportunityTitle` and `opportunityLine` then turn the chosen
 * suggestion into its two texts.
 */
import type { TrainResultItem, TrainSet } from '@/lib/api/records'
import {
  daysBetween,
  momentMillis,
  monthDayLabel,
  shiftDateKey,
  WEEKDAY_SHORT_LABELS,
  weekdayIndex,
  type DateKey,
  type WeekRange,
} from '@/lib/time'
import { activityEntryFromRecord } from '@/training/entries/activity-entries'

/** The one next step to suggest, after a recent activity or if nothing is planned this week */
type Opportunity =
  | { type: 'activity_analysis'; key: string; activity: TrainResultItem }
  | { type: 'next_week_ready'; key: string; count: number; firstDate: DateKey }
  | { type: 'weekly_plan'; key: string; week: WeekRange }

interface OpportunityInput {
  userId: number
  activities: readonly TrainResultItem[]
  /** Of this week and the next */
  plans: readonly TrainSet[]
  week: WeekRange
  today: DateKey
  /** Milliseconds */
  now: number
  isDismissed: (key: string) => boolean
}

/** Later in the week there is too little left of it to plan. */
export const isEarlyInWeek = (today: DateKey): boolean => weekdayIndex(today) <= THURSDAY

/** How many days a new activity is offered for analysis */
export const ANALYSIS_OFFER_DAYS = 3
/**
 * 3 × 24 × 3,600,000 = 259,200,000 ms
 */
const NEWS_LASTS_MS = ANALYSIS_OFFER_DAYS * 24 * 3_600_000
/**
 * `isEarlyInWeek` reads this only when it is called, so it may stand above this line, but nothing
 * may call it before the module has loaded.
 */
const THURSDAY = 3
const SHORTEST_NAMED_KM = 0.1

function newestActivity({ activities, userId, now, isDismissed }: OpportunityInput) {
  const candidates = activities.flatMap((activity) => {
    const { id, userId: owner, setType, activityType, entrySource, createdAt } = activity.trainResult
    const arrived = momentMillis(createdAt)
    // Counts from when the record was created, not from the day of the training: an old run that
    // was imported today is news. The limit itself still counts, a time in the future doesn't.
    const isNews = arrived <= now && now - arrived <= NEWS_LASTS_MS
    const isOwnRecord = setType === 'SINGLE' && owner === userId && activityType !== 'HEALTH_MONITOR'
    const isRecorded = entrySource === 'DEVICE' || entrySource === 'IMPORT'
    // The key has to be built as in `pickOpportunity`, or a dismissed activity would be offered
    // again.
    return isNews && isOwnRecord && isRecorded && !isDismissed(`activity:${id}`) ? { activity, arrived } : []
  })
  // Sorting in place is fine here, as `flatMap` made a new array; the readonly input keeps its
  // order. Without candidates the result is undefined.
  return candidates.sort((a, b) => b.arrived - a.arrived)[0]?.activity
}

export function pickOpportunity(input: OpportunityInput): Opportunity | null {
  const { plans, week, today, isDismissed } = input
  const activity = newestActivity(input)
  if (activity) return { type: 'activity_analysis', key: `activity:${activity.trainResult.id}`, activity }

  const isThisWeek = ({ date }: TrainSet) => date >= week.dateFrom && date <= week.dateTo
  // Applies only to the offers below; a new activity is offered on every weekday. One session
  // anywhere in this week, even on a past day, rules both offers out.
  if (!isEarlyInWeek(today) || plans.some(isThisWeek)) return null
  const nextMonday = shiftDateKey(week.dateTo, 1)
  // Date keys are compared as text. Two sessions on one day stay two entries, so `count` is a
  // number of sessions, not of days.
  const nextDates = plans.map(({ date }) => date).filter((date) => date >= nextMonday)
  // Both keys contain a Monday, so dismissing an offer silences it for that week only.
  const offer: Opportunity = nextDates.length
    ? {
        type: 'next_week_ready',
        key: `nextweek:${nextMonday}`,
        count: nextDates.length,
        firstDate: nextDates.sort()[0]!,
      }
    : { type: 'weekly_plan', key: `week:${week.dateFrom}`, week }
  // A dismissed hint about next week isn't replaced by the offer to plan this week.
  return isDismissed(offer.key) ? null : offer
}

/** The activity's name or, without one, 昨天 18:42 跑步 · 12.2 公里 */
function arrivedActivityText(item: TrainResultItem, today: DateKey): string {
  const name = item.trainResult.name?.trim()
  if (name) return name
  const { date, clock, activityLabel, distanceKm, durationSeconds } = activityEntryFromRecord(item)
  const day = ['今天', '昨天'][daysBetween(date, today)] ?? monthDayLabel(date)
  const minutes = Math.round((durationSeconds ?? 0) / 60)
  // Distances under 0.1 km give way to the time: 0.05 km in 1500 seconds becomes 25 分钟. If the
  // minutes round to 0 as well, the amount is left out.
  const amount =
    distanceKm && distanceKm >= SHORTEST_NAMED_KM
      ? `${distanceKm.toFixed(1)} 公里`
      : minutes
        ? `${minutes} 分钟`
        : ''
  return [[day, clock, activityLabel].filter(Boolean).join(' '), amount].filter(Boolean).join(' · ')
}

export const opportunityTitle = (offer: Opportunity): string => {
  if (offer.type === 'activity_analysis') return '新训练已同步'
  if (offer.type === 'weekly_plan') return '本周还没排训练'
  return `下周${WEEKDAY_SHORT_LABELS[weekdayIndex(offer.firstDate)]}开始有 ${offer.count} 节课`
}

export function opportunityLine(offer: Opportunity, today: DateKey): string {
  if (offer.type === 'activity_analysis') return arrivedActivityText(offer.activity, today)
  if (offer.type === 'next_week_ready') return '本周余下无安排'
  return '可排一周或录入已有安排'
}
