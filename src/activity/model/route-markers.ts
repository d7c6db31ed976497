/*
 * Places markers for the start, the end and the kilometres on a recorded route. The step between
 * kilometres follows from the total distance, then one pass over the samples puts each marker at
 * the first placed sample at or beyond its mark.
 */
import type { MapMarker } from '@/maps/panel/map'
import { trackPoint } from '@/maps/track-points'
import type { ActivityTrack } from '@/training/track'

const MAX_MARKERS = 24
const LONG_STEPS = [5, 10, 20, 50]
const NEAR_FINISH_M = 500

/** Kilometres from one marker to the next */
export function kmMarkerStep(totalKm: number): number {
  if (totalKm <= MAX_MARKERS) return 1
  return LONG_STEPS.find((step) => Math.floor(totalKm / step) <= MAX_MARKERS) ?? 100
}

/** The start, the end, and a marker every `kmMarkerStep` kilometres, except close to the finish */
export function routeKmMarkers(track: ActivityTrack): MapMarker[] {
  // The two searches below have no bound of their own and rely on at least one sample having a
  // position.
  if (!track.has.position) return []
  const { distance, longitude, count } = track
  const isPlaced = (index: number) => !Number.isNaN(longitude[index]!)
  let [first, last] = [0, count - 1]
  while (!isPlaced(first)) first += 1
  while (!isPlaced(last)) last -= 1
  // The comparison passes over NaN distances, which `Math.max` would spread to the result.
  const total = distance.subarray(0, last + 1).reduce((most, metres) => (metres > most ? metres : most), 0)
  const step = kmMarkerStep(total / 1000)

  const markers: MapMarker[] = [
    { position: trackPoint(track, first)!, kind: 'start' },
    { position: trackPoint(track, last)!, kind: 'end' },
  ]
  let passed = 0
  for (let index = first; index <= last; index += 1) {
    const metres = distance[index]!
    if (!(metres >= (passed + step) * 1000) || !isPlaced(index)) continue
    // Rounding down to the latest mark skips those inside a gap.
    passed = Math.floor(metres / 1000 / step) * step
    if (total - passed * 1000 < NEAR_FINISH_M) break
    markers.push({ position: trackPoint(track, index)!, kind: 'km', label: String(passed) })
  }
  return markers
}
