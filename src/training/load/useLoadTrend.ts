import { computed } from 'vue'
import { useToday } from '@/lib/account/clock'
import { useRead } from '@/lib/requests/read'
import type { LoadTrend } from '@/lib/api/schedule'
import { lastSettledDay, markUnsettledDays } from './training-days'
import { keepLastKnown, useSubject } from '../reading'
import { loadTrendOfYear } from './useLoadTrendSince'

const isUnsettled = (answer?: LoadTrend) => Boolean(answer && lastSettledDay(answer))

/** The load of the last 365 days, of the runner whom the page is about. Views share the request. */
export function useLoadTrend() {
  const today = useToday()
  const subject = useSubject()
  const { data, error, refetch } = useRead(
    () => loadTrendOfYear(subject, today.value).key,
    () => loadTrendOfYear(subject, today.value).load(),
    // Read again while some days are still being summed up
    { every: (answer) => isUnsettled(answer) && 60_000 },
  )
  /** At midnight the 365 days move on by one. The previous ones stay until the new ones have loaded. */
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
