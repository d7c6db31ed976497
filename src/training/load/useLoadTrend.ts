import { computed } from 'vue'
import { useToday } from '@/lib/account/clock'
import { useRead } from '@/lib/requests/read'
import type { LoadTrend } from '@/lib/api/schedule'
import { lastSettledDay, markUnsettledDays } from './training-days'
import { keepLastKnown, useSubject } from '../reading'
import { loadTrendOfYear } from './useOlderDays'

const isUnsettled = (answer?: LoadTrend) => Boolean(answer && lastSettledDay(answer))

/** The last year's load of the runner whom the page is about, the same for every view */
export function useLoadTrend() {
  const today = useToday()
  const subject = useSubject()
  const { data, error, refetch } = useRead(
    () => loadTrendOfYear(subject, today.value).key,
    () => loadTrendOfYear(subject, today.value).load(),
    // Read again while some days are still being summed up
    { every: (answer) => isUnsettled(answer) && 60_000 },
  )
  /** At midnight another year is read; until it is here, the last one stays. */
  const trend = keepLastKnown(subject, () => data.value)
  return {
    today,
    trend,
    days: computed(() => (trend.value ? markUnsettledDays(trend.value) : [])),
    isStale: computed(() => isUnsettled(trend.value)),
    error,
    refetch,
  }
}
