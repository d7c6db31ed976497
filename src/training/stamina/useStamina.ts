import { computed, ref, watch } from 'vue'
import { useNowClock } from '@/lib/account/clock'
import { isUnderReview } from '@/lib/host/review'
import { businessCodeOf } from '@/lib/requests/envelope'
import { useRead } from '@/lib/requests/read'
import { trainingKeys } from '@/lib/api/schedule'
import { measureCompute } from '@/lib/telemetry'
import { shiftDateKey, type DateKey } from '@/lib/time'
import { keyForSubject, requestsFor, useCoverage, useProfile, useSubject, useTraining } from '../reading'
import { useBodyStatus } from './body'
import { COVERAGE_DAYS } from './coverage'
import { scoreOfBody } from './readings'
import { computeStaminaDays, evaluateStamina, type StaminaInput, type StaminaScore } from './stamina-days'
import { HISTORY_DAYS, RECOVERY_HOUR } from './stamina-model'

/**
 * The service's scores of some days. The runner's own of today is the one that the body has, wherever it is shown, and
 * is asked for like all others only where the body has none. The night that ends today counts when it is over.
 */
export function useStaminaScores(from: () => DateKey, to: () => DateKey, when: () => boolean = () => true) {
  const { today, hour } = useNowClock()
  const subject = useSubject()
  // Under review today is a day of the past, and the body knows only how it is now.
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

  const ofBody = computed(() => body.data.value && scoreOfBody(body.data.value, today.value))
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
    /** What somebody no longer shows isn't reckoned from what they do show. */
    isWithheld: computed(() => businessCodeOf(kept.error.value) === 'training-not-shared'),
    /** Several views may ask at once; one question will do. */
    refetch: () =>
      Promise.all([
        endsToday.value && body.refetch({ cancelRefetch: false }),
        isElsewhere.value && elsewhere.refetch({ cancelRefetch: false }),
        hasKept.value && kept.refetch({ cancelRefetch: false }),
      ]),
  }
}

const MOST_QUESTIONS = 10

/** How much strength is there today, of whom the page is about. The service's score will do; only where it has none, training is read. */
export function useStamina() {
  const { now, today } = useNowClock()
  const scores = useStaminaScores(
    () => today.value,
    () => today.value,
  )

  /** The last weeks say why there is no score; half a year makes one where the service can't be asked. */
  const neededDays = computed(() => {
    if (scores.data.value) return scores.data.value.some(({ score }) => score !== null) ? 0 : COVERAGE_DAYS
    return scores.error.value && !scores.isWithheld.value ? HISTORY_DAYS : 0
  })
  const { training, error, refetch } = useTraining(() =>
    neededDays.value
      ? { dateFrom: shiftDateKey(today.value, 1 - neededDays.value), dateTo: today.value }
      : null,
  )
  const { data: coverage, isLoading: isCoverageLoading } = useCoverage()
  const { data: profile, isLoading: isProfileLoading } = useProfile({
    when: () => neededDays.value === HISTORY_DAYS,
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

  /** The clock moves once a minute. */
  const questions = ref(0)
  const isAwaited = computed(() => Boolean(status.value?.isDue) && questions.value < MOST_QUESTIONS)
  watch(now, () => {
    if (!isAwaited.value) return
    questions.value += 1
    void scores.refetch()
  })
  watch(today, () => {
    questions.value = 0
  })

  return {
    today,
    status,
    /** The service is still reckoning today's score. */
    isAwaited,
    coverage,
    /** Of the last weeks, where they were needed */
    activities: computed(() => input.value?.trainResults ?? []),
    error,
    refetch: () => Promise.all([refetch(), scores.refetch()]),
  }
}

export type Stamina = ReturnType<typeof useStamina>
