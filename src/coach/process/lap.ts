/** The track of the coach's emblem, drawn in a view box of 64 by 40, and the path of his bird around it */

export const LANE_OUTLINE = 'M32 7H44a13 13 0 0 1 0 26H20a13 13 0 0 1 0-26H32'
/** The outline of the bird at the start, above the finishing line */
export const BIRD_OUTLINE =
  'M18 3.5 24.6-.6C25-5 28.2-7.4 32-7.2 33-10 36-11.6 38.8-10.6 40.6-10 41.6-8.6 41.9-7L47-5.2 41.8-3.6C41.2 2 37.5 5.6 32.2 5.6 29 5.6 26.4 4.6 24.8 2.6Z'

const [WIDTH, HEIGHT] = [64, 40]
const START = [32, 7] as const
/** The point of the bird that runs along the lane */
const FEET = [32, 5] as const
const [RADIUS, MIDDLE] = [13, 20]
const [LEFT, RIGHT] = [20, 44]
/** The number of straight pieces in half a circle */
const BEND = 10

/** The points of a bend from one end to the other, beginning at `from` degrees */
const bend = (x: number, from: number) =>
  Array.from({ length: BEND + 1 }, (_, index) => {
    const angle = ((from + (index * 180) / BEND) * Math.PI) / 180
    return [x + RADIUS * Math.cos(angle), MIDDLE + RADIUS * Math.sin(angle)] as const
  })

const points = [START, ...bend(RIGHT, -90), ...bend(LEFT, 90), START]
const distances = points.map(([x, y], at) => {
  const [beforeX, beforeY] = points[Math.max(0, at - 1)]!
  return Math.hypot(x - beforeX, y - beforeY)
})
const lap = distances.reduce((sum, distance) => sum + distance, 0)

/** In percent of the bird's own SVG, so that the path fits at any size */
const to = ([x, y]: readonly [number, number]) =>
  `translate(${(((x - FEET[0]) / WIDTH) * 100).toFixed(2)}%, ${(((y - FEET[1]) / HEIGHT) * 100).toFixed(2)}%)`
export const START_TRANSFORM = to(START)

/** Once around at an even pace */
export const LAP_KEYFRAMES: Keyframe[] = points.map((point, at) => ({
  offset: Math.min(1, distances.slice(0, at + 1).reduce((sum, distance) => sum + distance, 0) / lap),
  transform: to(point),
}))
