/*
 * Builds the markers for the map: the two ends of the track, the lap numbers and the labels of
 * coloured sections. Laps and labels sit at the middle sample of their span, and a span without a
 * position there gets no marker.
 */
import type { MapMarker } from '@/maps/panel/map'
import { trackPoint, trackStartEnd } from '@/maps/track-points'
import type { LapRecord } from '@/training/zones/segmentation'
import { lapSpans } from '../chart/levels'
import type { ActivityTrack, SampleSpan } from '@/training/track'
import type { RouteSection } from './sections'

const MAX_LABELS = 12
/** If there are more laps, the map doesn't number them, because nobody could tell the numbers apart. */
export const MAX_LAPS = 40

/** At most `most` of them, evenly spread */
export function pickEvenly<T>(all: readonly T[], most: number): T[] {
  // Rounding up keeps the result within the limit: 30 items with a limit of 12 give a step of 3
  // and ten items, starting half a step in, at index 1.
  const step = Math.max(1, Math.ceil(all.length / most))
  return all.filter((_, index) => index % step === step >> 1)
}

function markAt(
  track: ActivityTrack,
  { from, to }: SampleSpan,
  mark: Omit<MapMarker, 'position'>,
): MapMarker[] {
  const position = trackPoint(track, (from + to) >> 1)
  return position ? [{ position, ...mark }] : []
}

export function endMarks(track: ActivityTrack): MapMarker[] {
  const { start, end } = trackStartEnd(track)
  return start && end
    ? [
        { position: start, kind: 'start' },
        { position: end, kind: 'end' },
      ]
    : []
}

export function lapMarks(track: ActivityTrack, laps: readonly LapRecord[]): MapMarker[] {
  if (laps.length > MAX_LAPS) return []
  // The number is the index before laps without a span are dropped, so the later laps keep their
  // own numbers.
  return lapSpans(laps, track).flatMap((span, index) =>
    span ? markAt(track, span, { kind: 'lap', label: String(index + 1) }) : [],
  )
}

export function labelMarks(track: ActivityTrack, sections: readonly RouteSection[]): MapMarker[] {
  // Filtered before thinning out, so that sections without a label don't use up places.
  const labelled = sections.filter(({ label }) => label)
  return pickEvenly(labelled, MAX_LABELS).flatMap(({ span, label, color }) =>
    markAt(track, span, { kind: 'label', label, color: `var(${color})` }),
  )
}
