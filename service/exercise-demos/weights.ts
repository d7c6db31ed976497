/*
 * Builds the weights for exercise demos out of small balls grouped in rings, placed relative to
 * the joints of a posed figure. The exported things pick a grip, the midpoint of both grips or a
 * body point, and the helpers return the shapes around it. Nothing is kept between calls, so a
 * weight follows whatever pose it is given.
 */
import { ball, type Ball } from './outline.ts'
import { add, cosOfDegrees, inFrame, pointBetween, scale, sinOfDegrees, type Vec } from './space.ts'
import { ballsAlong, type Shape, type Thing } from './things.ts'

/**
 * 24 balls at steps of 15 degrees close the circle (24 × 15 = 360), so the count and the step must
 * change together. The circle keeps the z of `middle`, which puts it at right angles to the bar.
 */
const disc = (middle: Vec, size: number): Ball[] =>
  Array.from({ length: 24 }, (_, index) =>
    ball(add(middle, [size * cosOfDegrees(index * 15), size * sinOfDegrees(index * 15), 0]), 0.018),
  )

const barAt = (middle: Vec): Shape[] => {
  // `side` is -1 or 1 and mirrors the offset along z: `end(-1, 0.5)` is at z - 0.5, `end(1)` at z
  // + 0.6.
  const end = (side: number, out = 0.6): Vec => add(middle, [0, 0, out * side])
  const plates = (side: number): Shape[] => [
    { rings: [disc(end(side, 0.5), 0.17)], tone: 'iron' },
    { rings: ballsAlong([end(side, 0.5), end(side)], 0.024), tone: 'steel' },
  ]
  return [...plates(-1), { rings: ballsAlong([end(-1), end(1)], 0.014), tone: 'steel' }, ...plates(1)]
}

/** A barbell in both hands. */
export const barbell: Thing = ({ arms: [right, left] }) => barAt(pointBetween(right.grip, left.grip))
/** A barbell across the shoulders. */
export const barOnBack: Thing = ({ neck, chest }) => barAt(add(neck, inFrame(chest, [-0.08, -0.03, 0])))
/** A barbell across the hips. */
export const barOnHips: Thing = ({ hips, pelvis }) => barAt(add(hips, inFrame(pelvis, [0.13, 0.02, 0])))

const dumbbellAt = (grip: Vec, way: Vec = [1, 0, 0]): Shape[] => {
  // `way` must have length 1 for `out` to be a true distance from the grip.
  const part = (out: number, size: number): Ball[] => [ball(add(grip, scale(way, out)), size)]
  const rings = [part(-0.11, 0.045), part(-0.072, 0.045), part(-0.066, 0.016), part(0.066, 0.016)]
  return [{ rings: [...rings, part(0.072, 0.045), part(0.11, 0.045)], tone: 'iron' }]
}
export const dumbbells: Thing = ({ arms }) => arms.flatMap(({ grip }) => dumbbellAt(grip))
export const dumbbellsAcross: Thing = ({ arms }) => arms.flatMap(({ grip }) => dumbbellAt(grip, [0, 0, 1]))
export const dumbbellIn =
  (index: 0 | 1): Thing =>
  ({ arms }) =>
    dumbbellAt(arms[index].grip)

const kettlebellAt = (grip: Vec, way: Vec): Shape[] => {
  // `aside` runs along x whatever `way` is, so a `way` along x would flatten the handle into a
  // line.
  const part = (out: number, aside: number, size: number): Ball[] => [
    ball(add(grip, scale(way, out), [aside, 0, 0]), size),
  ]
  const handle = [
    part(0.1, -0.06, 0.016),
    part(0, -0.045, 0.016),
    part(0, 0.045, 0.016),
    part(0.1, 0.06, 0.016),
  ]
  return [{ rings: [...handle, part(0.13, 0.01, 0.085), part(0.15, 0, 0.085)], tone: 'iron' }]
}
const down: Vec = [0, -1, 0]
/** A kettlebell in both hands. It points where the fingers do unless `way` is given. */
export const kettlebell =
  (way?: Vec): Thing =>
  ({ arms: [right, left] }) =>
    kettlebellAt(pointBetween(right.grip, left.grip), way ?? pointBetween(right.fingers, left.fingers))
export const kettlebells: Thing = ({ arms }) => arms.flatMap(({ grip }) => kettlebellAt(grip, down))
export const kettlebellIn =
  (index: 0 | 1, way = down): Thing =>
  ({ arms }) =>
    kettlebellAt(arms[index].grip, way)

/** A medicine ball between the hands. `flying` gives its position in frames after it was thrown. */
export const medicineBall =
  (flying: Record<number, Vec> = {}, size = 0.12): Thing =>
  ({ arms: [right, left] }, frame) => {
    // A frame without an entry in `flying` puts the ball back between the hands.
    const at = flying[frame] ?? pointBetween(right.grip, left.grip)
    return [{ rings: [[ball(at, size)]], tone: 'ball' }]
  }
