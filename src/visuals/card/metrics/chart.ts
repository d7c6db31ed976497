/*
 * Reads a loosely typed chart record into a `MetricChart` whose fields all have a definite type.
 * Nothing is rejected: text that can't be used becomes empty, a number becomes null and a list
 * becomes empty, so later code needs no type checks of its own. `readChart` reads the chart as a
 * whole and leaves the choice of a point's x value to `readPoint`.
 */
import { isRecord } from '@/lib/checks'
import { listOrEmpty, numberIn, recordsIn, textIn } from '../../frame/record'

/** A chart of the runner's metrics as the coach's tools describe it */
export interface MetricChart {
  /**
   * The given key, or else the title and the chart's position, so that two charts with the same
   * title still differ.
   */
  key: string
  title: string
  explanation: string
  type: 'line' | 'bar' | 'scatter'
  points: readonly ChartPoint[]
  /** The field that the x axis shows; empty for the date, or for the activity's id if there is no date */
  xField: string
  yFields: readonly string[]
  /** Only used for metrics that `formats.ts` doesn't know */
  yAxisFormat: string
  axes: readonly ChartAxis[]
  /** The id of each metric's axis */
  seriesBindings: Readonly<Record<string, unknown>>
  annotations: readonly ChartAnnotation[]
  /** Metrics without usable records */
  missing: readonly string[]
}

export interface ChartPoint {
  date: string
  /** On the x axis: a number, a day or a name */
  x: string | number
  /**
   * Null marks a value that was given but isn't a usable number; a metric that the record leaves
   * out has no entry.
   */
  values: Readonly<Record<string, number | null>>
}

interface ChartAxis {
  id: string
  format: string
  min: number | null
  max: number | null
  inverse: boolean
}

export interface ChartAnnotation {
  kind: string
  label: string
  style: string
  from: number | null
  to: number | null
  x1: number | null
  y1: number | null
  x2: number | null
  y2: number | null
}

const numberOrNull = (value: unknown): number | null => numberIn(value) ?? null

/**
 * Takes x from the field that the chart names if the point has it, even if its value is unusable.
 * Otherwise the date counts, and the activity's id if the date is empty. Numbers stay numbers and
 * the rest becomes text.
 */
function readPoint(point: Readonly<Record<string, unknown>>, xField: string): ChartPoint {
  const given = isRecord(point.values) ? point.values : {}
  const date = textIn(point.date)
  const x = xField && Object.hasOwn(given, xField) ? given[xField] : date || textIn(point.activityId)
  return {
    date,
    x: numberIn(x) ?? textIn(x),
    values: Object.fromEntries(Object.entries(given).map(([key, value]) => [key, numberOrNull(value)])),
  }
}

/**
 * Axes without an id are dropped before this limit applies, so they don't use up a place.
 */
const MAX_PANELS = 4

export function readChart(chart: Readonly<Record<string, unknown>>, index: number): MetricChart {
  const title = textIn(chart.title)
  const xField = textIn(chart.xField)
  // Pairs of a metric and its coverage; a metric counts as missing once its coverage gives a
  // reason in text.
  const coverage = isRecord(chart.metricCoverage) ? Object.entries(chart.metricCoverage) : []
  return {
    key: textIn(chart.chartKey) || `${title || 'training-chart'}-${index}`,
    title,
    explanation: textIn(chart.explanation),
    type: chart.chartType === 'bar' || chart.chartType === 'scatter' ? chart.chartType : 'line',
    points: recordsIn(chart.series).map((point) => readPoint(point, xField)),
    xField: xField === 'date' ? '' : xField,
    yFields: listOrEmpty(chart.yFields).map(textIn).filter(Boolean),
    yAxisFormat: textIn(chart.yAxisFormat),
    axes: recordsIn(chart.axes)
      .map(({ id, format, min, max, inverse }) => ({
        id: textIn(id),
        format: textIn(format),
        min: numberOrNull(min),
        max: numberOrNull(max),
        inverse: inverse === true,
      }))
      .filter(({ id }) => id)
      .slice(0, MAX_PANELS),
    seriesBindings: isRecord(chart.seriesBindings) ? chart.seriesBindings : {},
    annotations: recordsIn(chart.annotations).map((annotation) => ({
      kind: textIn(annotation.kind),
      label: textIn(annotation.label),
      style: textIn(annotation.style),
      from: numberOrNull(annotation.from),
      to: numberOrNull(annotation.to),
      x1: numberOrNull(annotation.x1),
      y1: numberOrNull(annotation.y1),
      x2: numberOrNull(annotation.x2),
      y2: numberOrNull(annotation.y2),
    })),
    missing: coverage.flatMap(([key, covered]) =>
      isRecord(covered) && textIn(covered.unavailableReason) ? key : [],
    ),
  }
}
