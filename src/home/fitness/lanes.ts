import type { Point, Scale } from '@/charts/plot'
import type { FitnessDay } from './fitness-summary'

/** Scales and points for the lanes of load and stamina */

const SMALLEST_SPAN = 8

/** The limits are round numbers a little beyond the loads, with ticks at round steps between them. */
export function loadScale(days: readonly Pick<FitnessDay, 'load' | 'longLoad'>[]): Scale {
  const loads = days.flatMap(({ load, longLoad }) => [load, longLoad]).filter((value) => value !== null)
  if (!loads.length) return { low: 0, high: 10, ticks: [0, 5, 10] }
  const [least, most] = [Math.min(...loads), Math.max(...loads)]
  const span = Math.max(SMALLEST_SPAN, most - least)
  const step = span > 60 ? 20 : span > 24 ? 10 : 5
  const low = Math.max(0, Math.floor((least - 0.25 * span) / step) * step)
  const high = Math.ceil((most + 0.15 * span) / step) * step
  const all = Array.from({ length: (high - low) / step + 1 }, (_, index) => low + index * step)
  return { low, high, ticks: all.length > 5 ? all.filter((_, index) => index % 2 === 0) : all }
}

export const STAMINA_SCALE: Scale = { low: 0, high: 100, ticks: [0, 50, 100] }

export const pointsOf = (days: readonly FitnessDay[], valueOf: (day: FitnessDay) => number | null): Point[] =>
  days.map((day, index) => [index, valueOf(day)])
