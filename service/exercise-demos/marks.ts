import { ball } from './outline.ts'
import { add, cross, pointBetween, rotate, scale, subtract, unitVector, type Vec } from './space.ts'
import { ballsAlong, type Thing } from './things.ts'

/** An arrow that shows where a movement goes */
export function arrow(...points: Vec[]): Thing {
  const [before, tip] = points.slice(-2) as [Vec, Vec]
  const way = unitVector(subtract(tip, before))
  const aside = unitVector(cross(way, Math.abs(way[1]) > 0.9 ? [1, 0, 0] : [0, 1, 0]))
  const neck = subtract(tip, scale(way, 0.1))
  const rim = Array.from({ length: 8 }, (_, index) =>
    ball(add(neck, scale(rotate(aside, way, index * 45), 0.045)), 0.004),
  )
  return () => [
    { rings: ballsAlong([...points.slice(0, -1), neck], 0.011), tone: 'pen', layer: 'before' },
    { rings: [[ball(tip, 0.004), ...rim]], tone: 'pen', layer: 'before' },
  ]
}

/** The path of a leap. Its top is `high` metres above the straight line. */
export const leapPath = (from: Vec, to: Vec, high: number): Vec[] =>
  Array.from({ length: 10 }, (_, index) => {
    const share = index / 9
    return add(pointBetween(from, to, share), [0, high * 4 * share * (1 - share), 0])
  })

/** The path of several equal leaps, along the figure's right side */
export const leapsPath = (from: number, each: number, high: number, count: number): Vec[] =>
  Array.from({ length: count }, (_, index) => {
    const start = from + index * each
    return leapPath([start, 0.03, 0.3], [start + each, 0.03, 0.3], high)
  }).flat()
