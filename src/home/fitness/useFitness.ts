import { computed } from 'vue'
import { useNowClock, useToday } from '@/lib/account/clock'
import { useRead } from '@/lib/requests/read'
import type { LoadTrendDay } from '@/lib/api/schedule'
import { measureCompute } from '@/lib/telemetry'
import { shiftDateKey, type DateKey } from '@/lib/time'
import { lastSettledDay, markUnsettledDays } from '@/training/load/training-days'
import { datesFrom } from '@/training/load/training-weeks'
import { loadTrendBetween, loadTrendOfYear, yearRange } from '@/training/load/useLoadTrendSince'
import { useActivityCoverage, useProfile, useSubject, useTraining } from '@/training/reading'
import type { StaminaInput } from '@/training/stamina/stamina-days'
import { STAMINA_CUTOVER_DATE, STAMINA_HISTORY_DAYS } from '@/training/stamina/stamina-model'
import { useStaminaScores } from '@/training/stamina/useStamina'
import { fitnessDays, mergeStaminaSeries } from './fitness-summary'

const SHOWN_DAYS = 90
const HOUR = 3_600_000

/** The daily loads of the 90 days up to `day`, of the runner whom the page is about */
export function useLoads(day: () => DateKey, when: () => boolean = () => true) {
  const today = useToday()
  const subject = useSubject()
  const from = computed(() => shiftDateKey(day(), 1 - SHOWN_DAYS))
  /** Days within the last year come from the request that the statistics make anyway. */
  const wanted = computed(() =>
    from.value >= yearRange(today.value, 0).from
      ? loadTrendOfYear(subject, today.value)
      : loadTrendBetween(subject, from.value, day()),
  )
  const { data, error, refetch } = useRead(
    () => wanted.value.key,
    () => wanted.value.load(),
    { when },
  )
  const loads = computed(
    () =>
      data.value && markUnsettledDays(data.value).filter(({ date }) => date >= from.value && date <= day()),
  )
  /** The last day whose load is summed up; null if all days up to `day` are */
  const settledUntil = computed(() => {
    const last = data.value && lastSettledDay(data.value)
    return last && last < day() ? last : null
  })
  const isFailed = computed(() => data.value?.rollupStatus === 'failed')
  return { from, loads, settledUntil, isFailed, error, refetch }
}

interface Shown {
  load?: () => boolean
  stamina?: () => boolean
}

/** Daily loads and stamina; pages that may show only one of the two leave out the other. */
export function useFitness(
  day: () => DateKey,
  { load: withLoad = () => true, stamina: withStamina = () => true }: Shown = {},
) {
  const { now } = useNowClock()
  const {
    from,
    loads: known,
    settledUntil,
    isFailed,
    error: loadError,
    refetch: refetchLoads,
  } = useLoads(day, withLoad)
  const loads = computed((): LoadTrendDay[] | undefined =>
    withLoad()
      ? known.value
      : datesFrom(from.value, SHOWN_DAYS).map((date) => ({ date, coverageStatus: 'missing_day' })),
  )

  const scores = useStaminaScores(() => from.value, day, withStamina)
  /** True if scores are missing that the model can calculate; it needs half a year of training for that. */
  const needsReplay = computed(() => {
    if (!withStamina() || scores.isWithheld.value) return false
    const known = scores.data.value
    if (!known) return scores.error.value !== null
    const dates = new Set(known.map(({ date }) => date))
    return (loads.value ?? []).some(({ date }) => date < STAMINA_CUTOVER_DATE && !dates.has(date))
  })
  const { training } = useTraining(() =>
    needsReplay.value ? { dateFrom: shiftDateKey(from.value, -STAMINA_HISTORY_DAYS), dateTo: day() } : null,
  )
  const { data: coverage } = useActivityCoverage({ when: needsReplay })
  const { data: profile } = useProfile({ when: needsReplay })

  /** Changes only once an hour, which is enough because in the model nights end on a full hour. */
  const thisHour = computed(() => Math.floor(now.value.getTime() / HOUR) * HOUR)
  const stamina = computed(() => {
    const input: StaminaInput = {
      trainResults: training.value?.trainResults ?? [],
      staminaScores: scores.data.value,
    }
    const dates = (loads.value ?? []).map(({ date }) => date)
    return measureCompute('stamina_history', input.trainResults.length, () =>
      mergeStaminaSeries(input, dates, coverage.value?.firstActivityDate, profile.value, thisHour.value),
    )
  })
  const days = computed(() => {
    const isReady = withLoad() || scores.data.value || training.value
    return isReady && loads.value ? fitnessDays(loads.value, withStamina() ? stamina.value : []) : undefined
  })
  return {
    days,
    settledUntil,
    isFailed,
    error: computed(() => (withLoad() ? loadError.value : scores.error.value)),
    refetch: () => (withLoad() ? refetchLoads() : scores.refetch()),
  }
}
