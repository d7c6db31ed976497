import { clamp } from '@/lib/checks'
import { hidesMap } from '@/lib/host/review'
import { onAccountChange } from '@/lib/session'
import { boundsOf, decodePolyline, thinnedEvenly, type TrackPoint } from './polyline'

/** How far a simplified line may be off, as a share of the route's extent: less than a pixel in a drawing of 300 pixels */
const TOLERANCE = 1 / 400
const MAX_POINTS = 500
const MAX_OUTLINES = 500

/** Cached, because long lists remove rows that are off the screen and soon show them again. */
const outlines = new Map<string, TrackPoint[]>()
onAccountChange(() => outlines.clear())

/** Outlines whose drawing animation has been shown; it isn't repeated when their row returns. */
export const animatedOutlines = new WeakSet<TrackPoint[]>()

/** A route with just the points that a small drawing needs; none if the viewer mustn't see where somebody ran */
export function routeOutline(polyline: string | null): TrackPoint[] {
  if (!polyline || hidesMap()) return []
  let outline = outlines.get(polyline)
  if (!outline) {
    outline = simplify(thinnedEvenly(decodePolyline(polyline), MAX_POINTS))
    if (outlines.size >= MAX_OUTLINES) outlines.delete(outlines.keys().next().value!)
    outlines.set(polyline, outline)
  }
  return outline
}

/**
 * The Douglas–Peucker algorithm: keeps the ends and, again and again, the point that is farthest from the line between
 * two kept ones, if it is too far off.
 */
function simplify(track: TrackPoint[]): TrackPoint[] {
  if (track.length < 3) return track
  const [south, west, north, east] = boundsOf(track)
  const narrowing = Math.cos(((south + north) / 2) * (Math.PI / 180))
  const tolerance = Math.max(north - south, (east - west) * narrowing) * TOLERANCE
  const x = track.map(([, longitude]) => longitude * narrowing)
  const y = track.map(([latitude]) => latitude)

  const kept = [track[0]!]
  const keepBetween = (from: number, to: number) => {
    const wayX = x[to]! - x[from]!
    const wayY = y[to]! - y[from]!
    const wayLength = wayX ** 2 + wayY ** 2
    let farthest = from
    let most = tolerance ** 2
    for (let at = from + 1; at < to; at++) {
      const offX = x[at]! - x[from]!
      const offY = y[at]! - y[from]!
      const along = wayLength && clamp((offX * wayX + offY * wayY) / wayLength, 0, 1)
      const off = (offX - along * wayX) ** 2 + (offY - along * wayY) ** 2
      if (off > most) [farthest, most] = [at, off]
    }
    if (farthest > from) {
      keepBetween(from, farthest)
      keepBetween(farthest, to)
    } else kept.push(track[to]!)
  }
  keepBetween(0, track.length - 1)
  return kept
}
