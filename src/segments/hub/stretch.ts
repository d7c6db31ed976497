/*
 * Turns a track of latitudes and longitudes into SVG path strings that fit a fixed box. The track
 * is thinned, projected to box coordinates, and its drawn length measured piece by piece. Ticks
 * are then placed by their share of that drawn length, so they fit the line even where `metres`
 * differs from the length of the track.
 */
import { boundsOf, thinnedEvenly, type TrackPoint } from '@/maps/polyline'

/** Draws a segment's route, north up: a ring where it starts, a bar where it ends, ticks on the way. */

export const STRETCH_BOX = { width: 350, height: 132 }
type Point = readonly [x: number, y: number]
const pathOf = (points: readonly Point[]) =>
  `M${points.map(([x, y]) => `${x.toFixed(1)} ${y.toFixed(1)}`).join('L')}`

const MARGIN = 12
const TICK = 8
const BAR = 13
const MAX_POINTS = 300
/** Metres between two ticks; the longer the stretch, the larger the step. */
const STEPS = [100, 500, 1000, 5000]
const MAX_TICKS = 12

function pointsOf(track: readonly TrackPoint[]): Point[] {
  const [south, west, north, east] = boundsOf(track)
  // A degree of longitude covers less ground away from the equator: at 60° north its width is
  // halved. Without this factor routes would look stretched sideways.
  const narrowing = Math.cos(((south + north) / 2) * (Math.PI / 180))
  const [across, down] = [(east - west) * narrowing, north - south]
  const room = { width: STRETCH_BOX.width - 2 * MARGIN, height: STRETCH_BOX.height - 2 * MARGIN }
  // One scale for both directions keeps the shape. The tiny minimum avoids dividing by zero for a
  // route due north or east, where the other direction then decides.
  const scale = Math.min(room.width / Math.max(across, 1e-9), room.height / Math.max(down, 1e-9))
  const left = (STRETCH_BOX.width - across * scale) / 2
  const top = (STRETCH_BOX.height - down * scale) / 2
  return track.map(([latitude, longitude]) => [
    left + (longitude - west) * narrowing * scale,
    top + (north - latitude) * scale,
  ])
}

/** A line across the route, at right angles */
function barAcross([x, y]: Point, [fromX, fromY]: Point, half: number): string {
  // Two equal points give a bar without length instead of NaN in the path.
  const length = Math.hypot(x - fromX, y - fromY) || 1
  const [right, down] = [((fromY - y) / length) * half, ((x - fromX) / length) * half]
  return pathOf([
    [x - right, y - down],
    [x + right, y + down],
  ])
}

/** Null for fewer than two points */
export function drawStretch(track: readonly TrackPoint[], metres: number) {
  if (track.length < 2) return null
  const points = pointsOf(thinnedEvenly([...track], MAX_POINTS))
  const lengths = points.map((point, at) =>
    at ? Math.hypot(point[0] - points[at - 1]![0], point[1] - points[at - 1]![1]) : 0,
  )
  const whole = lengths.reduce((sum, length) => sum + length, 0)
  // 1000 m takes steps of 100 (10 ticks at most), while 1500 m would need 15 and so takes 500.
  const step = STEPS.find((one) => metres / one <= MAX_TICKS) ?? 10_000
  const ticks: string[] = []
  let [at, before] = [1, 0]
  // A tick less than a quarter step before the end is left out, since it would crowd the end bar:
  // 1020 m gets none at 1000.
  for (let tick = step; tick < metres - step / 4; tick += step) {
    const wanted = (whole * tick) / metres
    // `at` and `before` carry over between ticks, as `wanted` only grows. Stopping at the last
    // piece keeps `points[at]` defined despite rounding.
    while (at < points.length - 1 && before + lengths[at]! < wanted) before += lengths[at++]!
    const [from, to] = [points[at - 1]!, points[at]!]
    const share = lengths[at] ? (wanted - before) / lengths[at]! : 0
    ticks.push(
      barAcross([from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share], from, TICK),
    )
  }
  return {
    line: pathOf(points),
    ticks: ticks.join(''),
    start: points[0]!,
    end: barAcross(points.at(-1)!, points.at(-2)!, BAR),
  }
}
