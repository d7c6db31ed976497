import { businessCodeOf, unwrapEnvelope } from '@/lib/requests/envelope'
import { planSkeletonApi } from '@/lib/api/generated-plans'
import type { DateKey } from '@/lib/time'

/** Restores days of a plan as the coach planned them. */
export async function restoreDays(planId: number, dates: readonly DateKey[]) {
  for (const date of dates) {
    try {
      unwrapEnvelope(await planSkeletonApi.restoreDay(planId, date))
    } catch (failure) {
      // The day is already as planned.
      if (businessCodeOf(failure) !== 'plan-day-not-adjusted') throw failure
    }
  }
  return { code: 200, data: dates }
}
