import {
  CLOCK_STEPS,
  DECIMAL_STEPS,
  roundScale,
  ticksWithin,
  type Point,
  type Scale,
  type Span,
  type Tick,
} from '@/charts/plot'
import { clamp, medianOf, sumOf } from '@/lib/checks'
import { isDateKey, shiftDateKey } from '@/lib/time'
import { slashDate } from '@/training/format'
import { formatSignatureDate } from '../../frame/format'
import type { ChartPoint, MetricChart } from './chart'
import {
  formatAxisTick,
  formatMetricValue,
  isKnownMetric,
  metricColorVar,
  metricFormat,
  metricLabel,
  metricUnitLabel,
  type MetricFormat,
} from './formats'

/** One of the lanes in which a chart is drawn */
export interface MetricPanel {
  format: MetricFormat
  unit: string
  scale: Scale
  series: readonly MetricSeries[]
  /** Converts a record's value to one on the lane's scale. */
  valueOf: (value: number) => number
}

export interface MetricSeries {
  key: string
  label: string
  color: string
  points: readonly Point[]
  /** Null for fewer than four values */
  mean: number | null
}

// ---- The x axis ----

const isNumeric = ({ xField, points }: MetricChart) =>
  xField !== '' && points.some(({ x }) => typeof x === 'number')

/** Each point's position on the x axis: its number, null if it has none. Days and names are 1 apart. */
export function positionsOf(chart: MetricChart): (number | null)[] {
  if (!isNumeric(chart)) return chart.points.map((_, index) => index)
  return chart.points.map(({ x }) => (typeof x === 'number' ? x : null))
}

export function spanOf(chart: MetricChart): Span {
  if (!isNumeric(chart)) {
    // Columns need half a step on each side, and a single point needs some width.
    const edge = chart.type === 'bar' || chart.points.length < 2 ? 0.5 : 0
    return { from: -edge, to: chart.points.length - 1 + edge }
  }
  const positions = positionsOf(chart).filter((x) => x !== null)
  const [from, to] = extentOf(positions)
  return from === to ? { from: from - 0.5, to: to + 0.5 } : { from, to }
}

const dayOf = (text: unknown) => String(text).slice(0, 10)
const nameOf = ({ x }: ChartPoint) => (isDateKey(dayOf(x)) ? slashDate(dayOf(x)) : String(x))
const formatAlong = ({ xField }: MetricChart) => metricFormat(xField)

export function ticksOf(chart: MetricChart, { from, to }: Span, most: number): Tick[] {
  if (isNumeric(chart)) {
    const format = formatAlong(chart)
    const steps = format === 'seconds' || isPace(format) ? CLOCK_STEPS : DECIMAL_STEPS
    const round = ticksWithin({ min: from, max: to }, steps, (to - from) / most)
    return round.map((at) => ({ at, text: formatAxisTick(at, format) }))
  }
  const apart = Math.max(1, Math.ceil((to - from + 1) / most))
  return chart.points.flatMap((point, at) =>
    at % apart || at < from || at > to ? [] : { at, text: nameOf(point) },
  )
}

/** 距离（公里） under the axis; empty for days and names */
export function axisName(chart: MetricChart): string {
  if (!isNumeric(chart)) return ''
  const unit = metricUnitLabel(formatAlong(chart))
  return metricLabel(chart.xField) + (unit && `（${unit}）`)
}

/** 12月3日 · 距离 5.20 公里 */
export function pointName(chart: MetricChart, { date, x }: ChartPoint): string {
  const day = formatSignatureDate(date)
  if (!isNumeric(chart)) return day || String(x)
  const along =
    typeof x === 'number' && `${metricLabel(chart.xField)} ${formatMetricValue(x, formatAlong(chart))}`
  return [day, along].filter(Boolean).join(' · ')
}

/** What the slider calls a position on the x axis: its value, or on a chart of days or names the nearest point */
export function positionText(chart: MetricChart, at: number): string {
  if (isNumeric(chart)) return formatAxisTick(at, formatAlong(chart))
  return pointName(chart, chart.points[clamp(Math.round(at), 0, chart.points.length - 1)]!)
}

// ---- The lanes ----

const isPace = (format: MetricFormat) => format === 'pace_sec_per_km' || format === 'meters_per_second'
/** Speeds in m/s are drawn as paces; standing still is a gap. */
const toPace = (speed: number) => (speed > 0 ? 1000 / speed : NaN)
/** The lowest speed of an axis is its slowest pace, and 0 m/s sets no limit. */
const paceLimits = ({ min, max }: Group) => ({ min: max ? toPace(max) : null, max: min ? toPace(min) : null })

interface Group {
  format: MetricFormat
  fields: readonly string[]
  min: number | null
  max: number | null
  inverse: boolean
}

const MAX_PANELS = 4

/** Metrics of one format share a lane, unless the coach says where each belongs. */
function groupsOf({ axes, yFields, yAxisFormat, seriesBindings }: MetricChart): Group[] {
  const [first] = axes
  if (first) {
    const axisOf = (field: string) =>
      Object.hasOwn(seriesBindings, field) ? seriesBindings[field] : first.id
    return axes.flatMap((axis) => {
      const fields = yFields.filter((field) => axisOf(field) === axis.id)
      return fields.length ? { ...axis, fields, format: metricFormat(fields[0]!, axis.format) } : []
    })
  }
  const formatOf = (field: string) => metricFormat(field, isKnownMetric(field) ? '' : yAxisFormat)
  return [...new Set(yFields.map(formatOf))].slice(0, MAX_PANELS).map((format) => ({
    format,
    fields: yFields.filter((field) => formatOf(field) === format),
    min: null,
    max: null,
    inverse: format === 'pace_sec_per_km',
  }))
}

function extentOf(values: readonly number[]): [lowest: number, highest: number] {
  let [lowest, highest] = [Infinity, -Infinity]
  for (const value of values) {
    if (value < lowest) lowest = value
    if (value > highest) highest = value
  }
  return lowest > highest ? [0, 1] : [lowest, highest]
}

/**
 * Paces calculated from speeds extend the scale to at most this many times the median. Otherwise a stop at a crossing
 * would flatten the rest of the curve.
 */
const SLOWEST = 2

function scaleOf(group: Group, values: readonly number[], hasGround: boolean): Scale {
  const { format } = group
  const isSpeed = format === 'meters_per_second'
  const [lowest, highest] = extentOf(values)
  const { min, max } = isSpeed ? paceLimits(group) : group
  const least = min ?? (hasGround && !isPace(format) ? Math.min(0, lowest) : lowest)
  const most = isSpeed ? Math.min(highest, SLOWEST * (medianOf(values) ?? highest)) : highest
  const steps = format === 'seconds' || isPace(format) ? CLOCK_STEPS : DECIMAL_STEPS
  const round = roundScale(least, max ?? most, steps, 3)
  const low = min ?? round.low
  const high = max ?? round.high
  const ticks = round.ticks
    .filter((at) => at >= low && at <= high)
    .map((at) => ({ at, text: formatAxisTick(at, isSpeed ? 'pace_sec_per_km' : format) }))
  // Speeds are drawn as paces, which reverses their axis.
  return group.inverse === isSpeed ? { low, high, ticks } : { low: high, high: low, ticks }
}

const MIN_FOR_MEAN = 4

/** Speeds are averaged before they become a pace: the mean of their paces would be too slow. */
function averageOf(values: readonly number[], valueOf: MetricPanel['valueOf']): number | null {
  if (values.length < MIN_FOR_MEAN) return null
  const average = valueOf(sumOf(values) / values.length)
  return Number.isFinite(average) ? average : null
}

export function panelsOf(chart: MetricChart): MetricPanel[] {
  const positions = positionsOf(chart)
  return groupsOf(chart).map((group) => {
    const valueOf = group.format === 'meters_per_second' ? toPace : (value: number) => value
    const series = group.fields.map((key): MetricSeries => {
      const points = chart.points.flatMap(({ values }, index): Point[] => {
        const value = values[key] ?? null
        const at = positions[index]!
        return at === null ? [] : [[at, value === null ? null : valueOf(value)]]
      })
      const measured = chart.points.flatMap(({ values }) => values[key] ?? [])
      return {
        key,
        label: metricLabel(key),
        color: metricColorVar(key),
        points,
        mean: averageOf(measured, valueOf),
      }
    })
    const values = series.flatMap(({ points }) => knownIn(points))
    return {
      format: group.format,
      unit: metricUnitLabel(group.format),
      scale: scaleOf(group, values, chart.type === 'bar'),
      series,
      valueOf,
    }
  })
}

const knownIn = (points: readonly Point[]) =>
  points.flatMap(([, value]) => (value !== null && Number.isFinite(value) ? value : []))

// ---- Annotations ----

export interface XBand extends Span {
  /** Index among the bands, by which the story refers to this one */
  annotation: number
  label: string
}

export function bandsOf(chart: MetricChart): XBand[] {
  if (!isNumeric(chart)) return []
  return chart.annotations
    .filter(({ kind }) => kind === 'x_band')
    .flatMap(({ from, to, label }, annotation) =>
      from === null || to === null ? [] : { from, to, label, annotation },
    )
}

export interface FitLine {
  annotation: number
  label: string
  points: readonly [Point, Point]
}

const BEYOND = 0.1

/** Straight lines through the points, without those that reach far beyond them */
export function fitLinesOf(chart: MetricChart): FitLine[] {
  if (!isNumeric(chart)) return []
  const [from, to] = extentOf(positionsOf(chart).filter((x) => x !== null))
  const room = Math.max((to - from) * BEYOND, Number.EPSILON)
  const isNear = (x: number) => x >= from - room && x <= to + room
  return chart.annotations.flatMap(({ kind, x1, y1, x2, y2, label }, annotation) => {
    if (kind !== 'fit_line' || x1 === null || y1 === null || x2 === null || y2 === null) return []
    if (!isNear(x1) || !isNear(x2)) return []
    return {
      annotation,
      label,
      points: [
        [x1, y1],
        [x2, y2],
      ],
    }
  })
}

const MIN_FOR_WEEK = 10

/**
 * The average of the seven days up to each column. Null if the chart has fewer than ten columns, several metrics, a
 * numeric x axis or one column a week.
 */
export function weekAverage(chart: MetricChart): Point[] | null {
  const [field, another] = chart.yFields
  const days = chart.points.map(({ date, x }) => dayOf(date || x))
  const isWeekly = days.length > 1 && days.every((day, index) => !index || day === nextWeek(days[index - 1]!))
  const isDaily = chart.type === 'bar' && !isNumeric(chart) && field && !another && !isWeekly
  if (!isDaily || days.length < MIN_FOR_WEEK) return null
  const sums = new Map<string, number>()
  chart.points.forEach(({ values }, index) => {
    const day = days[index]!
    sums.set(day, (sums.get(day) ?? 0) + (values[field] ?? 0))
  })
  return days.map((day, index) => {
    if (!isDateKey(day)) return [index, null]
    const week = Array.from({ length: 7 }, (_, back) => sums.get(shiftDateKey(day, -back)) ?? 0)
    return [index, Math.round((sumOf(week) / 7) * 10) / 10]
  })
}
const nextWeek = (day: string) => (isDateKey(day) ? shiftDateKey(day, 7) : '')

/** The opacity of a point, from 0.28 on the oldest day to 1 on the latest */
export function pointOpacityOf({ points }: MetricChart): (point: ChartPoint) => number {
  const dates = [...new Set(points.map(({ date }) => date))].sort()
  const ranks = new Map(dates.map((date, rank) => [date, rank]))
  return ({ date }) => (dates.length < 2 ? 1 : 0.28 + (0.72 * ranks.get(date)!) / (dates.length - 1))
}
