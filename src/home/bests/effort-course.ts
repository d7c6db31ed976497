import { CLOCK_STEPS, ticksWithin, type LanePlot, type Point } from '@/charts/plot'
import type { BestEffort } from '@/lib/api/schedule'
import { daysBetween, type DateKey } from '@/lib/time'
import { formatEffortTime, pbProgression } from './efforts'

/** All efforts over one distance through the years, in days until today and in seconds, the fastest on top. */

/** Slower than this share of the fastest, it was no effort. */
const SLOWEST = 1.5

export interface EffortPoint {
  day: number
  effort: BestEffort
}

export function effortCourse(efforts: readonly BestEffort[], today: DateKey) {
  const times = efforts.map(({ elapsedSeconds }) => elapsedSeconds)
  const fastest = Math.min(...times)
  const shown = efforts.filter(({ date, elapsedSeconds }) => date && elapsedSeconds <= fastest * SLOWEST)
  const slowest = Math.max(fastest + 4, ...shown.map(({ elapsedSeconds }) => elapsedSeconds))
  const pointOf = (effort: BestEffort): EffortPoint => ({
    day: daysBetween(today, effort.date!.slice(0, 10)),
    effort,
  })
  const points = shown.map(pointOf)
  const steps = pbProgression(efforts).map(pointOf)

  return {
    points,
    steps,
    /** Each best holds until the next one. */
    stairs: steps.flatMap(({ day, effort }, place): Point[] => [
      [day, effort.elapsedSeconds],
      [steps[place + 1]?.day ?? 1, effort.elapsedSeconds],
    ]),
    span: { from: Math.min(-28, ...points.map(({ day }) => day)), to: 1 },
    scale: {
      low: slowest + (slowest - fastest) / 20,
      high: fastest,
      ticks: ticksWithin({ min: fastest, max: slowest }, CLOCK_STEPS, (slowest - fastest) / 4).map(
        (seconds) => ({ at: seconds, text: formatEffortTime(seconds) }),
      ),
    },
  }
}

const REACH = 32

/** The one under a finger */
export function nearestPoint(
  points: readonly EffortPoint[],
  { x, y }: LanePlot,
  { offsetX, offsetY }: MouseEvent,
): EffortPoint | null {
  let nearest: EffortPoint | null = null
  let shortest = REACH
  for (const point of points) {
    const away = Math.hypot(x(point.day) - offsetX, y(point.effort.elapsedSeconds) - offsetY)
    if (away < shortest) [nearest, shortest] = [point, away]
  }
  return nearest
}
