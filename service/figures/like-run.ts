/*
 * Sorts a run into one kind and averages the pace and heart rate of the runner's earlier runs of
 * that kind, as a yardstick for it.
 */
import { meanOf } from '../../src/lib/checks.ts'
import { shiftDateKey } from '../../src/lib/time.ts'
import { activitiesOf, runOf, type Glance, type Run } from './glance.ts'
import { isRun } from '../runs/activity.ts'
import { isHard, isLong, isRace, repsOf } from './which-run.ts'

/** One run beside those of its kind */

export type RunKind = 'race' | 'reps' | 'tempo' | 'long' | 'recovery' | 'easy'

export const KIND_OF_RUN: Record<RunKind, string> = {
  race: '比赛',
  reps: '间歇',
  tempo: '节奏跑',
  long: '长跑',
  recovery: '恢复跑',
  easy: '慢跑',
}

/**
 * The first match wins, so the order matters: a long race is a race, and a hard long run is a
 * tempo run.
 */
export function kindOf(run: Run): RunKind {
  if (isRace(run)) return 'race'
  if (repsOf(run).length) return 'reps'
  if (isHard(run)) return 'tempo'
  if (isLong(run)) return 'long'
  return run.entry.intensity === 'recovery' ? 'recovery' : 'easy'
}

const USUAL_DAYS = 84
const FEWEST = 3

export interface Usual {
  pace: number
  heart: number | null
}

/** Of the twelve weeks before it; null where there were too few, and for races, which are of all lengths */
export function usualFor(glance: Glance, run: Run): Usual | null {
  const kind = kindOf(run)
  if (kind === 'race') return null
  const since = shiftDateKey(run.day, -USUAL_DAYS)
  const alike = activitiesOf(glance)
    .filter(isRun)
    .map(runOf)
    .filter((other) => other.day >= since && other.day < run.day && kindOf(other) === kind)
  // Missing values drop out, so the minimum counts measurements, not runs. Five runs with three
  // paces and two heart rates give a mean pace and a null heart rate.
  const paces = alike.flatMap(({ entry }) => entry.paceSecondsPerKm ?? [])
  const hearts = alike.flatMap(({ entry }) => entry.heartRate ?? [])
  return paces.length < FEWEST
    ? null
    : { pace: meanOf(paces)!, heart: hearts.length < FEWEST ? null : meanOf(hearts) }
}
