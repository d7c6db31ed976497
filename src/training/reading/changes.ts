import { isRecord } from '@/lib/checks'
import type { Query } from '@tanstack/vue-query'
import { isAnothers } from '@/lib/requests/cache-times'
import { cacheAnswer, invalidate, queryClient, readAfterNews } from '@/lib/requests/read'
import { injuriesKey } from '@/lib/api/injuries'
import type { TrainResultItem } from '@/lib/api/records'
import { ROUTES_KEY } from '@/lib/api/routes'
import { TRAINING_KEY, trainingKeys } from '@/lib/api/schedule'
import { SEGMENTS_KEY } from '@/lib/api/segments'
import { bodyKey } from '@/lib/api/status'
import { onNews } from '@/lib/news'
import { runnerId } from '@/lib/session'
import { shiftDateKey, todayKey, type DateKey } from '@/lib/time'
import { inColumns } from './columns'
import { tellOtherTabs } from './tabs'

export interface TrainingChange {
  /** Whose sessions or activities changed; without them all days may have. */
  days?: readonly DateKey[]
  activityId?: number
  /** The changed activity, where the service answered with it */
  record?: TrainResultItem
}

export const dayOfActivity = ({ trainResult }: TrainResultItem): DateKey => trainResult.date.slice(0, 10)

const isActivity = (answer: unknown): answer is TrainResultItem =>
  isRecord(answer) && isRecord(answer.trainResult)

/** Has everything read again that may show the change: weeks, activities, matches, and what is reckoned from them. */
function readAgain({ days, activityId, record }: TrainingChange, areWeeksHere = false) {
  const isAnyDay = !days && activityId === undefined
  // Who was faster, and where one runs, is reckoned from all runs.
  void invalidate(SEGMENTS_KEY)
  void invalidate(ROUTES_KEY)
  return queryClient.invalidateQueries({
    queryKey: [runnerId.value, TRAINING_KEY],
    predicate({ queryKey: [, , kind, first, last], state: { data } }) {
      if (kind === 'weeks')
        return !areWeeksHere && (!days || days.some((day) => day >= String(first) && day <= String(last)))
      if (kind !== 'activity') return true
      if (first === record?.trainResult.id && last === undefined) return false
      return (
        isAnyDay || first === activityId || (isActivity(data) && Boolean(days?.includes(dayOfActivity(data))))
      )
    },
  })
}

/** Call after any change of the runner's training, here or by the service: every view and every tab follows. */
export async function invalidateTraining({ record, ...change }: TrainingChange = {}) {
  tellOtherTabs(runnerId.value)
  if (!record) return readAgain(change)
  const { id } = record.trainResult
  const days = [dayOfActivity(record), ...(change.days ?? [])]
  await cacheAnswer(inColumns(record), ...trainingKeys.activity(id))
  return readAgain({ days, activityId: id, record })
}

// ---- What changed elsewhere; nothing is told back ----

/** In the last ones runs come in late, in the next ones sessions are moved. */
const DAYS_AROUND = 7

/** Of the runner's own only the current weeks and the body are asked for. What is reckoned from training follows if a run has come. */
async function lookForRecent() {
  const today = todayKey()
  const days = Array.from({ length: 2 * DAYS_AROUND }, (_, place) =>
    shiftDateKey(today, place + 1 - DAYS_AROUND),
  )
  const isRecent = ({ queryKey: [, , kind, first, last, another] }: Query) =>
    kind === 'weeks' && !another && days.some((day) => day >= String(first) && day <= String(last))
  const weeks = queryClient
    .getQueryCache()
    .findAll({ queryKey: [runnerId.value, TRAINING_KEY], predicate: isRecent })
  const before = weeks.map(({ state }) => state.data)
  // Others may have hidden meanwhile what is on show.
  void queryClient.invalidateQueries({
    queryKey: [runnerId.value, TRAINING_KEY],
    predicate: ({ queryKey }) => isAnothers(queryKey),
  })
  // Whoever comes to a view asks for it at the same moment: once is enough.
  const body = readAfterNews('perhaps', ...bodyKey)
  // Also where no view shows them: what is on show may be reckoned from them.
  const reads = weeks.map((week) => week.fetch(undefined, { cancelRefetch: true }))
  await Promise.allSettled([body, ...reads])
  if (weeks.some(({ state }, place) => state.data !== before[place])) await readAgain({ days }, true)
}

onNews('injuries', (news) =>
  Promise.all([readAfterNews(news, ...injuriesKey), readAfterNews(news, ...bodyKey)]),
)
onNews('training', (which) => (which === 'recent' ? lookForRecent() : readAgain({})))
