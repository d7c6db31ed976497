import { intensityColor, zoneIntensityClass, type LoadProfile } from '@/training/zones/anchors'
import type { Effort } from '../chart/efforts'
import type { KmSplit } from '../model/km-splits'
import { stretchZoneOf } from '@/training/activity/pace-bars'
import type { SampleSpan } from '@/training/track'

/** A part of the route on the map, in the colour of its intensity; without `color`, in the map's usual one */
export interface RoutePiece {
  span: SampleSpan
  color?: string
  /** Pixels */
  weight: number
}

const WORK_WEIGHT = 8
const PLAIN_WEIGHT = 5

export const effortPieces = (efforts: readonly Effort[]): RoutePiece[] =>
  efforts.map(({ span, intensity, isEasy }) => ({
    span,
    color: intensity ? intensityColor(intensity) : undefined,
    weight: isEasy ? PLAIN_WEIGHT : WORK_WEIGHT,
  }))

/** Neighbours share a sample, so that the line has no gaps. */
export function kilometrePieces(
  splits: readonly KmSplit[],
  lastSample: number,
  profile: LoadProfile | null | undefined,
): RoutePiece[] {
  const pieces = splits.map(({ seconds, fromIndex, toIndex }, index): RoutePiece => {
    const zone = stretchZoneOf(seconds, profile)
    return {
      span: { from: index ? fromIndex : 0, to: toIndex },
      color: zone ? intensityColor(zoneIntensityClass(zone)) : undefined,
      weight: PLAIN_WEIGHT,
    }
  })
  const rest = { span: { from: splits.at(-1)?.toIndex ?? 0, to: lastSample }, weight: PLAIN_WEIGHT }
  return rest.span.to > rest.span.from ? [...pieces, rest] : pieces
}

/** Cuts out the selected part as a piece of its own, the last in the list. */
export function withSelection(pieces: readonly RoutePiece[], selected: SampleSpan): RoutePiece[] {
  const around = pieces
    .flatMap(({ span: { from, to }, ...look }) => [
      { ...look, span: { from, to: Math.min(to, selected.from) } },
      { ...look, span: { from: Math.max(from, selected.to), to } },
    ])
    .filter(({ span }) => span.to > span.from)
  const middle = (selected.from + selected.to) / 2
  const covering = pieces.find(({ span }) => span.from <= middle && middle <= span.to)
  return [...around, { weight: PLAIN_WEIGHT, ...covering, span: selected }]
}
