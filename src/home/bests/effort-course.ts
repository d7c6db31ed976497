import { CLOCK_STEPS, ticksWithin } from '@/activity/chart/ticks'
import type { BestEffort } from '@/lib/api/schedule'
import { daysBetween, type DateKey } from '@/lib/time'
import { dayTicks } from '../load/drawing/axis'
import { shareOf } from '../load/view'
import { formatEffortTime, pbProgression } from './efforts'

/** All efforts over one distance through the years, in pixels, the fastest on top. */

/** Slower than this share of the fastest, it was no effort. */
const SLOWEST = 1.5
const TOP = 10
const RIGHT = 8

export interface EffortPoint {
  x: number
  y: number
  effort: BestEffort
}

export function effortCourse(
  efforts: readonly BestEffort[],
  today: DateKey,
  { width, height, left }: { width: number; height: number; left: number },
) {
  const times = efforts.map(({ elapsedSeconds }) => elapsedSeconds)
  const fastest = Math.min(...times)
  const shown = efforts.filter(({ date, elapsedSeconds }) => date && elapsedSeconds <= fastest * SLOWEST)
  const slowest = Math.max(fastest + 4, ...shown.map(({ elapsedSeconds }) => elapsedSeconds))
  const dayOf = ({ date }: BestEffort) => daysBetween(today, date!.slice(0, 10))
  const view = { from: Math.min(-28, ...shown.map(dayOf)), to: 1 }

  const xAt = (day: number) => left + shareOf(day, view) * (width - RIGHT - left)
  const yAt = (seconds: number) =>
    Math.min(height, TOP + ((seconds - fastest) / (slowest - fastest)) * (height - 2 * TOP))
  const pointOf = (effort: BestEffort): EffortPoint => ({
    x: xAt(dayOf(effort)),
    y: yAt(effort.elapsedSeconds),
    effort,
  })

  const steps = pbProgression(efforts).map(pointOf)
  // Each best holds until the next one.
  const stairs = steps.map(({ x, y }, place) => (place ? `H${x}V${y}` : `M${x} ${y}`)).join('')
  return {
    points: shown.map(pointOf),
    steps,
    stairs: stairs && `${stairs}H${xAt(1)}`,
    times: ticksWithin({ min: fastest, max: slowest }, CLOCK_STEPS, (slowest - fastest) / 4).map(
      (seconds) => ({ y: yAt(seconds), text: formatEffortTime(seconds) }),
    ),
    days: dayTicks(view, today, width / 70)
      .map(({ day, text }) => ({ x: xAt(day), text }))
      .filter(({ x }) => x < width - 40),
  }
}

/** The one under a finger */
export function nearestPoint(points: readonly EffortPoint[], x: number, y: number): EffortPoint | null {
  let nearest: EffortPoint | null = null
  let shortest = 32
  for (const point of points) {
    const away = Math.hypot(point.x - x, point.y - y)
    if (away < shortest) [nearest, shortest] = [point, away]
  }
  return nearest
}
