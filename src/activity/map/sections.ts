import type { LngLatPoint } from '@/maps/coordinates'
import { trackSliceCoordinates } from '@/maps/track-points'
import type { SlopeSpan } from '../chart/slopes'
import type { ActivityTrack, SampleSpan } from '@/training/track'

/** A stretch of the route in one colour, with all that is said about it. */
export interface RouteSection {
  span: SampleSpan
  route: LngLatPoint[]
  /** A theme variable */
  color: string
  /** A work interval; only set if the route is coloured by structure */
  isWork?: boolean
  /** On the map, beside the line */
  label?: string
  /** Shown while the runner points at the section: 配速 4'10/公里 */
  reading: string
  /** The heading of its figures: 第 4 组 */
  title: string
  /** The value that its colour stands for, shown after the other figures */
  value?: string
  slope?: SlopeSpan
}

export interface Legend {
  /** A row of colours, with a text at each end */
  scale?: { from: string; colors: readonly string[]; to: string }
  names?: readonly { name: string; color: string }[]
  note?: string
}

/** One way to colour a route. */
export interface Colouring {
  key: 'structure' | 'intensity' | 'pace' | 'heartRate' | 'grade'
  name: string
  /** Why this activity can't be coloured in this way; null if it can */
  missing: string | null
  legend: () => Legend
  sections: () => RouteSection[]
  /** What the labels beside the line are */
  labels: string
}

/** The stretches that have a line on the map, each with that line, and with its index unless it already has one */
export const withRoutes = <Stretch extends { span: SampleSpan }>(
  track: ActivityTrack,
  stretches: readonly Stretch[],
) =>
  stretches.flatMap((stretch, index) => {
    const route = trackSliceCoordinates(track, stretch.span)
    return route.length ? [{ index, ...stretch, route }] : []
  })

export const percentageText = (known: number, count: number) => `${Math.round((known / count) * 100)}%`
