import { onAccountChange } from '@/lib/session'
import type { LngLatPoint } from '@/maps/coordinates'
import { haversineMeters } from '@/maps/distance'
import { decodePolyline, type TrackPoint } from '@/maps/polyline'

/** Caches decoded routes, so that a map gets the same array again and needn't prepare it anew. */

interface Track {
  points: readonly TrackPoint[]
  onMap: LngLatPoint[]
}

const MAX_TRACKS = 500
const tracks = new Map<string, Track>()
onAccountChange(() => tracks.clear())

export function drawnTrackOf(polyline: string | null | undefined): Track {
  const known = tracks.get(polyline ?? '')
  if (known) return known
  const points = decodePolyline(polyline)
  const track = { points, onMap: points.map(([latitude, longitude]): LngLatPoint => [longitude, latitude]) }
  if (tracks.size >= MAX_TRACKS) tracks.delete(tracks.keys().next().value!)
  tracks.set(polyline ?? '', track)
  return track
}

const STEP_METRES = 20

/** Adds points, so that they are at most 20 m apart: long runs only have one every few hundred metres. */
export function interpolateTrack(track: readonly TrackPoint[]): TrackPoint[] {
  return track.flatMap((point, index): TrackPoint[] => {
    const before = track[index - 1]
    if (!before) return [point]
    const steps = Math.max(1, Math.ceil(haversineMeters(before, point) / STEP_METRES))
    return Array.from({ length: steps }, (_, step): TrackPoint => {
      const share = (step + 1) / steps
      return [before[0] + (point[0] - before[0]) * share, before[1] + (point[1] - before[1]) * share]
    })
  })
}
