/*
 * Extends the load trend of the last 365 days by whole older years, each with its own request. The
 * first day that is asked for decides how many years are needed, that number drives the requests,
 * and their answers are joined in front of the days that the caller already has.
 */
import { computed, ref, watchEffect, type Ref } from 'vue'
import { TRAINING_KEY, type LoadTrendDay } from '@/lib/api/schedule'
import { useReads } from '@/lib/requests/read'
import { daysBetween, shiftDateKey, type DateKey } from '@/lib/time'
import { keyForSubject, requestsFor, useSubject, type Subject } from '../reading'
import { markUnsettledDays } from './training-days'

const YEAR = 365

/** The 365 days that end today; with `yearsBack` 1 the 365 days before them, and so on */
export function yearRange(today: DateKey, yearsBack: number) {
  const to = shiftDateKey(today, -yearsBack * YEAR)
  // Both ends count, hence 1 - 365: `from` lies 364 days before `to`, and the next older range
  // ends on the day before `from`.
  return { from: shiftDateKey(to, 1 - YEAR), to }
}

export const loadTrendBetween = (subject: Subject, dateFrom: DateKey, dateTo: DateKey) => ({
  key: keyForSubject([TRAINING_KEY, 'load-trend', dateFrom, dateTo], subject),
  load: () => requestsFor(subject).loadTrend({ dateFrom, dateTo }),
})

export function loadTrendOfYear(subject: Subject, today: DateKey, yearsBack = 0) {
  const { from, to } = yearRange(today, yearsBack)
  return loadTrendBetween(subject, from, to)
}

/** Adds older years to `lastYear`, as far back as `firstDay`; they stay when `firstDay` becomes later. */
export function useLoadTrendSince(
  lastYear: () => readonly LoadTrendDay[],
  today: () => DateKey,
  firstDay: Readonly<Ref<DateKey>>,
) {
  const subject = useSubject()
  const yearsBack = ref(0)
  watchEffect(() => {
    // A first day 364 days ago still lies in `lastYear` and needs 0 more years; one 365 days ago
    // needs 1.
    const needed = Math.floor(daysBetween(firstDay.value, today()) / YEAR)
    yearsBack.value = Math.max(yearsBack.value, needed)
  })
  const answers = useReads(() =>
    Array.from({ length: yearsBack.value }, (_, index) => loadTrendOfYear(subject, today(), index + 1)),
  )
  // The answers begin with the newest year, so they are reversed. A year without data is left out
  // until it has loaded.
  const older = computed(() =>
    answers.value.flatMap(({ data }) => (data ? [markUnsettledDays(data)] : [])).reverse(),
  )
  return {
    yearsBack,
    days: computed(() => (older.value.length ? [...older.value, lastYear()].flat() : lastYear())),
    isLoading: computed(() => answers.value.some(({ isLoading }) => isLoading)),
    hasFailed: computed(() => answers.value.some(({ error, data }) => error && !data)),
    // This also repeats a failed request whose earlier data is still there, which `hasFailed`
    // doesn't count.
    retry: () => answers.value.forEach(({ error, refetch }) => error && void refetch()),
  }
}
