import type { Body } from './body.ts'
import { ball, type Ball } from './outline.ts'
import { add, cosOfDegrees, pointBetween, scale, sinOfDegrees, subtract, type Vec } from './space.ts'

export type Tone = 'iron' | 'steel' | 'wood' | 'woodTop' | 'woodSide' | 'band' | 'ball' | 'mat' | 'pen'

/** One area of the picture, such as a ball or one side of a box */
export interface Shape {
  rings: Ball[][]
  tone: Tone
  /** Drawn behind or in front of the whole figure; by default the distance decides. */
  layer?: 'behind' | 'before'
}
/** Something drawn besides the body, such as a barbell or an arrow. `frame` is the index of the pose. */
export type Thing = (body: Body, frame: number) => Shape[]

export const ballsAlong = (points: Vec[], size: number): Ball[][] =>
  points.map((point) => [ball(point, size)])

/** A box, drawn as a top and two sides; `at` is the middle of its base. */
export function box(at: Vec, [long, high, wide]: Vec): Thing {
  const corner = (x: number, y: number, z: number) =>
    ball(add(at, [(x * long) / 2, y * high, (z * wide) / 2]), 0.006)
  const face = (tone: Tone, corners: Ball[]): Shape => ({ rings: [corners], tone, layer: 'behind' })
  return () => [
    face('woodTop', [corner(-1, 1, -1), corner(1, 1, -1), corner(1, 1, 1), corner(-1, 1, 1)]),
    face('woodSide', [corner(1, 0, -1), corner(1, 1, -1), corner(1, 1, 1), corner(1, 0, 1)]),
    face('wood', [corner(-1, 0, 1), corner(1, 0, 1), corner(1, 1, 1), corner(-1, 1, 1)]),
  ]
}

/** A padded bench along the x axis. */
export function bench(at: Vec, long = 1.1, high = 0.42, wide = 0.3): Thing {
  const leg = (x: number, z: number): Shape => {
    const foot = add(at, [x * (long / 2 - 0.12), 0.02, z * (wide / 2 - 0.03)])
    return {
      rings: ballsAlong([foot, add(foot, [0, high - 0.08, 0])], 0.016),
      tone: 'steel',
      layer: 'behind',
    }
  }
  const pad = box(add(at, [0, high - 0.09, 0]), [long, 0.09, wide])
  return (body, frame) => [leg(-1, -1), leg(1, -1), leg(-1, 1), leg(1, 1), ...pad(body, frame)]
}

export const mat = (at: Vec, long: number, wide: number): Thing => {
  const corner = (x: number, z: number) => ball(add(at, [(x * long) / 2, 0, (z * wide) / 2]), 0.02)
  return () => [
    { rings: [[corner(-1, -1), corner(1, -1), corner(1, 1), corner(-1, 1)]], tone: 'mat', layer: 'behind' },
  ]
}

export const band =
  (from: (body: Body) => Vec, to: (body: Body) => Vec): Thing =>
  (body) => [{ rings: ballsAlong([from(body), to(body)], 0.012), tone: 'band' }]

/** A band around both legs, at a share of the way from knee to ankle */
export const legBand =
  (share: number): Thing =>
  ({ legs: [right, left] }) => {
    const at = ({ knee, ankle, toes }: typeof right, out: number) =>
      add(pointBetween(knee, ankle, share), scale(toes, 0.035), [0, 0, out])
    return [{ rings: ballsAlong([at(right, 0.035), at(left, -0.035)], 0.02), tone: 'band' }]
  }

export const verticalPole =
  (at: Vec, high = 2): Thing =>
  () => [{ rings: ballsAlong([at, add(at, [0, high, 0])], 0.022), tone: 'steel', layer: 'behind' }]

export const wall = (x: number, high = 1.9, wide = 0.7): Thing => box([x - 0.04, 0, 0], [0.08, high, wide])

/** A hurdle. Its bar lies along `z`, or along `x` for sideways hops. */
export const hurdle = (x: number, high: number, wide = 0.5, along: 'x' | 'z' = 'z'): Thing => {
  const end = (side: number, y: number): Vec => {
    const out = (wide / 2) * side
    return along === 'z' ? [x, y, out] : [x + out, y, 0]
  }
  return () => [
    { rings: ballsAlong([end(-1, 0.01), end(-1, high)], 0.012), tone: 'steel' },
    { rings: ballsAlong([end(-1, high), end(1, high)], 0.018), tone: 'steel' },
    { rings: ballsAlong([end(1, 0.01), end(1, high)], 0.012), tone: 'steel' },
  ]
}

const curve = (points: Vec[], size: number, parts: number, tone: Tone): Shape[] => {
  const each = Math.ceil(points.length / parts)
  return Array.from({ length: parts }, (_, part) => ({
    rings: ballsAlong(points.slice(part * each, (part + 1) * each + 1), size),
    tone,
  }))
}

/** A skipping rope; `heights` says how high its middle is in each frame. */
export const rope =
  (heights: number[]): Thing =>
  ({ arms: [right, left], hips }, frame) => {
    const low = heights[frame]!
    const points = Array.from({ length: 25 }, (_, index): Vec => {
      const angle = index * 7.5
      const [x, y, z] = pointBetween(right.grip, left.grip)
      const half = (right.grip[2] - left.grip[2]) / 2
      const hang = sinOfDegrees(angle) ** 0.6
      return [
        x + (hips[0] - x) * hang,
        y + (low - y) * hang,
        z + half * 1.25 * cosOfDegrees(angle) * (1 + 0.25 * sinOfDegrees(angle)),
      ]
    })
    return curve(points, 0.009, 6, 'band')
  }

/** A cable that runs from a pulley to a bar in both hands */
export const machine = (pulley: Vec): Thing => {
  const frame = verticalPole([pulley[0] + 0.1, 0, pulley[2]], Math.max(pulley[1], 1.2) + 0.05)
  return (body, index) => {
    const [right, left] = body.arms
    const grip = pointBetween(right.grip, left.grip)
    const beyond = (hand: Vec) => add(hand, scale(subtract(hand, grip), 0.25))
    return [
      ...frame(body, index),
      {
        rings: ballsAlong([[pulley[0] + 0.1, pulley[1], pulley[2]], pulley], 0.03),
        tone: 'steel',
        layer: 'behind',
      },
      { rings: ballsAlong([pulley, grip], 0.007), tone: 'steel' },
      { rings: ballsAlong([beyond(right.grip), beyond(left.grip)], 0.014), tone: 'iron' },
    ]
  }
}
/** Straps that hang from above, one for each hand. */
export const straps =
  (from: Vec): Thing =>
  ({ arms }) =>
    arms.map(({ grip }) => ({ rings: ballsAlong([from, grip], 0.009), tone: 'band' }))
