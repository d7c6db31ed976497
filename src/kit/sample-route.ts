/*
 * Turns a closed ring of corners into a smooth track by drawing one curve per corner. The 11
 * corners give 132 points, and the first is repeated at the end to close the loop.
 */
import type { TrackPoint } from '@/maps/polyline'

/** Along a river and back over the other bank, begun on the bridge */
const CORNERS: readonly TrackPoint[] = [
  [31.2052, 121.4671],
  [31.2036, 121.4598],
  [31.1988, 121.4555],
  [31.2075, 121.4532],
  [31.2128, 121.4588],
  [31.2151, 121.4664],
  [31.2203, 121.4721],
  [31.2242, 121.4808],
  [31.2181, 121.4846],
  [31.2122, 121.4793],
  [31.2071, 121.4741],
]
const STEPS = 12

/** Corners are run round. */
export const SAMPLE_ROUTE: TrackPoint[] = CORNERS.flatMap((corner, place) => {
  // `at(-1)` wraps round to the last corner, as the remainder below does to the first.
  const before = CORNERS.at(place - 1)!
  const after = CORNERS[(place + 1) % CORNERS.length]!
  const at = (axis: 0 | 1, way: number) => {
    const [from, to] = [(before[axis] + corner[axis]) / 2, (corner[axis] + after[axis]) / 2]
    // A quadratic Bézier curve between the midpoints of the two sides, pulled towards the corner.
    // `way` stops at 11/12, since the next curve begins at the end point.
    return (1 - way) ** 2 * from + 2 * way * (1 - way) * corner[axis] + way ** 2 * to
  }
  return Array.from({ length: STEPS }, (_, step): TrackPoint => [at(0, step / STEPS), at(1, step / STEPS)])
})
SAMPLE_ROUTE.push(SAMPLE_ROUTE[0]!)
