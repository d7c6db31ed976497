import { clamp } from '@/lib/checks'
import type { Point, Scale, Tick } from '@/charts/plot'
import { formatClock } from '@/lib/durations'
import type { Capability } from './capability'
import { paceAtDuration, type CriticalSpeed } from './pace-model'

/** The pace that can be held, over how long: along the drawing each time is as far from its double as any other. */

const MINUTE = 60
const LONGEST = 10_800
const POINTS = 40
const GRID_SECONDS = 30
/** The names of the times stand below. */
const LAST_ROOM = 5

const placeOfTime = (seconds: number): number => Math.log(seconds)

const DURATIONS: readonly (readonly [seconds: number, text: string])[] = [
  [60, '1 分'],
  [180, '3 分'],
  [600, '10 分'],
  [1800, '30 分'],
  [3600, '1 小时'],
  [LONGEST, '3 小时'],
]

export interface CurveGoal {
  predictedPace: number
  targetPace: number
}

export function capabilityPlot({ efforts, eras, ...speed }: Capability, goal: CurveGoal | null) {
  const shortest = efforts.some(({ t }) => t < 2 * MINUTE) ? MINUTE : 2 * MINUTE
  const paces = [
    ...efforts.map(({ pace }) => pace),
    paceAtDuration(speed, shortest),
    ...[speed, ...eras].map((known) => paceAtDuration(known, LONGEST)),
    ...(goal ? [goal.predictedPace, goal.targetPace] : []),
  ]
  const fastest = Math.floor(Math.min(...paces) / 10) * 10 - 5
  const slowest = Math.ceil(Math.max(...paces) / 10) * 10 + 10
  const ticks: Tick[] = []
  for (
    let at = Math.ceil(fastest / GRID_SECONDS) * GRID_SECONDS;
    at < slowest - LAST_ROOM;
    at += GRID_SECONDS
  )
    ticks.push({ at, text: formatClock(at) })

  const [from, to] = [placeOfTime(shortest), placeOfTime(LONGEST)]
  return {
    span: { from, to },
    scale: { low: slowest, high: fastest, ticks } satisfies Scale,
    durations: DURATIONS.filter(([seconds]) => seconds >= shortest).map(([seconds, text]): Tick => ({
      at: placeOfTime(seconds),
      text,
    })),
    /** Some share slower or faster than the model says */
    curve: (known: CriticalSpeed, share = 1): Point[] =>
      Array.from({ length: POINTS + 1 }, (_, step) => {
        const at = from + ((to - from) * step) / POINTS
        return [at, share * paceAtDuration(known, Math.exp(at))]
      }),
    /** What was too short to be drawn stands at the edge. */
    placeOf: (seconds: number) => clamp(placeOfTime(Math.max(1, seconds)), from, to),
  }
}
