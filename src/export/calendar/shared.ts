/*
 * Turns a snapshot into the text of a page. Sessions are reshaped into training results and plans
 * into training sets, so that `doneTraining` and `plannedFromCalendar` can read them. The calendar
 * made from both then goes to `writePage` with the chosen layout.
 */
import type { SharedCalendarSnapshot } from '@/lib/api/shares'
import type { TrainResultItem } from '@/lib/api/records'
import { buildIsoDuration } from '@/lib/durations'
import { todayKey } from '@/lib/time'
import type { TrainingCalendar } from './content/calendar'
import { doneTraining } from './content/done'
import { plannedFromCalendar } from './content/planned'
import { layoutProblem, writePage } from './pages/layouts'

/** A training calendar as a public link shows it: completed sessions have neither names nor laps. */

const recordOf = (
  session: NonNullable<SharedCalendarSnapshot['sessions']>[number],
  index: number,
): TrainResultItem => ({
  trainResult: {
    id: -1 - index,
    userId: 0,
    date: session.date,
    activityType: session.activityType,
    nativeMetricsJson: { datePrecision: 'DATE_ONLY', activityDate: session.date },
  },
  summary: {
    distance: session.distanceKm,
    exerciseTime: buildIsoDuration(0, 0, session.durationSeconds ?? 0),
    dominantPurpose: session.dominantPurpose,
  },
})

/**
 * Missing plans or sessions count as empty lists. Plans take their index as id, while `recordOf`
 * counts down from -1 (the second session is -2), so the two never share an id.
 */
function sharedCalendar({
  title,
  dateFrom,
  dateTo,
  plans = [],
  sessions = [],
}: SharedCalendarSnapshot): TrainingCalendar {
  // Read once, so that the calendar and its plans agree on the day even around midnight.
  const today = todayKey()
  return {
    title: title ?? '',
    dateFrom,
    dateTo,
    today,
    done: doneTraining(sessions.map(recordOf)),
    planned: plannedFromCalendar(
      plans.map(({ date, target, done, ...details }, id) => ({
        trainSet: { id, date, details: { ...details, trainTask: { targetValue: target } } },
        isDone: done === true,
      })),
      today,
    ),
    paces: [],
  }
}

export function sharedCalendarPage(
  snapshot: SharedCalendarSnapshot,
  theme: 'light' | 'dark',
  isWide = false,
): string {
  // The month gives way to the summary when `layoutProblem` reports something; `isWide` overrules
  // both.
  const narrow = layoutProblem('month', snapshot) ? 'summary' : 'month'
  const layout = isWide ? 'table' : narrow
  return writePage(layout, sharedCalendar(snapshot), { theme, style: 'plain' }, { opens: true }).page
}
