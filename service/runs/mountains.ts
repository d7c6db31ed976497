import type { Point } from './city.ts'

/** West of the city are mountains. One long trail leads around them, over nine passes. */

const CENTRE: Point = [-17_500, 9_800]
const POINTS = 1500

const turn = (place: number) => (2 * Math.PI * place) / POINTS

/** A sum of sine waves, so that the trail ends where it began */
const bend = (angle: number) =>
  1 +
  0.17 * Math.sin(3 * angle + 0.8) +
  0.08 * Math.sin(7 * angle + 2.1) +
  0.028 * Math.sin(23 * angle) +
  0.012 * Math.sin(61 * angle + 1.4)

export const ridgeTrail: Point[] = Array.from({ length: POINTS + 1 }, (_, place) => {
  const angle = turn(place) - 0.6
  const radius = 9_600 * bend(angle)
  return [CENTRE[0] + radius * Math.cos(angle), CENTRE[1] + 0.78 * radius * Math.sin(angle)]
})

/** Metres above sea level */
export const ridgeHeights = Array.from({ length: POINTS + 1 }, (_, place) => {
  const angle = turn(place)
  const rise = 0.5 - 0.5 * Math.cos(angle)
  const passes = 210 * (0.5 - 0.5 * Math.cos(9 * angle)) * (0.55 + 0.45 * Math.sin(2 * angle + 0.5) ** 2)
  return 180 + 640 * rise + passes + 14 * Math.sin(37 * angle)
})
