import { haversineMeters } from '@/maps/distance'
import type { TrackPoint } from '@/maps/polyline'

/** Simple calculations with tracks. The service finds out who has run a segment. */

/** Kilometres from the start to each point, scaled so that the last one equals `totalKm`, if that is given */
export function cumulativeKmScaled(track: readonly TrackPoint[], totalKm?: number | null): number[] {
  let km = 0
  const marks = track.map((point, index) =>
    index ? (km += haversineMeters(track[index - 1]!, point) / 1000) : 0,
  )
  const scale = km > 0 && totalKm && totalKm > 0 ? totalKm / km : 1
  return marks.map((mark) => mark * scale)
}

const SHORTEST_LAP_KM = 0.3

/** The distance, at least 300 m, at which the track is back at its start; null if there is none */
export function loopLengthKm(
  track: readonly TrackPoint[],
  totalKm?: number | null,
  toleranceMetres = 40,
): number | null {
  if (track.length < 4) return null
  const marks = cumulativeKmScaled(track, totalKm)
  const end = track.findIndex(
    (point, index) =>
      index > 0 && marks[index]! >= SHORTEST_LAP_KM && haversineMeters(track[0]!, point) <= toleranceMetres,
  )
  return end < 0 ? null : Math.round(marks[end]! * 100) / 100
}

const ROUNDING = 1e-6

export function sliceTrackByKm(
  track: readonly TrackPoint[],
  totalKm: number | null | undefined,
  from: number,
  to: number,
): TrackPoint[] {
  const marks = cumulativeKmScaled(track, totalKm)
  return track.filter((_, index) => marks[index]! >= from - ROUNDING && marks[index]! <= to + ROUNDING)
}

/** How much two tracks share, 0 to 1. A short track that is part of a long one shares little with it. */
export function trackOverlapRatio(
  one: readonly TrackPoint[],
  other: readonly TrackPoint[],
  toleranceMetres = 35,
): number {
  if (!one.length || !other.length) return 0
  const shareNear = (track: readonly TrackPoint[], next: readonly TrackPoint[]) =>
    track.filter((point) => next.some((near) => haversineMeters(point, near) <= toleranceMetres)).length /
    track.length
  return Math.min(shareNear(one, other), shareNear(other, one))
}

/** Infinity for a track without points */
export const nearestPointDistanceKm = (position: TrackPoint, track: readonly TrackPoint[]): number =>
  track.reduce((least, point) => Math.min(least, haversineMeters(position, point) / 1000), Infinity)
