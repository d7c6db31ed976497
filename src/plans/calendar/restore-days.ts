import { answerWith, businessCodeOf, unwrapEnvelope } from '@/lib/requests/envelope'
import { planSkeletonApi } from '@/lib/api/generated-plans'
import type { DateKey } from '@/lib/time'

/** Restores days of a plan as the coach planned them. Fails if none of them can be restored. */
export async function restoreDays(planId: number, dates: readonly DateKey[]) {
  const refusals: unknown[] = []
  for (const date of dates) {
    try {
      unwrapEnvelope(await planSkeletonApi.restoreDay(planId, date))
    } catch (failure) {
      const code = businessCodeOf(failure)
      if (code === 'plan-day-not-restorable') refusals.push(failure)
      // The day is already as planned.
      else if (code !== 'plan-day-not-adjusted') throw failure
    }
  }
  if (refusals.length && refusals.length === dates.length) throw refusals[0]
  return answerWith(dates)
}
