import type { MaybeRefOrGetter } from 'vue'
import { useRead } from '@/lib/requests/read'
import { scheduleApi, trainingKeys } from '@/lib/api/schedule'

/**
 * What the service says about a run's laps and heart rate: what it suggests, and what was corrected. Read together with
 * the run, so that the page doesn't move when it arrives.
 */
export function useCorrectionStates(id: () => number, when?: MaybeRefOrGetter<boolean>) {
  const { data: lapState } = useRead(
    () => trainingKeys.activity(id(), 'lap-correction'),
    () => scheduleApi.getLapCorrectionState(id()),
    { when },
  )
  const { data: heartRateState } = useRead(
    () => trainingKeys.activity(id(), 'heart-rate-correction'),
    () => scheduleApi.getHeartRateCorrectionState(id()),
    { when },
  )
  return { lapState, heartRateState }
}
