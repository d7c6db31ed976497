/*
 * Gathers the state of the load chart into one reactive object: the columns, the cursor over them,
 * the chosen metric and intensities, and the planned, half-day and feedback data laid beside them.
 * The cursor and the planned blocks work on the same columns. Half-days and feedback are requested
 * by a number of years, which follows how far back the columns reach, and zero years while they
 * aren't wanted.
 */
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { weeklyLoadBuckets } from '@/training/load/training-weeks'
import { usePlannedRemainder } from '@/training/plan/usePlannedRemainder'
import { requestsFor, useSubject } from '@/training/reading'
import type { LoadBand } from '@/training/zones/load-bands'
import type { Metric } from './buckets'
import { feelingsByDay, readFeelings } from './feelings'
import { halfDaysByDay } from './half-days'
import { plannedBlocks } from './drawing/pencil'
import { useTrendColumns } from './useTrendColumns'
import { useTrendCursor } from './useTrendCursor'
import { useYearlyAnswers } from './useYearlyAnswers'

/** The training of the runner whom the page is about, and which part of it the chart shows */
export function useLoadChart() {
  const subject = useSubject()
  const columns = useTrendColumns()
  const { today, older, lastDay, lastYear, buckets, placeAt } = columns

  const metric = ref<Metric>('load')
  const highlighted = shallowRef<ReadonlySet<LoadBand>>(new Set())
  // A choice of intensities doesn't outlast its metric. The set is replaced, not cleared, because
  // a `shallowRef` doesn't notice changes inside its value.
  watch(metric, () => {
    highlighted.value = new Set()
  })

  const years = () => older.yearsBack.value + 1
  const halves = useYearlyAnswers(
    'half-days',
    (dateFrom, dateTo) => requestsFor(subject).halfDailyLoads({ dateFrom, dateTo }),
    today,
    () => (metric.value === 'halves' ? years() : 0),
  )
  // While this is off, one year of the viewer's own answers is still requested, so that
  // `hasFeelings` can tell whether there is anything to show.
  const showsFeelings = ref(false)
  /** For other runners nothing is read, because `readFeelings` only returns the viewer's own answers. */
  const feedback = useYearlyAnswers('feelings', readFeelings, today, () =>
    subject.isOwn.value ? (showsFeelings.value ? years() : 1) : 0,
  )

  const planned = usePlannedRemainder(
    today,
    computed(() => weeklyLoadBuckets(lastYear.value, today.value)),
    () => lastDay.value,
  )

  // `reactive` unwraps the refs, so readers use `chart.metric` without `.value`. `pencil` begins
  // at the column that contains today, day 0.
  return reactive({
    ...columns,
    ...useTrendCursor(columns),
    metric,
    highlighted,
    pencil: computed(() => plannedBlocks(buckets.value.slice(placeAt(0)), planned.value.byDay, metric.value)),
    halves,
    halfDays: computed(() => halfDaysByDay(halves.years.value.flat(), today.value)),
    showsFeelings,
    hasFeelings: computed(() => feedback.years.value.some(({ length }) => length)),
    feelings: computed(() => feelingsByDay(feedback.years.value.flat(), today.value)),
  })
}

export type LoadChart = ReturnType<typeof useLoadChart>
