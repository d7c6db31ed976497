import { computed, watch } from 'vue'
import { useNowClock } from '@/lib/account/clock'
import { athleteProfileApi, profileKey } from '@/lib/api/profile'
import { useRead } from '@/lib/api/read'
import { scheduleApi, trainingKeys } from '@/lib/api/schedule'
import { measureCompute } from '@/lib/telemetry'
import { shiftDateKey, type DateKey } from '@/lib/time'
import { useTraining } from '../reading'
import { COVERAGE_DAYS } from './coverage'
import { computeStaminaDays, evaluateStamina, type StaminaInput } from './stamina-days'
import { HISTORY_DAYS, RECOVERY_HOUR } from './stamina-model'

/** The service's scores of some days. The night that ends today counts when it is over. */
export function useStaminaScores(from: () => DateKey, to: () => DateKey) {
  const { today, hour } = useNowClock()
  const scores = useRead(
    () => trainingKeys.stamina(from(), to()),
    () => scheduleApi.getDailyStaminaScores(from(), to()),
  )
  watch(
    () => hour.value >= RECOVERY_HOUR.kept,
    (isNightOver) => isNightOver && to() === today.value && void scores.refetch(),
  )
  return scores
}

/** How much strength the runner has today. The service's score will do; only where it has none, training is read. */
export function useStamina() {
  const { now, today } = useNowClock()
  const scores = useStaminaScores(
    () => today.value,
    () => today.value,
  )

  /** The last weeks say why there is no score; half a year makes one where the service can't be asked. */
  const neededDays = computed(() => {
    if (scores.data.value) return scores.data.value.some(({ score }) => score !== null) ? 0 : COVERAGE_DAYS
    return scores.error.value ? HISTORY_DAYS : 0
  })
  const { training, error, refetch } = useTraining(() =>
    neededDays.value
      ? { dateFrom: shiftDateKey(today.value, 1 - neededDays.value), dateTo: today.value }
      : null,
  )
  const { data: coverage, isLoading: isCoverageLoading } = useRead(
    trainingKeys.coverage,
    scheduleApi.getActivityCoverage,
  )
  const { data: profile, isLoading: isProfileLoading } = useRead(
    profileKey,
    athleteProfileApi.getCurrentProfile,
    { when: () => neededDays.value === HISTORY_DAYS },
  )

  const input = computed<StaminaInput | null>(() => {
    const isReady = neededDays.value
      ? training.value && !isCoverageLoading.value && !isProfileLoading.value
      : scores.data.value
    return isReady
      ? { trainResults: training.value?.trainResults ?? [], staminaScores: scores.data.value }
      : null
  })
  return {
    today,
    /** Null until it is known */
    status: computed(() => {
      const known = input.value
      if (!known) return null
      const first = coverage.value?.firstActivityDate
      return measureCompute('home_status_compute', known.trainResults.length, () =>
        evaluateStamina(computeStaminaDays(known, today.value, first, profile.value, now.value)),
      )
    }),
    coverage,
    /** Of the last weeks, where they were needed */
    activities: computed(() => input.value?.trainResults ?? []),
    error,
    refetch: () => Promise.all([refetch(), scores.refetch()]),
  }
}

export type Stamina = ReturnType<typeof useStamina>
