import { ticksWithin } from '@/charts/plot/scale'
import type { Along } from './along'
import type { Bounds } from '@/charts/axis-range'
import type { PaceLevel } from './figures'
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
