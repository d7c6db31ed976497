import { add, cosOfDegrees, scale, sinOfDegrees, type Vec } from './space.ts'

/** The view of a move: the degrees by which the figure is turned towards us, and by which we look down on it */
export interface Camera {
  turn: number
  above: number
}

/** The same point or direction in the picture: to the right, down, and towards us */
export function project([x, y, z]: Vec, { turn, above }: Camera): Vec {
  const near = x * sinOfDegrees(turn) + z * cosOfDegrees(turn)
  return [
    x * cosOfDegrees(turn) - z * sinOfDegrees(turn),
    near * sinOfDegrees(above) - y * cosOfDegrees(above),
    near * cosOfDegrees(above) + y * sinOfDegrees(above),
  ]
}

export interface Ball {
  at: Vec
  size: number
}
export const ball = (at: Vec, size: number): Ball => ({ at, size })

const hundredths = (metres: number) => String(Math.round(metres * 1000) / 10)
const step = 5

/** The outline around some balls, as an SVG path: arcs, joined by straight tangents */
function skin(balls: Ball[], camera: Camera): string {
  const circles = balls.map(({ at, size }) => {
    const [x, y] = project(at, camera)
    return { x, y, size }
  })
  /** The index of the circle that reaches farthest in this direction */
  const outermost = (angle: number) => {
    const [right, down] = [cosOfDegrees(angle), sinOfDegrees(angle)]
    let best = 0
    let furthest = -Infinity
    circles.forEach(({ x, y, size }, index) => {
      const reach = x * right + y * down + size
      if (reach > furthest + 1e-9) [best, furthest] = [index, reach]
    })
    return best
  }
  const around = Array.from({ length: 360 / step }, (_, index) => outermost(index * step))
  const changes = around.flatMap((before, index) => {
    const after = around[(index + 1) % around.length]!
    if (before === after) return []
    let [low, high] = [index * step, (index + 1) * step]
    while (high - low > 0.1) {
      const middle = (low + high) / 2
      if (outermost(middle) === before) low = middle
      else high = middle
    }
    return [{ angle: high, circle: circles[after]! }]
  })

  const point = ({ x, y, size }: (typeof circles)[number], angle: number) =>
    `${hundredths(x + size * cosOfDegrees(angle))} ${hundredths(y + size * sinOfDegrees(angle))}`
  const [first] = changes
  if (!first) {
    const only = circles[around[0]!]!
    const arc = `A${hundredths(only.size)} ${hundredths(only.size)} 0 0 1 `
    return `M${point(only, 0)}${arc}${point(only, 180)}${arc}${point(only, 0)}Z`
  }
  const arcs = changes.map(({ angle, circle }, index) => {
    const until = changes[index + 1]?.angle ?? first.angle + 360
    const size = hundredths(circle.size)
    return `${point(circle, angle)}A${size} ${size} 0 ${until - angle > 180 ? 1 : 0} 1 ${point(circle, until)}`
  })
  return `M${arcs.join('L')}Z`
}

/** The outline of a shape: each ring of balls is joined with the next one. */
export function outline(rings: Ball[][], camera: Camera): string {
  if (rings.length === 1) return skin(rings[0]!, camera)
  return rings
    .slice(1)
    .map((ring, index) => skin([...rings[index]!, ...ring], camera))
    .join('')
}

export const pointBeside = (from: Vec, to: Vec, share: number, aside: Vec = [0, 0, 0], by = 0): Vec =>
  add(scale(from, 1 - share), scale(to, share), scale(aside, by))
