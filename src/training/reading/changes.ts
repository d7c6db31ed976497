import { isRecord } from '@/lib/checks'
import type { Query } from '@tanstack/vue-query'
import { isOtherRunnersKey } from '@/lib/requests/cache-times'
import { cacheAnswer, invalidate, invalidateAfterNews, queryClient } from '@/lib/requests/read'
import { injuriesKey } from '@/lib/api/injuries'
import type { TrainResultItem } from '@/lib/api/records'
import { ROUTES_KEY } from '@/lib/api/routes'
import { TRAINING_KEY, trainingKeys } from '@/lib/api/schedule'
import { SEGMENTS_KEY } from '@/lib/api/segments'
import { bodyKey } from '@/lib/api/status'
import { onNews } from '@/lib/news'
import { runnerId } from '@/lib/session'
import { shiftDateKey, todayKey, type DateKey } from '@/lib/time'
import { withTrack } from './columns'
import { notifyOtherTabs } from './tabs'

export interface TrainingChange {
  /** Days on which sessions or activities changed; without `days` and `record`, all weeks are read again. */
  days?: readonly DateKey[]
  activityId?: number
  /** The changed activity, if the service returned it */
  record?: TrainResultItem
}

export const dayOfActivity = ({ trainResult }: TrainResultItem): DateKey => trainResult.date.slice(0, 10)

const isActivity = (answer: unknown): answer is TrainResultItem =>
  isRecord(answer) && isRecord(answer.trainResult)

/** Reads again everything that may show the change: weeks, activities, matches, and what is calculated from them. */
function readAgain({ days, activityId, record }: TrainingChange, areWeeksFresh = false) {
  const isAnyDay = !days && activityId === undefined
  // Rankings on segments and the routes that a runner uses are calculated from all runs.
  void invalidate(SEGMENTS_KEY)
  void invalidate(ROUTES_KEY)
  return queryClient.invalidateQueries({
    queryKey: [runnerId.value, TRAINING_KEY],
    predicate({ queryKey: [, , kind, first, last], state: { data } }) {
      if (kind === 'weeks')
        return !areWeeksFresh && (!days || days.some((day) => day >= String(first) && day <= String(last)))
      if (kind !== 'activity') return true
      if (first === record?.trainResult.id && last === undefined) return false
      return (
        isAnyDay || first === activityId || (isActivity(data) && Boolean(days?.includes(dayOfActivity(data))))
      )
    },
  })
}

/** Makes every view and every tab show a change of the runner's training. */
export async function invalidateTraining({ record, ...change }: TrainingChange = {}) {
  notifyOtherTabs(runnerId.value)
  if (!record) return readAgain(change)
  const { id } = record.trainResult
  const days = [dayOfActivity(record), ...(change.days ?? [])]
  await cacheAnswer(withTrack(record), ...trainingKeys.activity(id))
  return readAgain({ days, activityId: id, record })
}

// ---- Changes made elsewhere: other tabs aren't notified of them ----

/** Runs may be uploaded some days late, and sessions of the next days may be moved. */
const DAYS_AROUND = 7

/**
 * Of the viewer's own records, reads only the weeks around today and the body status again. What is calculated from
 * training follows only if these weeks have changed.
 */
async function readRecentAgain() {
  const today = todayKey()
  const days = Array.from({ length: 2 * DAYS_AROUND }, (_, index) =>
    shiftDateKey(today, index + 1 - DAYS_AROUND),
  )
  const isRecent = ({ queryKey: [, , kind, first, last, another] }: Query) =>
    kind === 'weeks' && !another && days.some((day) => day >= String(first) && day <= String(last))
  const weeks = queryClient
    .getQueryCache()
    .findAll({ queryKey: [runnerId.value, TRAINING_KEY], predicate: isRecent })
  const before = weeks.map(({ state }) => state.data)
  // Other runners may have hidden meanwhile what is shown here.
  void queryClient.invalidateQueries({
    queryKey: [runnerId.value, TRAINING_KEY],
    predicate: ({ queryKey }) => isOtherRunnersKey(queryKey),
  })
  // A view that opens at the same moment requests the body status, too; once is enough.
  const body = invalidateAfterNews('perhaps', ...bodyKey)
  // `fetch` also reads weeks that no view shows: visible figures may be calculated from them.
  const reads = weeks.map((week) => week.fetch(undefined, { cancelRefetch: true }))
  await Promise.allSettled([body, ...reads])
  if (weeks.some(({ state }, index) => state.data !== before[index])) await readAgain({ days }, true)
}

onNews('injuries', (news) =>
  Promise.all([invalidateAfterNews(news, ...injuriesKey), invalidateAfterNews(news, ...bodyKey)]),
)
onNews('training', (which) => (which === 'recent' ? readRecentAgain() : readAgain({})))
