import type { BestEffortAxis } from './efforts'

/** A radar chart around the origin; its first axis points upwards. */

const RADIUS = 68

/** The corners at these shares of the radius, each on its own axis */
export const radarCorners = (shares: readonly number[]): { x: number; y: number }[] =>
  shares.map((share, index) => {
    const turn = (2 * Math.PI * index) / shares.length
    return { x: RADIUS * share * Math.sin(turn), y: -RADIUS * share * Math.cos(turn) }
  })

export const radarShape = (shares: readonly number[]): string =>
  `M${radarCorners(shares)
    .map(({ x, y }) => `${x.toFixed(1)} ${y.toFixed(1)}`)
    .join('L')}z`

const valuesOf = (axes: readonly BestEffortAxis[]) =>
  axes.flatMap(({ bestVdot, recentVdot }) => [bestVdot, recentVdot ?? bestVdot])

export const radarMinimum = (axes: readonly BestEffortAxis[]): number =>
  Math.min(30, ...valuesOf(axes).map((value) => value / 2))

/** The ability of a good runner, or the runner's own if it is higher */
export const radarMaximum = (axes: readonly BestEffortAxis[], gender: string | null | undefined): number =>
  Math.max(gender?.toUpperCase() === 'FEMALE' ? 48 : 60, ...valuesOf(axes))
