type Point = [x: number, y: number]
/** The position of its centre, its size, and by how many degrees it leans */
export type Oval = readonly [x: number, y: number, width: number, height: number, lean?: number]

const read = (points: string, isMirrored = false): Point[] =>
  points.split(' ').map((point) => {
    const [x, y] = point.split(',').map(Number) as Point
    return [isMirrored ? -x : x, y]
  })

/** A line through the points, as if drawn by hand: `width` wide in the middle, and thin at both ends. */
export function penStroke(points: string, width = 1.5, isMirrored = false): string {
  const line = read(points, isMirrored)
  const last = line.length - 1
  const side = (direction: 1 | -1) =>
    line.map(([x, y], index): Point => {
      const [fromX, fromY] = line[Math.max(0, index - 1)]!
      const [toX, toY] = line[Math.min(last, index + 1)]!
      const length = Math.hypot(toX - fromX, toY - fromY)
      const half = (direction * width * (0.12 + 0.88 * Math.sin((Math.PI * index) / last) ** 0.7)) / 2
      return [x - ((toY - fromY) / length) * half, y + ((toX - fromX) / length) * half]
    })
  return `${smoothPath(side(1))}${smoothPath(side(-1).reverse(), 'L')}Z`
}

const text = (x: number, y: number) => `${Math.round(x * 100) / 100} ${Math.round(y * 100) / 100}`

/** A curve through all points */
function smoothPath(points: readonly Point[], start = 'M'): string {
  let path = start + text(...points[0]!)
  for (let index = 0; index < points.length - 1; index++) {
    const [from, to] = [points[index]!, points[index + 1]!]
    const before = points[index - 1] ?? from
    const after = points[index + 2] ?? to
    path += `C${text(from[0] + (to[0] - before[0]) / 6, from[1] + (to[1] - before[1]) / 6)} ${text(to[0] - (after[0] - from[0]) / 6, to[1] - (after[1] - from[1]) / 6)} ${text(...to)}`
  }
  return path
}

/**
 * A filled shape. Its outline turns in the same direction as the strokes, or both would cancel out where they overlap.
 */
export function penShape(points: string, isMirrored: boolean): string {
  const outline = read(points, isMirrored)
  if (!isMirrored) outline.reverse()
  return `${smoothPath([...outline, outline[0]!])}Z`
}

/** Short parallel lines from an edge down to the left. Those at the middle of the edge are the longest. */
export function hatching(points: string, length: number, isMirrored = false): string {
  const line = read(points, isMirrored)
  const [top, bottom] = [line[0]![1], line.at(-1)![1]]
  let path = ''
  for (let y = top + 3; y < bottom - 3; y += 2.3) {
    const next = line.findIndex((point) => point[1] > y)
    const [from, to] = [line[next - 1]!, line[next]!]
    const x = from[0] + ((to[0] - from[0]) * (y - from[1])) / (to[1] - from[1])
    const reach =
      length * Math.sin((Math.PI * (y - top)) / (bottom - top)) ** 0.6 * (0.85 + 0.15 * Math.sin(y * 1.7))
    path += `M${text(x - 0.6, y)}L${text(x - 0.6 - reach, y + reach * 0.75)}`
  }
  return path
}

/** A zigzag line that fills an oval, as if scribbled by hand */
export function scribbledOval([x, y, width, height, lean = 0]: Oval): string {
  const turn = (lean * Math.PI) / 180
  // The strokes have the same direction in every oval, however it leans.
  const slope = -0.95 - turn
  const [a, b] = [width / 2, height / 2]
  const across = Math.hypot(a * Math.sin(slope), b * Math.cos(slope))
  const points: Point[] = []
  const strokes = Math.max(5, Math.round((across * 2) / 2.5))
  for (let stroke = 0; stroke <= strokes; stroke++) {
    const offset = across * (1 - (2 * stroke) / strokes) * 0.94
    // Half the length of the oval's chord along the slope, and where the middle of that chord is
    const reach = (a * b * Math.sqrt(across ** 2 - offset ** 2)) / across ** 2
    const middle = ((b * b - a * a) * Math.sin(slope) * Math.cos(slope) * offset) / across ** 2
    const wobble = 1 + 0.09 * Math.sin(stroke * 2.4 + x)
    const along = middle + (stroke % 2 ? reach : -reach) * wobble
    const [u, v] = [
      along * Math.cos(slope) - offset * Math.sin(slope),
      along * Math.sin(slope) + offset * Math.cos(slope),
    ]
    points.push([x + u * Math.cos(turn) - v * Math.sin(turn), y + u * Math.sin(turn) + v * Math.cos(turn)])
  }
  return smoothPath(points)
}
