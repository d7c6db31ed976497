import { ticksWithin } from '@/charts/plot/scale'
import type { HorizontalAxis } from './along'
import type { Bounds } from '@/charts/axis-range'
import type { PaceLevel } from './figures'
import type { Series } from './series'

/**
 * The lanes of an activity's chart, small on its page and large when opened. Their labels are HTML, not part of the
 * drawing.
 */

export interface Lane {
  series: Series
  bounds: Bounds
  /** In pixels */
  height: number
  /** Of the line, a theme variable. The pace is drawn in the colours of its efforts instead. */
  color: string
  /** The opacity of the area below the line, at the top and at the ground */
  wash?: [top: number, ground: number]
  /** Parts with another background, such as a doubtful heart rate, in seconds since the start */
  shades?: readonly Shade[]
  /** Missing values leave gaps in the line instead of being bridged. */
  breaks?: boolean
}

interface Shade {
  windows: readonly { fromSecond: number; toSecond: number }[]
  color: string
  opacity: number
}

export interface PlacedLane extends Lane {
  top: number
  /** The values that have a hairline and a label */
  ticks: number[]
}

export interface LanesView {
  lanes: readonly PlacedLane[]
  along: HorizontalAxis
  visible: Bounds
  /** Vertical lines at the ends of laps */
  marks?: readonly { value: number; name: string }[]
  /** Horizontal lines in the lane of the pace */
  levels?: readonly { name: string; levels: readonly PaceLevel[]; color: string; isDashed?: boolean }[]
}

const PIXELS_APART = 22
/** A label nearer to the lane's edge could touch the line of text above a lane. */
const FROM_EDGE = 8

/** In pixels: `above` is the space above the first lane, `between` that between two lanes. */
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
export function pixelsFromTop({ height, bounds, series }: Lane, value: number): number {
  const share = (value - bounds.min) / (bounds.max - bounds.min)
  return height * (series.isInverted ? share : 1 - share)
}
