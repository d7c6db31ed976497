/*
 * Splits the last years into one read for each, then joins whatever has arrived into a single list
 * with one failure flag and one retry. A year that is still loading or has failed doesn't hold
 * back the others.
 */
import { computed, toValue, type MaybeRefOrGetter } from 'vue'
import { useReads } from '@/lib/requests/read'
import type { ApiEnvelope } from '@/lib/requests/envelope'
import { TRAINING_KEY } from '@/lib/api/schedule'
import type { DateKey } from '@/lib/time'
import { yearRange } from '@/training/load/useLoadTrendSince'
import { keyForSubject, useSubject } from '@/training/reading'

/** Reads something for the last `count` years, with one request for each year. */
export function useYearlyAnswers<T>(
  kind: string,
  load: (from: DateKey, to: DateKey) => Promise<ApiEnvelope<T>>,
  today: MaybeRefOrGetter<DateKey>,
  count: () => number,
) {
  const subject = useSubject()
  const answers = useReads(() =>
    Array.from({ length: count() }, (_, back) => {
      const { from, to } = yearRange(toValue(today), back)
      // The key holds the same two days that `load` asks for, so an answer is filed under the
      // range it covers.
      return { key: keyForSubject([TRAINING_KEY, kind, from, to], subject), load: () => load(from, to) }
    }),
  )
  // Years without data are skipped, not kept as gaps, so a position in this list doesn't tell
  // which year it is.
  return {
    years: computed(() => answers.value.flatMap(({ data }) => (data === undefined ? [] : [data]))),
    hasFailed: computed(() => answers.value.some(({ error, data }) => error && !data)),
    // Also refetches a year whose earlier data still stands, which `hasFailed` doesn't count.
    retry: () => answers.value.forEach(({ error, refetch }) => error && void refetch()),
  }
}
