/** Small charts beside a figure, as SVG in a box of 144 × 36. */

type MaybeNumbers = readonly (number | null)[]

const WIDTH = 144
const HEIGHT = 36
export const MINI_CHART_BOX = `0 0 ${WIDTH} ${HEIGHT}`

const isKnown = (value: number | null): value is number => Number.isFinite(value)
const point = (x: number, y: number) => `${x.toFixed(1)} ${y.toFixed(1)}`

/** A profile from edge to edge; null for fewer than two values. */
export function areaPaths(values: readonly number[]): { outline: string; area: string } | null {
  if (values.length < 2) return null
  const lowest = Math.min(...values)
  const range = Math.max(Math.max(...values) - lowest, 1)
  const points = values.map((value, index) =>
    point((index / (values.length - 1)) * WIDTH, HEIGHT - 3 - ((value - lowest) / range) * (HEIGHT - 8)),
  )
  const outline = `M${points.join('L')}`
  return { outline, area: `${outline}V${HEIGHT}H0Z` }
}

export interface MiniBar {
  x: number
  y: number
  width: number
  height: number
}

/** Bars, and the line that they are compared with, which has gaps where its values are unknown */
export function barShapes(values: MaybeNumbers, line: MaybeNumbers = []): { bars: MiniBar[]; line: string } {
  const top = Math.max(1, ...values.map(Number), ...line.map(Number))
  const slot = WIDTH / values.length
  const width = Math.max(1, slot - Math.min(3, slot * 0.25))
  const heightOf = (value: number) => (value / top) * (HEIGHT - 2)
  const bars = values.map((value, index) => {
    const height = value ? Math.max(2, heightOf(value)) : 0
    return { x: index * slot, y: HEIGHT - height, width, height }
  })
  const commands = line.map((value, index) =>
    isKnown(value)
      ? (isKnown(line[index - 1] ?? null) ? 'L' : 'M') +
        point(index * slot + width / 2, HEIGHT - heightOf(value))
      : '',
  )
  return { bars, line: commands.join('') }
}

/** The widths of two bars that compare two values */
export const comparisonBarWidths = (one: number, other: number): [number, number] => {
  const longest = Math.max(one, other)
  return [(one / longest) * WIDTH, (other / longest) * WIDTH]
}
