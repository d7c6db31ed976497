import { computed, onBeforeUnmount, ref, shallowRef, type Ref } from 'vue'
import { prefersReducedMotion } from '@/lib/motion'
import type { DateKey } from '@/lib/time'
import type { Granularity } from './buckets'
import {
  clampToBounds,
  granularityFor,
  PERIODS,
  periodView,
  reconcilePresetDays,
  spanOf,
  zoomAround,
  type ChartRange,
} from './view'

const GLIDE_MS = 260
const FLING_MS = 700

/** Which days the chart has in sight, and how it moves to others. */
export function useTrendView(today: Readonly<Ref<DateKey>>, bounds: () => ChartRange) {
  const granularity = ref<Granularity>('day')
  /** In days; null after zooming, and after `showDaysOf` */
  const period = ref<number | null>(30)
  const requested = shallowRef(periodView(30, 'day', today.value))
  const view = computed(() => clampToBounds(requested.value, bounds()))
  const isMoving = ref(false)
  /** The view when the chart last stood still. Sums use this one, so that nothing is added up while it moves. */
  const settled = computed<ChartRange>((before) => (isMoving.value && before ? before : view.value))

  let frame = 0
  function stop() {
    cancelAnimationFrame(frame)
    isMoving.value = false
  }
  onBeforeUnmount(stop)

  function glideTo(wanted: ChartRange, duration = GLIDE_MS) {
    stop()
    const [start, end] = [view.value, clampToBounds(wanted, bounds())]
    if (!duration || prefersReducedMotion()) return void (requested.value = end)
    isMoving.value = true
    const begin = performance.now()
    const step = (now: number) => {
      const rest = (1 - Math.min(1, Math.max(0, now - begin) / duration)) ** 3
      const between = (from: number, to: number) => to + (from - to) * rest
      requested.value = { from: between(start.from, end.from), to: between(start.to, end.to) }
      if (rest) frame = requestAnimationFrame(step)
      else stop()
    }
    frame = requestAnimationFrame(step)
  }

  /** Follows a pointer or a wheel until `stop` or `fling` is called. */
  function follow(wanted: ChartRange) {
    cancelAnimationFrame(frame)
    isMoving.value = true
    const isZoom = Math.abs(spanOf(wanted) - spanOf(view.value)) > 1e-6
    requested.value = clampToBounds(wanted, bounds())
    if (!isZoom) return
    period.value = null
    granularity.value = granularityFor(spanOf(view.value), granularity.value)
  }
  /** Continues at `speed`, in days per millisecond, and slows down. */
  function fling(speed: number) {
    const by = (speed * FLING_MS) / 3
    if (Math.abs(by) < spanOf(view.value) / 50) return stop()
    glideTo({ from: view.value.from + by, to: view.value.to + by }, FLING_MS)
  }

  function showPeriod(days: number, by: Granularity, duration?: number) {
    period.value = days
    granularity.value = by
    glideTo(periodView(days, by, today.value), duration)
  }
  function choosePeriod(days: number, duration?: number) {
    showPeriod(days, PERIODS.find(({ value }) => value === days)!.granularity, duration)
  }
  function chooseGranularity(by: Granularity) {
    const days = period.value ?? spanOf(view.value)
    const fitting = reconcilePresetDays(by, days)
    if (fitting === days) granularity.value = by
    else showPeriod(fitting, by)
  }
  /** Shows a week or a month day by day. */
  function showDaysOf(span: ChartRange) {
    period.value = null
    granularity.value = 'day'
    glideTo(span)
  }
  function zoom(factor: number) {
    follow(zoomAround(view.value, factor, 0.5))
    stop()
  }
  /** Moves the chart only as far as needed. */
  function bringIntoSight({ from, to }: ChartRange) {
    const by = Math.min(0, from - view.value.from) || Math.max(0, to - view.value.to)
    if (by) glideTo({ from: view.value.from + by, to: view.value.to + by })
  }

  return {
    granularity,
    period,
    view,
    settled,
    isMoving,
    stop,
    follow,
    fling,
    choosePeriod,
    chooseGranularity,
    showDaysOf,
    zoom,
    bringIntoSight,
  }
}
