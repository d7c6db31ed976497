import { CLOCK_STEPS, ticksWithin, type LanePlot, type Point } from '@/charts/plot'
import type { BestEffort } from '@/lib/api/schedule'
import { daysBetween, type DateKey } from '@/lib/time'
import { formatEffortTime, pbProgression } from './efforts'

/**
 * Efforts over one distance, as points: the x axis has days from today, negative for the past, and the y axis
 * seconds, the fastest on top.
 */

/** Times that are slower than the fastest by more than this factor were no real efforts, and get no point. */
const SLOWEST = 1.5

export interface EffortPoint {
  day: number
  effort: BestEffort
}

export function effortTrend(efforts: readonly BestEffort[], today: DateKey) {
  const times = efforts.map(({ elapsedSeconds }) => elapsedSeconds)
  const fastest = Math.min(...times)
  const shown = efforts.filter(({ date, elapsedSeconds }) => date && elapsedSeconds <= fastest * SLOWEST)
  const slowest = Math.max(fastest + 4, ...shown.map(({ elapsedSeconds }) => elapsedSeconds))
  const pointOf = (effort: BestEffort): EffortPoint => ({
    day: daysBetween(today, effort.date!.slice(0, 10)),
    effort,
  })
  const points = shown.map(pointOf)
  const steps = pbProgression(shown).map(pointOf)

  return {
    points,
    steps,
    /** Each best holds until the next one. */
    stairs: steps.flatMap(({ day, effort }, index): Point[] => [
      [day, effort.elapsedSeconds],
      [steps[index + 1]?.day ?? 1, effort.elapsedSeconds],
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

/** The point nearest to the mouse or finger; null if none is within `REACH` pixels */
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
