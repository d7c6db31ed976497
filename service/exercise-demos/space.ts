/** A point in metres, or a direction. The scene's axes point forward, up, and to the right of a standing figure. */
export type Vec = readonly [number, number, number]

export const add = (...all: Vec[]): Vec =>
  all.reduce((sum, v) => [sum[0] + v[0], sum[1] + v[1], sum[2] + v[2]], [0, 0, 0])
export const scale = (v: Vec, by: number): Vec => [v[0] * by, v[1] * by, v[2] * by]
export const subtract = (a: Vec, b: Vec): Vec => [a[0] - b[0], a[1] - b[1], a[2] - b[2]]
export const dot = (a: Vec, b: Vec) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
export const cross = (a: Vec, b: Vec): Vec => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
]
const vectorLength = (v: Vec) => Math.hypot(...v)
export const distance = (a: Vec, b: Vec) => vectorLength(subtract(a, b))
export const unitVector = (v: Vec): Vec => scale(v, 1 / (vectorLength(v) || 1))
export const pointBetween = (a: Vec, b: Vec, share = 0.5): Vec => add(scale(a, 1 - share), scale(b, share))

const radians = (degrees: number) => (degrees * Math.PI) / 180
export const sinOfDegrees = (degrees: number) => Math.sin(radians(degrees))
export const cosOfDegrees = (degrees: number) => Math.cos(radians(degrees))

export function rotate(v: Vec, axis: Vec, degrees: number): Vec {
  const along = scale(axis, dot(axis, v) * (1 - cosOfDegrees(degrees)))
  return add(scale(v, cosOfDegrees(degrees)), scale(cross(axis, v), sinOfDegrees(degrees)), along)
}

/** The directions of a part of the body, in the scene's coordinates */
export interface Frame {
  forward: Vec
  up: Vec
  right: Vec
}

export const upright: Frame = { forward: [1, 0, 0], up: [0, 1, 0], right: [0, 0, 1] }

export const inFrame = (frame: Frame, [x, y, z]: Vec): Vec =>
  add(scale(frame.forward, x), scale(frame.up, y), scale(frame.right, z))

/** In degrees. The part is first rolled about its own length, then leaned forward, tilted right, and turned right. */
export interface Rotation {
  roll?: number
  lean?: number
  tilt?: number
  turn?: number
}

export function rotatedFrame(
  { roll = 0, lean = 0, tilt = 0, turn = 0 }: Rotation,
  from: Frame = upright,
): Frame {
  const place = (v: Vec) => {
    const rolled = rotate(v, upright.up, -roll)
    const leaned = rotate(rolled, upright.right, -lean)
    const tilted = rotate(leaned, upright.forward, tilt)
    return inFrame(from, rotate(tilted, upright.up, -turn))
  }
  return { forward: place(upright.forward), up: place(upright.up), right: place(upright.right) }
}
