/*
 * Turns a move into finished SVG pictures, one for each frame. All poses become bodies first, then
 * the objects are computed for each body, and only then is the common view fitted, because it
 * depends on all frames together. After that each picture is layered: background, shadow, rear
 * objects, the hatched goal, and finally the figure with the other objects, sorted by depth.
 */
import { bodyOf, type Body, type Pose } from './body.ts'
import { drawFigure, drawThing, type WorkingMuscles } from './draw.ts'
import { armShapes, headShapes, silhouette } from './figure.ts'
import { ball, outline, project, type Ball, type Camera } from './outline.ts'
import { add, cosOfDegrees, scale, sinOfDegrees } from './space.ts'
import type { Shape, Thing } from './things.ts'

export interface Move extends WorkingMuscles {
  camera: Camera
  frames: Pose[]
  /**
   * Called anew for each frame with its body and index, so an object can follow the hands.
   */
  things?: Thing[]
  /** Shows only the upper body */
  close?: boolean
}

/** A light shadow on the ground below the body */
function shadow({ hips, neck, legs, arms }: Body, camera: Camera): string {
  const joints = [
    hips,
    neck,
    ...legs.flatMap(({ knee, ankle, toes }) => [knee, ankle, add(ankle, scale(toes, 0.12))]),
    ...arms.map(({ grip }) => grip),
  ]
  // The height is ignored: each joint is dropped to the ground and ringed by 12 points 0.12 m
  // away. All go into a single ring, giving one shadow instead of one for each joint.
  const around = joints.flatMap(([x, , z]) =>
    Array.from({ length: 12 }, (_, index) =>
      ball([x + 0.12 * cosOfDegrees(index * 30), 0, z + 0.12 * sinOfDegrees(index * 30)], 0.002),
    ),
  )
  return `<path d="${outline([around], camera)}" fill="#efeae0"/>`
}

const upperBody = (body: Body): Ball[] => [
  ...headShapes(body).skull.flat(),
  ...body.arms.flatMap((arm) => armShapes(arm).skin.flat()),
  ball(body.waist, 0.1),
]

/** The visible square. It is the same for all frames of a move, so that the picture doesn't jump. */
function view({ camera, close }: Move, bodies: Body[], shapes: Shape[]) {
  const balls = close
    ? bodies.flatMap(upperBody)
    : [...bodies.flatMap(silhouette), ...shapes.map(({ rings }) => rings)].flat(2)
  const seen = balls.map(({ at, size }) => ({ at: project(at, camera), size }))
  // One formula finds both ends. For the lower end the signs are flipped twice: balls at 0.2 and
  // 0.5 with radius 0.05 give -0.15 and -0.45, the larger is -0.15, and the edge is 0.15.
  const edge = (axis: 0 | 1, way: 1 | -1) =>
    way * Math.max(...seen.map(({ at, size }) => way * at[axis] + size))
  const [left, right, top, bottom] = [edge(0, -1), edge(0, 1), edge(1, -1), edge(1, 1)]
  // The minimum keeps small poses from being blown up. With a width of 1 from -0.4 to 0.6 and a
  // height of 1.6, the size is 1.76 and the left edge -0.78, which leaves 0.38 on both sides.
  const size = Math.max(right - left, bottom - top, close ? 0.5 : 1.5) * 1.1
  const hundredths = (metres: number) => Math.round(metres * 100)
  return {
    left: hundredths((left + right - size) / 2),
    top: hundredths((top + bottom - size) / 2),
    size: hundredths(size),
  }
}

/**
 * The id must match the fill that refers to it.
 */
const hatch =
  '<pattern id="p" width="5" height="5" patternUnits="userSpaceOnUse" patternTransform="rotate(45)"><path fill="#f7f4ef" d="M0 0h5v5H0z"/><path d="M0 0V5" stroke="#c3baa9" stroke-width="1.7"/></pattern>'

/** Draws each frame. Until the movement reaches its goal, the goal's pose is hatched behind the figure. */
export function drawMove(move: Move): string[] {
  const { camera, frames, things = [] } = move
  const bodies = frames.map(bodyOf)
  const shapes = bodies.map((body, index) => things.flatMap((thing) => thing(body, index)))
  const { left, top, size } = view(move, bodies, shapes.flat())
  // With four frames the third is the goal, otherwise the second, so a move needs at least two
  // frames.
  const goal = frames.length === 4 ? 2 : 1
  const outlines = (body: Body) => silhouette(body).map((rings) => outline(rings, camera))
  const planned = `${hatch}<path d="${outlines(bodies[goal]!).join('')}" fill="url(#p)"/>`

  return bodies.map((body, index) => {
    // Body and objects are sorted together, so an object can be behind one arm and in front of the
    // other. Equal depths are tested first because infinity minus infinity is NaN.
    const parts = [
      ...drawFigure(body, camera, move),
      ...shapes[index]!.map((shape) => drawThing(shape, camera)),
    ].sort((a, b) => (a.depth === b.depth ? 0 : a.depth - b.depth))
    const svg = (isBehind: boolean) =>
      parts.map((part) => ((part.depth === -Infinity) === isBehind ? part.svg : '')).join('')
    return [
      `<svg xmlns="http://www.w3.org/2000/svg" width="480" height="480" viewBox="${left} ${top} ${size} ${size}">`,
      `<path fill="#fff" d="M${left} ${top}h${size}v${size}h-${size}z"/>`,
      camera.above < 45 ? shadow(body, camera) : '',
      svg(true),
      index < goal ? planned : '',
      svg(false),
      '</svg>',
    ].join('')
  })
}
