import type { Scale, Span } from '@/charts/plot'
import type { RouteRun } from '@/lib/api/routes'
import { momentMillis } from '@/lib/time'

/** Heartbeats per kilometre from run to run on one route: fewer at the same effort mean better fitness. */

const DAY_MS = 86_400_000
/** Keeps some space above and below the values, even if they are all the same. */
const MIN_EXTENT = 20
const FREE = 0.15

type CountedRun = RouteRun & { beatsPerKm: number }

export interface BeatsChart {
  runs: readonly { at: number; run: CountedRun }[]
  span: Span
  scale: Scale
  /** In heartbeats per kilometre, from the first easy run to the last; null with fewer than two */
  easyChange: number | null
}

/** Null for fewer than two runs with a heart rate */
export function beatsPerKmChart(runs: readonly RouteRun[]): BeatsChart | null {
  const counted = runs
    .filter((run): run is CountedRun => run.beatsPerKm != null && Boolean(run.startedAt))
    .map((run) => ({ at: momentMillis(run.startedAt), run }))
  if (counted.length < 2) return null
  const times = counted.map(({ at }) => at)
  const [first, last] = [Math.min(...times), Math.max(...times)]
  const around = first === last ? DAY_MS : 0

  const beats = counted.map(({ run }) => run.beatsPerKm)
  const [least, most] = [Math.min(...beats), Math.max(...beats)]
  const free = FREE * Math.max(MIN_EXTENT, most - least)
  const low = Math.floor((least - free) / 10) * 10
  const high = Math.ceil((most + free) / 10) * 10
  const easy = counted.filter(({ run }) => run.easy)
  return {
    runs: counted,
    span: { from: first - around, to: last + around },
    scale: { low, high, ticks: [low, Math.round((low + high) / 2 / 10) * 10, high] },
    easyChange: easy.length > 1 ? Math.round(easy.at(-1)!.run.beatsPerKm - easy[0]!.run.beatsPerKm) : null,
  }
}

export function heartbeatChangeText(change: number): string {
  if (!change) return '轻松跑首尾差：每公里持平'
  return `轻松跑首尾差：每公里${change < 0 ? '少' : '多'} ${Math.abs(change)} 下`
}
