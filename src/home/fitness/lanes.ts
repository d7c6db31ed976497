import { finiteNumberOrNull } from '@/lib/checks'
import type { FitnessDay } from './fitness-summary'

/** Load and stamina in pixels, a lane each over the same days */

export interface Lane {
  width: number
  height: number
}

export const LEFT = 28
const RIGHT = 6
const TOP = 6

export const dayX = (place: number, count: number, width: number): number =>
  count > 1 ? LEFT + (place / (count - 1)) * (width - RIGHT - LEFT) : (LEFT + width - RIGHT) / 2

/** The day under a finger */
export function placeAt(x: number, count: number, width: number): number {
  const place = Math.round(((x - LEFT) / (width - RIGHT - LEFT)) * (count - 1))
  return Math.min(count - 1, Math.max(0, place))
}

export interface Scale {
  low: number
  high: number
  ticks: number[]
}

const SMALLEST_SPAN = 8

/** Closely around the loads, in round steps */
export function loadScale(days: readonly Pick<FitnessDay, 'load' | 'longLoad'>[]): Scale {
  const loads = days.flatMap(({ load, longLoad }) => [load, longLoad]).filter((value) => value !== null)
  if (!loads.length) return { low: 0, high: 10, ticks: [0, 5, 10] }
  const [least, most] = [Math.min(...loads), Math.max(...loads)]
  const span = Math.max(SMALLEST_SPAN, most - least)
  const step = span > 60 ? 20 : span > 24 ? 10 : 5
  const low = Math.max(0, Math.floor((least - 0.25 * span) / step) * step)
  const high = Math.ceil((most + 0.15 * span) / step) * step
  const all = Array.from({ length: (high - low) / step + 1 }, (_, place) => low + place * step)
  return { low, high, ticks: all.length > 5 ? all.filter((_, place) => place % 2 === 0) : all }
}

export const STAMINA_SCALE: Scale = { low: 0, high: 100, ticks: [0, 50, 100] }

export const valueY = (value: number, { low, high }: Scale, { height }: Lane): number => {
  const share = (Math.min(high, Math.max(low, value)) - low) / (high - low)
  return TOP + (1 - share) * (height - TOP)
}

export type ValueOf = (day: FitnessDay) => number | null

/** A line through what is known, or with `floorOf` the area between both; it breaks where a day tells nothing. */
export function lanePath(
  days: readonly FitnessDay[],
  scale: Scale,
  lane: Lane,
  valueOf: ValueOf,
  floorOf?: ValueOf,
): string {
  const pointsOf = (value: ValueOf) => (place: number) => {
    const [x, y] = [dayX(place, days.length, lane.width), valueY(value(days[place]!)!, scale, lane)]
    return `${x.toFixed(1)} ${y.toFixed(1)}`
  }
  const pieces: number[][] = []
  days.forEach((day, place) => {
    const isThere = [valueOf, floorOf ?? valueOf].every((of) => finiteNumberOrNull(of(day)) !== null)
    if (!isThere) return
    if (pieces.at(-1)?.at(-1) === place - 1) pieces.at(-1)!.push(place)
    else pieces.push([place])
  })
  return pieces
    .map((piece) => {
      const top = piece.map(pointsOf(valueOf))
      return floorOf
        ? `M${[...top, ...piece.map(pointsOf(floorOf)).reverse()].join('L')}z`
        : `M${top.join('L')}h0`
    })
    .join('')
}
