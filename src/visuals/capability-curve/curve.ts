import { clamp } from '@/lib/checks'
import type { Point, Scale, Tick } from '@/charts/plot'
import { formatClock } from '@/lib/durations'
import type { Capability } from './capability'
import { paceAtDuration, type CriticalSpeed } from './pace-model'

/** The curve of pace over duration, with a logarithmic time axis */

const MINUTE = 60
const LONGEST = 10_800
const POINTS = 40
const GRID_SECONDS = 30
/** No tick is within this many seconds per kilometre of the bottom, where the durations are written. */
const LAST_ROOM = 5

const positionOfTime = (seconds: number): number => Math.log(seconds)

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

  const [from, to] = [positionOfTime(shortest), positionOfTime(LONGEST)]
  return {
    span: { from, to },
    scale: { low: slowest, high: fastest, ticks } satisfies Scale,
    durations: DURATIONS.filter(([seconds]) => seconds >= shortest).map(([seconds, text]): Tick => ({
      at: positionOfTime(seconds),
      text,
    })),
    /** `share` scales the paces: 1.015 is 1.5 % slower than the model. */
    curve: (known: CriticalSpeed, share = 1): Point[] =>
      Array.from({ length: POINTS + 1 }, (_, step) => {
        const at = from + ((to - from) * step) / POINTS
        return [at, share * paceAtDuration(known, Math.exp(at))]
      }),
    /** Durations outside the axis are drawn at its nearer end. */
    positionOf: (seconds: number) => clamp(positionOfTime(Math.max(1, seconds)), from, to),
  }
}
