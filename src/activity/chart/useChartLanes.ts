import { computed, reactive, ref } from 'vue'
import { useChartInk } from '@/charts'
import { alongTime } from './along'
import {
  autoAxisRange,
  axisBounds,
  controlRange,
  NOT_SET,
  type Bounds,
  type ManualBounds,
} from '@/charts/axis-range'
import type { HeartRateDoubts } from '../corrections/heart-rate/texts'
import type { ChartFigures } from './figures'
import { stackLanes, type Lane, type LanesView } from './lanes'
import type { Series, SeriesKey } from './series'

const MOST_MARKS = 24
/** Rem, below which a lane tells nothing */
const LOWEST_LANE = 1.6
const WASHES: Partial<Record<SeriesKey, Lane['wash']>> = { elevation: [0.42, 0.03] }

/** With room above the line, as a share of its own height */
function withRoomAbove({ min, max }: Bounds, { isInverted }: Series, share: number): Bounds {
  const room = (max - min) * share
  return isInverted ? { min: min - room, max } : { min, max: max + room }
}

/** What the runner has the large chart show: which lanes, between which bounds, with which lines. */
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
  /** Only the pace of a run can be reckoned on the level. */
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

  /** What was run on slopes is seen as well. */
  const paceRange = computed(() => {
    const { series, track } = figures()
    const paces = equivalents.value.map(({ value }) => value)
    const { values, rules } = series.find(({ key }) => key === 'pace')!
    return autoAxisRange(values, track.seconds, rules, paces)
  })
  const rangeOf = ({ key, range }: Series) =>
    key === 'pace' && equivalents.value.length ? paceRange.value : range()
  const along = computed(() => alongTime(figures().track))
  const doubtful = computed(() => {
    const { suspected = [], corrected = [] } = doubts() ?? {}
    const shades = [
      { windows: suspected, color: '--warning-foreground', opacity: 0.18 },
      { windows: corrected, color: '--muted-foreground', opacity: 0.28 },
    ]
    return { shades, breaks: corrected.length > 0 }
  })
  /** The ends of the laps; of a hundred in sight only some. */
  const marks = computed(() => {
    const { min, max } = visible()
    const ends = figures()
      .laps.slice(0, -1)
      .map(({ span }, place) => ({
        value: along.value.values[span.to]!,
        name: String(place + 1),
      }))
    const inSight = ends.filter(({ value }) => value > min && value < max)
    const stride = Math.ceil(inSight.length / MOST_MARKS)
    return inSight.filter((_, place) => place % stride === stride - 1)
  })

  /** In so many pixels, with the slider; as high as it reads well where there is no limit */
  const viewIn = (room?: number): LanesView => {
    const { rem } = ink.value
    const [above, between, below] = [rem(2), rem(2.25), rem(1.5 + 3)]
    /** The marks' names stand above the first line. */
    const names = marks.value.length ? rem(1) : 0
    const heightOf = (count: number) => {
      const chartHeight = room ?? rem(7.5 + 9.5 * count)
      return (chartHeight - above - below - names - between * (count - 1)) / count
    }
    // A phone on its side, with large letters, has no room for all of them.
    const leading = shown.value.filter(({ key }) => key === 'pace' || key === 'heartRate')
    const isTight = heightOf(shown.value.length) < rem(LOWEST_LANE)
    const drawn = isTight && leading.length ? leading : shown.value
    const height = heightOf(drawn.length)
    const lanes = drawn.map((series, place): Lane => {
      const bounds = axisBounds(rangeOf(series), series.rules, manual[series.key])
      return {
        series,
        bounds: place ? bounds : withRoomAbove(bounds, series, names / height),
        height: place ? height : height + names,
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

  /** For the handles beside a lane */
  function controlOf(series: Series) {
    const { key, rules, name, isInverted = false, write, unit } = series
    const range = rangeOf(series)
    const { lower, upper } = manual[key] ?? NOT_SET
    const { min, max } = controlRange(range, rules)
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
    manual[key] = { ...(manual[key] ?? NOT_SET), [end]: value }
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
