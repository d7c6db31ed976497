import type { MaybeRefOrGetter } from 'vue'
import { useRead } from '@/lib/requests/read'
import { scheduleApi, trainingKeys } from '@/lib/api/schedule'

/** Corrections of a run's laps and heart rate: those that the service suggests, and those in force */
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
