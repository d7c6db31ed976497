import type { LanePlot } from '@/charts/plot'
import { LINE_GAP, outlineOf, peakLine, type Outline, type Point } from './bins'
import type { ChartFigures } from './figures'
import type { LanesView, PlacedLane } from './lanes'

/** A path in a lane; later ones are drawn over earlier ones. */
export interface LaneShape {
  d: string
  /** A theme variable */
  color: string
  /** Of the line, in pixels; a path without it is filled. */
  width?: number
  isDashed?: boolean
  opacity?: number
  /** By how many steps it is paler than `color`; the theme decides how large a step is. */
  paler?: number
  /** Its opacities at the top and at the ground */
  fades?: readonly [top: number, ground: number]
}

interface EffortStyle extends Outline {
  color: string
  isEasy: boolean
  /** Where on the axis its last effort ends */
  end: number
}

/** Efforts that look the same share their outlines, in which neighbours are joined. */
function effortStyles({ track, efforts }: ChartFigures, { along, visible }: LanesView) {
  const styles = new Map<string, EffortStyle>()
  for (const { span, intensity, isEasy } of efforts) {
    const color = intensity ? `--intensity-${intensity}` : '--metric-speed'
    const key = color + isEasy
    const style = styles.get(key) ?? { color, isEasy, usual: [], best: [], end: -1 }
    const { usual, best } = outlineOf(track.speed, track.seconds, along.values, span, visible)
    const isApart = along.values[span.from]! > style.end
    style.usual.push(...(isApart ? [LINE_GAP] : []), ...usual)
    style.best.push(...(isApart ? [LINE_GAP] : []), ...best)
    style.end = along.values[span.to]!
    styles.set(key, style)
  }
  return [...styles.values()]
}

function paceShapes(figures: ChartFigures, view: LanesView, plot: LanePlot, ground: number): LaneShape[] {
  const areaUnder = (points: readonly Point[]) =>
    plot.area(
      points.map(([x, speed]): Point => [x, figures.toPaceAxis(speed)]),
      ground,
    )
  const efforts = effortStyles(figures, view).flatMap(({ color, isEasy, usual, best }): LaneShape[] => {
    const isUneven = best.some(([, speed], point) => speed > usual[point]![1])
    const paler = Number(isEasy)
    const shape = { d: areaUnder(usual), color, paler }
    return isUneven ? [{ d: areaUnder(best), color, paler: paler + 1 }, shape] : [shape]
  })
  const levels = (view.levels ?? []).map(({ levels, color, isDashed }): LaneShape => {
    const points = levels.flatMap(({ span, value }): Point[] => [
      [view.along.values[span.from]!, value],
      [view.along.values[span.to]!, value],
      LINE_GAP,
    ])
    return { d: plot.line(points), color, width: 2, isDashed }
  })
  return [...efforts, ...levels]
}

export function laneShapes(
  figures: ChartFigures,
  view: LanesView,
  lane: PlacedLane,
  plot: LanePlot,
): LaneShape[] {
  const { series, color, wash, bounds, shades = [], breaks } = lane
  const [top, ground] = series.isInverted ? [bounds.min, bounds.max] : [bounds.max, bounds.min]
  if (series.key === 'pace') return paceShapes(figures, view, plot, ground)
  const x = view.along.values
  const points =
    series.key === 'cadence'
      ? outlineOf(series.values, figures.track.seconds, x, { from: 0, to: x.length - 1 }, view.visible).usual
      : peakLine(x, series.values, view.visible, breaks)
  const shaded = shades.map(({ windows, color, opacity }): LaneShape => {
    const tops = windows.flatMap(({ fromSecond, toSecond }): Point[] => [
      [fromSecond, top],
      [toSecond, top],
      LINE_GAP,
    ])
    return { d: plot.area(tops, ground), color, opacity }
  })
  return [
    ...shaded,
    ...(wash ? [{ d: plot.area(points, ground), color, fades: wash }] : []),
    { d: plot.line(points), color, width: 1.5 },
  ]
}
