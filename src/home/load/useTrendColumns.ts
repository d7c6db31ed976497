import { whenever } from '@vueuse/core'
import { computed } from 'vue'
import { bucketKeyOf, shiftBucketKey } from '@/charts/plot/days'
import type { LoadTrendDay } from '@/lib/api/schedule'
import { measureCompute } from '@/lib/telemetry'
import { daysBetween, shiftDateKey } from '@/lib/time'
import { useLoadTrend } from '@/training/load/useLoadTrend'
import { useLoadTrendSince } from '@/training/load/useLoadTrendSince'
import { useActivityCoverage } from '@/training/reading'
import { aggregateBuckets, dayBuckets, everyDayUntil } from './buckets'
import { useTrendView } from './useTrendView'
import { periodThatShows, spanOf, type ChartRange } from './view'

/** Columns are added to the drawing in lots of this size, so that a moving chart is rarely redrawn. */
const LOT = 64

/** The days of the load trend as columns, and which of them are in sight */
export function useTrendColumns() {
  const { today, trend, days: lastYear, error, refetch } = useLoadTrend()
  const { data: coverage } = useActivityCoverage()

  const firstDay = computed(() =>
    bucketKeyOf(coverage.value?.firstActivityDate ?? lastYear.value[0]?.date ?? today.value, 'month'),
  )
  /** The end of this week or this month, whichever comes later */
  const lastDay = computed(() => {
    const ends = (['week', 'month'] as const).map((span) =>
      shiftDateKey(shiftBucketKey(bucketKeyOf(today.value, span), span, 1), -1),
    )
    return ends.sort().at(-1)!
  })
  const view = useTrendView(today, () => ({
    from: daysBetween(today.value, firstDay.value),
    to: daysBetween(today.value, lastDay.value) + 1,
  }))

  /** If the year's last load is 30 or more days old, a longer period is shown first, not an empty month. */
  whenever(
    () => lastYear.value.length,
    () => {
      const last = lastYear.value.filter(({ dailyLoad }) => dailyLoad).at(-1)
      if (last) view.choosePeriod(periodThatShows(last.date, today.value), 0)
    },
    { immediate: true, once: true },
  )

  /** The first of a month, at least the view's width before the view, but no earlier than `firstDay` */
  const neededFrom = computed(() => {
    const { from } = view.view.value
    const ahead = shiftDateKey(today.value, Math.floor(from - spanOf(view.view.value)))
    return [bucketKeyOf(ahead, 'month'), firstDay.value].sort().at(-1)!
  })
  const older = useLoadTrendSince(
    () => lastYear.value,
    () => today.value,
    neededFrom,
  )
  /** Days that arrive while the chart moves are shown once it stands still. */
  const days = computed((before?: LoadTrendDay[]): LoadTrendDay[] => {
    if (view.isMoving.value && before) return before
    return everyDayUntil(lastDay.value, older.days.value)
  })
  const columns = computed(() =>
    measureCompute('trend_chart_option', days.value.length, () => {
      const day = dayBuckets(days.value, today.value)
      return { day, week: aggregateBuckets(day, 'week'), month: aggregateBuckets(day, 'month') }
    }),
  )
  const buckets = computed(() => columns.value[view.granularity.value])

  /** The index of the column that contains a day; the first or the last one for days beyond the ends */
  function placeAt(day: number): number {
    let [low, high] = [0, buckets.value.length - 1]
    while (low < high) {
      const middle = (low + high + 1) >> 1
      if (buckets.value[middle]!.from <= day) low = middle
      else high = middle - 1
    }
    return low
  }
  const firstDrawn = computed(() => Math.floor(placeAt(view.view.value.from) / LOT) * LOT)
  const lastDrawn = computed(() => Math.ceil((placeAt(view.view.value.to) + 2) / LOT) * LOT)

  return {
    today,
    lastDay,
    lastYear,
    trend,
    error,
    refetch,
    older,
    ...view,
    hasRuns: computed(
      () =>
        Boolean(coverage.value?.firstActivityDate) ||
        columns.value.month.some(({ loadedDays }) => loadedDays),
    ),
    buckets,
    placeAt,
    /** Includes the column before the view, so that lines continue beyond the edge. */
    drawn: computed(() => buckets.value.slice(Math.max(0, firstDrawn.value - 1), lastDrawn.value)),
    inSight: computed(() => {
      const { from, to } = view.settled.value
      return buckets.value.slice(placeAt(from), placeAt(to - 0.01) + 1)
    }),
    daysOf({ from, to }: ChartRange): LoadTrendDay[] {
      const first = columns.value.day[0]!.from
      return days.value.slice(from - first, to - first)
    },
  }
}

export type TrendColumns = ReturnType<typeof useTrendColumns>
