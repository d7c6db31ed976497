import { computed, ref, watch } from 'vue'
import { useNowClock } from '@/lib/account/clock'
import { isUnderReview } from '@/lib/host/review'
import { businessCodeOf } from '@/lib/requests/envelope'
import { useRead } from '@/lib/requests/read'
import { trainingKeys } from '@/lib/api/schedule'
import { measureCompute } from '@/lib/telemetry'
import { shiftDateKey, type DateKey } from '@/lib/time'
import {
  keyForSubject,
  requestsFor,
  useActivityCoverage,
  useProfile,
  useSubject,
  useTraining,
} from '../reading'
import { useBodyStatus } from '../body/status'
import { COVERAGE_DAYS } from './coverage'
import { todayScoresOf } from './readings'
import { computeStaminaDays, evaluateStamina, type StaminaInput, type StaminaScore } from './stamina-days'
import { RECOVERY_HOUR, STAMINA_HISTORY_DAYS } from './stamina-model'

/**
 * The service's scores of some days. The viewer's own score of today comes from the body status, so that it is the same
 * everywhere, and is read again once the night is over. If the body status has no score or can't be read, today's score
 * is read like the others.
 */
export function useStaminaScores(from: () => DateKey, to: () => DateKey, when: () => boolean = () => true) {
  const { today, hour } = useNowClock()
  const subject = useSubject()
  // During a review, today is a day of the past, but the body status is always the present one.
  const endsToday = computed(() => when() && subject.isOwn.value && to() >= today.value && !isUnderReview())
  const body = useBodyStatus(endsToday)
  watch(
    () => hour.value >= RECOVERY_HOUR.kept,
    (isNightOver) => isNightOver && endsToday.value && void body.refetch(),
  )

  const lastKept = computed(() => (endsToday.value ? shiftDateKey(today.value, -1) : to()))
  const hasKept = computed(() => when() && from() <= lastKept.value)
  const kept = useRead(
    () => keyForSubject(trainingKeys.stamina(from(), lastKept.value), subject),
    () => requestsFor(subject).staminaScores({ dateFrom: from(), dateTo: lastKept.value }),
    { when: hasKept },
  )

  const ofBody = computed(() => body.data.value && todayScoresOf(body.data.value, today.value))
  const isElsewhere = computed(
    () => endsToday.value && !ofBody.value?.length && (ofBody.value !== undefined || body.isError.value),
  )
  const elsewhere = useRead(
    () => keyForSubject(trainingKeys.stamina(today.value, today.value), subject),
    () => requestsFor(subject).staminaScores({ dateFrom: today.value, dateTo: today.value }),
    { when: isElsewhere },
  )

  return {
    /** Undefined until all are there */
    data: computed<StaminaScore[] | undefined>(() => {
      const before = hasKept.value ? kept.data.value : []
      if (!endsToday.value) return before
      const last = isElsewhere.value ? elsewhere.data.value : ofBody.value
      return before && last && [...before, ...last]
    }),
    error: computed(() => (isElsewhere.value && elsewhere.error.value) || kept.error.value),
    /** The runner doesn't share the scores, so they mustn't be calculated from what is shared. */
    isWithheld: computed(() => businessCodeOf(kept.error.value) === 'training-not-shared'),
    /** Several views may ask at once; `cancelRefetch: false` lets them share one request. */
    refetch: () =>
      Promise.all([
        endsToday.value && body.refetch({ cancelRefetch: false }),
        isElsewhere.value && elsewhere.refetch({ cancelRefetch: false }),
        hasKept.value && kept.refetch({ cancelRefetch: false }),
      ]),
  }
}

const MAX_RETRIES = 10

/** Today's stamina of the runner whom the page is about. Training is only read if the service gives no score. */
export function useStamina() {
  const { now, today } = useNowClock()
  const scores = useStaminaScores(
    () => today.value,
    () => today.value,
  )

  /**
   * Without a score, the last weeks say why. If the scores can't be read, half a year of training is enough to
   * calculate one.
   */
  const neededDays = computed(() => {
    if (scores.data.value) return scores.data.value.some(({ score }) => score !== null) ? 0 : COVERAGE_DAYS
    return scores.error.value && !scores.isWithheld.value ? STAMINA_HISTORY_DAYS : 0
  })
  const { training, error, refetch } = useTraining(() =>
    neededDays.value
      ? { dateFrom: shiftDateKey(today.value, 1 - neededDays.value), dateTo: today.value }
      : null,
  )
  const { data: coverage, isLoading: isCoverageLoading } = useActivityCoverage()
  const { data: profile, isLoading: isProfileLoading } = useProfile({
    when: () => neededDays.value === STAMINA_HISTORY_DAYS,
  })

  const input = computed<StaminaInput | null>(() => {
    const isReady = neededDays.value
      ? training.value && !isCoverageLoading.value && !isProfileLoading.value
      : scores.data.value
    return isReady
      ? { trainResults: training.value?.trainResults ?? [], staminaScores: scores.data.value }
      : null
  })
  /** Null until it is known */
  const status = computed(() => {
    const known = input.value
    if (!known) return null
    const first = coverage.value?.firstActivityDate
    return measureCompute('home_status_compute', known.trainResults.length, () =>
      evaluateStamina(computeStaminaDays(known, today.value, first, profile.value, now.value)),
    )
  })

  /** At most one a minute, when `now` changes */
  const retries = ref(0)
  const isAwaited = computed(() => Boolean(status.value?.isDue) && retries.value < MAX_RETRIES)
  watch(now, () => {
    if (!isAwaited.value) return
    retries.value += 1
    void scores.refetch()
  })
  watch(today, () => {
    retries.value = 0
  })

  return {
    today,
    status,
    /** The service should have today's score within minutes. */
    isAwaited,
    coverage,
    /** The activities that were read because a score was missing */
    activities: computed(() => input.value?.trainResults ?? []),
    error,
    refetch: () => Promise.all([refetch(), scores.refetch()]),
  }
}

export type Stamina = ReturnType<typeof useStamina>
