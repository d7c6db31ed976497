/*
 * Colours are relative to the activity itself: the route is cut into parts by distance, the
 * readings in each part are averaged, and the averages are ranked in fifths. `byMeasure` does this
 * for both exported functions, which only supply a description of their measure: where its samples
 * are, how to convert and write them, and which way the colours run. The cutting and averaging
 * wait until `sections` is called.
 */
import { PACE_UNIT, paceClockText } from '@/training/quantities'
import type { ChartedActivity } from '../chart/figures'
import { kmPerHour, minutesPerKm } from '../chart/series'
import type { SampleSpan } from '@/training/track'
import { percentageText, withRoutes, type Colouring } from './sections'
import { splitByDistance } from './splits'

/** Colours the route by pace, speed or heart rate. */

const MAX_SECTIONS = 120
/** Low to high */
const SCALE = ['--map-value-1', '--map-value-2', '--map-value-3', '--map-value-4', '--map-value-5']
const NOTHING = '--map-quiet'

interface Measure {
  key: 'pace' | 'heartRate'
  name: string
  /** Its name in texts about its samples; 配速 even for a ride's speed */
  readings: string
  /** NaN where there is none, such as a speed while standing still */
  values: Float64Array
  toShown: (value: number) => number
  /** From the lowest shown value to the highest */
  colors: readonly string[]
  write: (value: number) => string
  unit: string
  /** At both ends of the legend */
  ends: [blue: string, red: string]
}

/**
 * Both ends of the span are included. The result is null if no sample has a reading, which is not
 * the same as an average of 0.
 */
function averageWithin(values: Float64Array, { from, to }: SampleSpan, toShown: Measure['toShown']) {
  let [sum, known] = [0, 0]
  for (let index = from; index <= to; index += 1) {
    const value = values[index]!
    if (Number.isNaN(value)) continue
    // Converted before averaging, so the result for a run is a mean of paces: 2 and 4 m/s are 8:20
    // and 4:10 per km, which gives 6:15, not the 5:33 of their mean speed.
    sum += toShown(value)
    known += 1
  }
  return known ? sum / known : null
}

/** The four limits that divide `values` into fifths; empty without values */
function fifthsOf(values: readonly number[]): number[] {
  // A typed array sorts by number, whereas the default sort of a plain array compares texts.
  const sorted = Float64Array.from(values).sort()
  return sorted.length ? [1, 2, 3, 4].map((fifth) => sorted[Math.floor((sorted.length * fifth) / 5)]!) : []
}

function byMeasure({ track }: ChartedActivity, measure: Measure): Colouring {
  const { key, name, readings, values, toShown, colors, write, unit, ends } = measure
  return {
    key,
    name,
    missing: track.has[key] ? null : `无逐点${readings}`,
    labels: '线旁数字是这一段的值',
    legend() {
      const known = values.reduce((known, value) => (Number.isNaN(value) ? known : known + 1), 0)
      return {
        scale: { from: ends[0], colors: SCALE, to: ends[1] },
        note: `${readings}有效覆盖 ${percentageText(known, track.count)}`,
      }
    },
    sections() {
      const splits = splitByDistance(track.filledDistance, MAX_SECTIONS)
      const stretches = withRoutes(
        track,
        splits.map((span) => ({ span, average: averageWithin(values, span, toShown) })),
      )
      // Parts without readings are left out of the ranking, but an average of 0 would stay in it.
      const fifths = fifthsOf(stretches.flatMap(({ average }) => average ?? []))
      return stretches.map(({ span, route, index, average }) => {
        const section = { span, route, title: `${name}第 ${index + 1} 段` }
        if (average === null) return { ...section, color: NOTHING, reading: `这一段没有${readings}读数` }
        const label = write(average)
        // The number of limits below the average, 0 to 4, is the index of the colour. An average
        // equal to a limit stays in the lower group, so if all averages are equal, every part gets
        // the first colour.
        return {
          ...section,
          color: colors[fifths.filter((value) => average > value).length]!,
          label,
          reading: `${name} ${label}${unit}`,
          // Every section shows its average heart rate anyway.
          value: key === 'pace' ? label + unit : undefined,
        }
      })
    },
  }
}

/**
 * A low pace value is fast but a low speed is slow, so pace uses the scale in reverse. In both
 * cases the fastest parts get the last colour of `SCALE`.
 */
export function paceColouring(activity: ChartedActivity): Colouring {
  const { track, isRide } = activity
  const speed = { key: 'pace', readings: '配速', values: track.speed } as const
  return byMeasure(
    activity,
    isRide
      ? {
          ...speed,
          name: '速度',
          toShown: kmPerHour,
          colors: SCALE,
          write: (value) => value.toFixed(1),
          unit: ' 公里/时',
          ends: ['慢', '快'],
        }
      : {
          ...speed,
          name: '配速',
          toShown: minutesPerKm,
          colors: [...SCALE].reverse(),
          // The shown value is in minutes, while the clock text is made from seconds.
          write: (value) => paceClockText(value * 60) ?? '',
          unit: PACE_UNIT,
          ends: ['慢配速', '快配速'],
        },
  )
}

export const heartRateColouring = (activity: ChartedActivity): Colouring =>
  byMeasure(activity, {
    key: 'heartRate',
    name: '心率',
    readings: '心率',
    values: activity.track.heartRate,
    toShown: (value) => value,
    colors: SCALE,
    write: (value) => String(Math.round(value)),
    unit: ' bpm',
    ends: ['低心率', '高心率'],
  })
