import { clamp } from '@/lib/checks'
import { linearScale, type Scale, type Span } from './scale'

/** Turns the values of a lane into SVG paths. */

/** A missing value leaves a gap in the line. */
export type Point = readonly [at: number, value: number | null]
type Place = readonly [x: number, y: number]

/** A column or a band */
export interface Block extends Span {
  low: number
  high: number
}

/** The space on each side of a column, as a share of its width */
const GAP = 0.08

/** A column with a small gap to its neighbours */
export function columnSpan(from: number, to = from + 1): Span {
  const gap = (to - from) * GAP
  return { from: from + gap, to: to - gap }
}

/** Splits lines into stretches in which all of them have values */
function stretchesOf(lines: readonly (readonly Point[])[], placeOf: (point: Place) => Place): Place[][][] {
  const stretches: Place[][][] = []
  let isOpen = false
  lines[0]!.forEach((_, place) => {
    const points = lines.map((line) => line[place]!)
    const isThere = points.every(([, value]) => Number.isFinite(value))
    if (isThere && !isOpen) stretches.push(lines.map(() => []))
    if (isThere) points.forEach((point, line) => stretches.at(-1)![line]!.push(placeOf(point as Place)))
    isOpen = isThere
  })
  return stretches
}

/** Keeps only the first, lowest, highest and last point of each pixel: they draw the same line. */
function thinned(places: readonly Place[]): Place[] {
  const drawn: Place[] = []
  for (let first = 0, next = 0; first < places.length; first = next) {
    const pixel = Math.floor(places[first]![0])
    let [low, high] = [first, first]
    for (next = first; next < places.length && Math.floor(places[next]![0]) === pixel; next += 1) {
      if (places[next]![1] < places[low]![1]) low = next
      if (places[next]![1] > places[high]![1]) high = next
    }
    const kept = new Set([first, Math.min(low, high), Math.max(low, high), next - 1])
    for (const place of kept) drawn.push(places[place]!)
  }
  return drawn
}

/** `h0` draws a dot if there is only one value between two gaps. */
const drawLine = (places: readonly Place[]) => `M${places.map(([x, y]) => `${x} ${y}`).join('L')}h0`

/** In the units of the values, for drawings that move */
export const linePath = (points: readonly Point[]): string =>
  stretchesOf([points], (point) => point)
    .map(([line]) => drawLine(line!))
    .join('')

const rounded = (pixels: number) => Math.round(pixels * 10) / 10

export function lanePlot(x: (value: number) => number, scale: Scale, width: number, height: number) {
  const shareOf = linearScale(scale.low, scale.high, 0, 1)
  /** Values beyond the scale are drawn at its end. */
  const y = (value: number) => (1 - clamp(shareOf(value), 0, 1)) * height
  const placeOf = ([at, value]: Place): Place => [rounded(x(at)), rounded(y(value))]

  return {
    width,
    height,
    x,
    y,
    line: (points: readonly Point[]) =>
      stretchesOf([points], placeOf)
        .map(([line]) => drawLine(thinned(line!)))
        .join(''),
    /** Between two lines, or from a line to a value */
    area: (upper: readonly Point[], lower: readonly Point[] | number) =>
      stretchesOf(
        [upper, typeof lower === 'number' ? upper.map(([at]): Point => [at, lower]) : lower],
        placeOf,
      )
        .map(([top, bottom]) => `${drawLine([...thinned(top!), ...thinned(bottom!).reverse()])}z`)
        .join(''),
    rect: ({ from, to, low, high }: Block) => ({
      x: x(from),
      y: Math.min(y(low), y(high)),
      width: x(to) - x(from),
      height: Math.abs(y(low) - y(high)),
    }),
    /** Transforms a drawing in the units of frame and lane into a box of 1 by 1 */
    transforms: {
      along: `translate(${x(0) / width} 0) scale(${(x(1) - x(0)) / width} 1)`,
      up: `translateY(${1 - shareOf(0)}px) scaleY(${shareOf(0) - shareOf(1)})`,
    },
  }
}

export type LanePlot = ReturnType<typeof lanePlot>
