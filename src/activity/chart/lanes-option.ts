import { areaGradient, type ChartInk, type ChartOption, type LineSeriesOption } from '@/charts'
import { ticksWithin } from '@/charts/plot/scale'
import type { Along } from './along'
import type { Bounds } from '@/charts/axis-range'
import { BREAK, outlineOf, peakLine, type Outline, type Point } from './bins'
import type { ChartFigures, PaceLevel } from './figures'
import type { Series } from './series'

/** The lanes of an activity over one another, small on its page and large when opened. Its labels are the page's. */

export interface Lane {
  series: Series
  bounds: Bounds
  /** In pixels */
  height: number
  /** The line's colour, a theme variable. The pace stands in the colours of its efforts instead. */
  color: string
  /** How much of the colour lies below the line, from its top to the ground */
  wash?: [top: number, ground: number]
  /** Stretches that read otherwise than the rest, in seconds since the start */
  shades?: readonly Shade[]
  /** Else the line runs on where nothing was read. */
  breaks?: boolean
}

interface Shade {
  windows: readonly { fromSecond: number; toSecond: number }[]
  color: string
  opacity: number
}

export interface PlacedLane extends Lane {
  top: number
  /** At the hairlines */
  ticks: number[]
}

export interface LanesView {
  lanes: readonly PlacedLane[]
  along: Along
  visible: Bounds
  /** Vertical lines, such as the ends of laps */
  marks?: readonly { value: number; name: string }[]
  /** Horizontal lines in the lane of the pace */
  levels?: readonly { name: string; levels: readonly PaceLevel[]; color: string; isDashed?: boolean }[]
}

const PIXELS_APART = 22
/** A label at the edge would touch the next lane's. */
const FROM_EDGE = 8

/** One below the other; `above` is the room over the first lane, `between` that over each other. */
export function stackLanes(lanes: readonly Lane[], above: number, between: number): PlacedLane[] {
  let ground = above - between
  return lanes.map((lane) => {
    const { series, bounds, height } = lane
    const top = ground + between
    ground = top + height
    const pixel = (bounds.max - bounds.min) / height
    const inside = { min: bounds.min + FROM_EDGE * pixel, max: bounds.max - FROM_EDGE * pixel }
    return { ...lane, top, ticks: ticksWithin(inside, series.steps, PIXELS_APART * pixel) }
  })
}

/** How far below the lane's top a value lies, in pixels */
export function heightIn({ height, bounds, series }: Lane, value: number): number {
  const share = (value - bounds.min) / (bounds.max - bounds.min)
  return height * (series.isInverted ? share : 1 - share)
}

interface EffortStyle extends Outline {
  color: string
  opacity: number
  /** How far along it is drawn */
  end: number
}

/** One shape for each colour: neighbours of the same effort join. */
function effortShapes({ track, efforts }: ChartFigures, { along, visible }: LanesView, ink: ChartInk) {
  const styles = new Map<string, EffortStyle>()
  for (const { span, intensity, isEasy } of efforts) {
    const color = intensity ? `--intensity-${intensity}` : '--metric-speed'
    const key = color + isEasy
    const style = styles.get(key) ?? { color, opacity: isEasy ? ink.wash : 1, usual: [], best: [], end: -1 }
    const { usual, best } = outlineOf(track.speed, track.seconds, along.values, span, visible)
    const isApart = along.values[span.from]! > style.end
    style.usual.push(...(isApart ? [BREAK] : []), ...usual)
    style.best.push(...(isApart ? [BREAK] : []), ...best)
    style.end = along.values[span.to]!
    styles.set(key, style)
  }
  return [...styles.values()]
}

const line: LineSeriesOption = {
  type: 'line',
  showSymbol: false,
  silent: true,
  emphasis: { disabled: true },
}

function laneSeries(
  figures: ChartFigures,
  view: LanesView,
  place: number,
  ink: ChartInk,
): LineSeriesOption[] {
  const { series, color, wash, bounds, shades = [], breaks } = view.lanes[place]!
  const axes = { xAxisIndex: place, yAxisIndex: place }
  const area = (data: Point[], color: string, opacity: number): LineSeriesOption => ({
    ...line,
    ...axes,
    data,
    lineStyle: { width: 0 },
    areaStyle: { color: ink.color(color), opacity, origin: series.isInverted ? 'end' : 'start' },
  })
  if (series.key !== 'pace') {
    const x = view.along.values
    const whole = { from: 0, to: x.length - 1 }
    const [topAlpha, bottomAlpha] = wash ?? [0, 0]
    const areaStyle = { color: areaGradient(ink.color(color), { topAlpha, bottomAlpha }) }
    const data =
      series.key === 'cadence'
        ? outlineOf(series.values, figures.track.seconds, x, whole, view.visible).usual
        : peakLine(x, series.values, view.visible, breaks)
    const shaded = shades.map(({ windows, color, opacity }) => {
      const tops = windows.flatMap(({ fromSecond, toSecond }): Point[] => [
        [fromSecond, bounds.max],
        [toSecond, bounds.max],
        BREAK,
      ])
      return area(tops, color, opacity)
    })
    const drawn = { ...line, ...axes, data, lineStyle: { width: 1.5, color: ink.color(color) }, areaStyle }
    return [...shaded, drawn]
  }
  const standing = (points: Point[], color: string, opacity: number) =>
    area(
      points.map(([x, speed]) => [x, figures.toPaceAxis(speed)]),
      color,
      opacity,
    )
  const efforts = effortShapes(figures, view, ink).flatMap(({ color, opacity, usual, best }) => {
    const isUneven = best.some(([, speed], point) => speed > usual[point]![1])
    const shape = standing(usual, color, opacity)
    return isUneven ? [standing(best, color, opacity * ink.wash), shape] : [shape]
  })
  const levels = (view.levels ?? []).map(({ levels, color, isDashed }): LineSeriesOption => ({
    ...line,
    ...axes,
    data: levels.flatMap(({ span, value }) => [
      [view.along.values[span.from]!, value],
      [view.along.values[span.to]!, value],
      BREAK,
    ]),
    lineStyle: { width: 2, color: ink.color(color), type: isDashed ? 'dashed' : 'solid' },
  }))
  return [...efforts, ...levels]
}

export function lanesOption(figures: ChartFigures, view: LanesView, ink: ChartInk): ChartOption {
  const { lanes, visible, marks = [] } = view
  const hairline = { color: ink.color('--border') }
  const bare = { type: 'value' as const, axisLabel: { show: false } }
  return {
    animation: false,
    grid: lanes.map(({ top, height }) => ({ left: 0, right: 0, top, height, outerBoundsMode: 'none' })),
    xAxis: lanes.map((_, place) => ({
      ...bare,
      ...visible,
      gridIndex: place,
      axisLine: { onZero: false, lineStyle: { color: ink.color('--foreground') } },
      axisTick: { show: false, customValues: marks.map(({ value }) => value) },
      splitLine: { lineStyle: { ...hairline, type: 'dashed' } },
    })),
    yAxis: lanes.map(({ series, bounds, ticks }, place) => ({
      ...bare,
      ...bounds,
      gridIndex: place,
      inverse: series.isInverted,
      axisLine: { show: false },
      axisTick: { show: false, customValues: [...ticks] },
      splitLine: { lineStyle: hairline },
    })),
    series: lanes.flatMap((_, place) => laneSeries(figures, view, place, ink)),
  }
}
