import { computed, reactive, ref } from 'vue'
import { useChartInk } from '@/charts'
import { timeAxis } from './along'
import {
  adjustableRange,
  autoAxisRange,
  AUTOMATIC_BOUNDS,
  axisBounds,
  type Bounds,
  type ManualBounds,
} from '@/charts/axis-range'
import type { HeartRateDoubts } from '../corrections/heart-rate/texts'
import type { ChartFigures } from './figures'
import { stackLanes, type Lane, type LanesView } from './lanes'
import type { Series, SeriesKey } from './series'

const MAX_MARKS = 24
/** In rem: a lane that is less high can't be read. */
const LOWEST_LANE = 1.6
const WASHES: Partial<Record<SeriesKey, Lane['wash']>> = { elevation: [0.42, 0.03] }

/** Adds room above the line, as a share of the range between the bounds. */
function withRoomAbove({ min, max }: Bounds, { isInverted }: Series, share: number): Bounds {
  const room = (max - min) * share
  return isInverted ? { min: min - room, max } : { min, max: max + room }
}

/** What the large chart shows: which lanes, between which bounds, and with which lines */
export function useChartLanes(
  figures: () => ChartFigures,
  visible: () => Bounds,
  doubts: () => HeartRateDoubts | undefined,
) {
  const ink = useChartInk()
  const hidden = reactive(new Set<SeriesKey>())
  const wantsEquivalents = ref(true)
  const manual = reactive<Partial<Record<SeriesKey, ManualBounds>>>({})

  const shown = computed(() => figures().series.filter(({ key }) => !hidden.has(key)))
  const equivalents = computed(() =>
    wantsEquivalents.value && !hidden.has('pace') ? figures().equivalents : [],
  )
  /** Null for rides and without paces: only paces can be adjusted for slopes. */
  const slopeSwitch = computed(() =>
    figures().series.some(({ isInverted }) => isInverted)
      ? {
          isOn: equivalents.value.length > 0,
          isDisabled: !figures().equivalents.length || hidden.has('pace'),
        }
      : null,
  )
  function toggle(key: SeriesKey) {
    if (!hidden.delete(key)) hidden.add(key)
  }
  const toggleEquivalents = () => {
    wantsEquivalents.value = !wantsEquivalents.value
  }

  /** Includes the grade-adjusted paces. */
  const paceRange = computed(() => {
    const { series, track } = figures()
    const paces = equivalents.value.map(({ value }) => value)
    const { values, rules } = series.find(({ key }) => key === 'pace')!
    return autoAxisRange(values, track.seconds, rules, paces)
  })
  const rangeOf = ({ key, range }: Series) =>
    key === 'pace' && equivalents.value.length ? paceRange.value : range()
  const along = computed(() => timeAxis(figures().track))
  const doubtful = computed(() => {
    const { suspected = [], corrected = [] } = doubts() ?? {}
    const shades = [
      { windows: suspected, color: '--warning-foreground', opacity: 0.18 },
      { windows: corrected, color: '--muted-foreground', opacity: 0.28 },
    ]
    return { shades, breaks: corrected.length > 0 }
  })
  /** The ends of laps in the visible stretch; only some of them if there are too many */
  const marks = computed(() => {
    const { min, max } = visible()
    const ends = figures()
      .laps.slice(0, -1)
      .map(({ span }, index) => ({
        value: along.value.values[span.to]!,
        name: String(index + 1),
      }))
    const inSight = ends.filter(({ value }) => value > min && value < max)
    const stride = Math.ceil(inSight.length / MAX_MARKS)
    return inSight.filter((_, index) => index % stride === stride - 1)
  })

  /** `room` is the height for lanes and slider, in pixels; without it, lanes get a height that is easy to read. */
  const viewIn = (room?: number): LanesView => {
    const { rem } = ink.value
    const [above, between, below] = [rem(2), rem(2.25), rem(1.5 + 3)]
    /** The space above the first lane's line for the names of the marks */
    const names = marks.value.length ? rem(1) : 0
    const heightOf = (count: number) => {
      const chartHeight = room ?? rem(7.5 + 9.5 * count)
      return (chartHeight - above - below - names - between * (count - 1)) / count
    }
    // On a phone held sideways, with large text, there may only be room for these two.
    const leading = shown.value.filter(({ key }) => key === 'pace' || key === 'heartRate')
    const isTight = heightOf(shown.value.length) < rem(LOWEST_LANE)
    const drawn = isTight && leading.length ? leading : shown.value
    const height = heightOf(drawn.length)
    const lanes = drawn.map((series, index): Lane => {
      const bounds = axisBounds(rangeOf(series), series.rules, manual[series.key])
      return {
        series,
        bounds: index ? bounds : withRoomAbove(bounds, series, names / height),
        height: index ? height : height + names,
        color: series.color,
        wash: WASHES[series.key] ?? [0.14, 0],
        ...(series.key === 'heartRate' && doubtful.value),
      }
    })
    return {
      lanes: stackLanes(lanes, above, between),
      along: along.value,
      visible: visible(),
      marks: marks.value,
      levels: [
        { name: '每段均速', levels: figures().laps, color: '--foreground', isDashed: true },
        { name: '等强配速', levels: equivalents.value, color: '--phase-4' },
      ],
    }
  }

  /** The props of the handles beside a lane */
  function controlOf(series: Series) {
    const { key, rules, name, isInverted = false, write, unit } = series
    const range = rangeOf(series)
    const { lower, upper } = manual[key] ?? AUTOMATIC_BOUNDS
    const { min, max } = adjustableRange(range, rules)
    return {
      min,
      max,
      step: rules.step,
      lower: lower ?? range?.auto.min ?? min,
      upper: upper ?? range?.auto.max ?? max,
      manual: lower !== null || upper !== null,
      label: name,
      inverted: isInverted,
      formatValue: (value: number) => write(value) + unit,
    }
  }
  const setBound = (key: SeriesKey, end: keyof ManualBounds, value: number) => {
    manual[key] = { ...(manual[key] ?? AUTOMATIC_BOUNDS), [end]: value }
  }
  const resetBounds = (key: SeriesKey) => delete manual[key]

  return {
    shown,
    hidden,
    toggle,
    equivalents,
    slopeSwitch,
    toggleEquivalents,
    viewIn,
    controlOf,
    setBound,
    resetBounds,
  }
}

export type ChartLanes = ReturnType<typeof useChartLanes>
