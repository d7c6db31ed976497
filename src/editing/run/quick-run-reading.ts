/*
 * Turns a stored workout tree back into the fields that the quick editor works with. A group is
 * read child by child as warm-up, segments and cool-down, a lone step as one steady run. In a
 * segment, the first child gives the main work, the last the recovery between rounds, and those in
 * the middle further work with its recoveries. Names given by `quickRunToTrainTask` carry
 * information here, such as the zone of a step with an exact pace, so the two directions must
 * change together.
 */
import type { IntensityZone, TrainTaskNode } from '@/lib/api/records'
import { parseDurationSeconds } from '@/lib/durations'
import { paceOfNode } from '@/training/workout/pace'
import { childrenOf, isGroupNode } from '@/training/workout/tree'
import { zoneFromRunningName } from '@/training/workout/zone-names'
import {
  defaultIntervalSegment,
  defaultQuickRun,
  type BetweenWorkRecovery,
  type QuickRunSegment,
  type QuickRunWork,
  type QuickRunWorkout,
  type RunTarget,
  type RunWork,
} from './quick-run'
import { quickRunToTrainTask } from './quick-run-task'
import { isSameTrainTask, withoutRepeatedTargets, zoneOfNode } from './task-nodes'

/**
 * Reads a stored workout into the quick editor. The functions here may guess, because `trainTaskToQuickRun` returns
 * null if the quick editor wouldn't build the same workout again.
 */

interface StepAmount {
  mode: RunTarget
  seconds: number
  meters: number
}

/** Null unless the step's target is a time, or a distance in metres */
function amountOf(step: TrainTaskNode | undefined): StepAmount | null {
  const { targetType, targetValue } = step ?? {}
  if (targetType === 'TIME') {
    // The amount that isn't in use gets a default, 200 m here and 60 s below. It has no effect
    // when the workout is built again, because `mode` picks the other one.
    return { mode: targetType, seconds: parseDurationSeconds(targetValue?.duration), meters: 200 }
  }
  if (targetType !== 'DISTANCE' || targetValue?.unit !== 'M') return null
  return { mode: targetType, seconds: 60, meters: targetValue.value ?? 0 }
}

export const firstStepOf = (node: TrainTaskNode | undefined): TrainTaskNode | undefined =>
  isGroupNode(node) ? firstStepOf(childrenOf(node)[0]) : node

/**
 * A loop is kept as `workTask`, and the other fields describe its first step. If a step has an exact pace, its zone is
 * `namedZone`, or else the one that it is named after.
 */
export function readWork(node: TrainTaskNode, namedZone?: IntensityZone): RunWork | null {
  const step = firstStepOf(node)
  const amount = amountOf(step)
  const pace = paceOfNode(step)
  const zone = pace ? (namedZone ?? zoneFromRunningName(step?.name)) : zoneOfNode(step)
  if (!amount || !zone) return null
  return {
    workTarget: amount.mode === 'TIME' ? amount.mode : undefined,
    workDistanceMeters: amount.meters,
    workSeconds: amount.seconds,
    zone,
    pace,
    workTask: isGroupNode(node) ? node : undefined,
  }
}

function readBetweenWorks(node: TrainTaskNode): BetweenWorkRecovery | null {
  const amount = amountOf(node)
  // Only these two names mark a recovery inside a round. Any other step in the middle of a segment
  // is tried as work.
  if (!amount || !['段间恢复', '段间原地恢复'].includes(node.name ?? '')) return null
  return { kind: node.name === '段间恢复' ? 'JOG' : 'STAND', ...amount, pace: paceOfNode(node) }
}

function readSegment(node: TrainTaskNode): QuickRunSegment | null {
  const [first, ...others] = childrenOf(node)
  // A segment needs at least two children. With one, `last` is undefined, so no recovery can be
  // read and the result is null.
  const last = others.pop()
  // The first work step is called '训练' even with an exact pace; its zone is then in the name of
  // the group, so that is passed on.
  const firstWork = first && readWork(first, zoneFromRunningName(node.name))
  const recovery = amountOf(last)
  if (!firstWork || !recovery) return null

  const extraWorks: QuickRunWork[] = []
  let recoveryBefore: BetweenWorkRecovery | null = null
  // `recoveryBefore` carries a recovery over to the next work and is cleared after it. Of two
  // recoveries in a row only the second is kept, and one without work after it is dropped; the
  // rebuilt workout then lacks a step and doesn't match.
  for (const child of others) {
    const between = readBetweenWorks(child)
    const work = between ? null : readWork(child)
    if (work) extraWorks.push({ ...work, recoveryBefore })
    else if (!between) return null
    recoveryBefore = between
  }
  const stands = last?.name === '原地恢复'
  return {
    ...defaultIntervalSegment(),
    ...firstWork,
    repeats: node.repeatance ?? 0,
    recoveryKind: stands ? 'STAND' : 'JOG',
    recoveryMode: recovery.mode,
    recoverySeconds: recovery.seconds,
    recoveryMeters: recovery.meters,
    recoveryPace: stands ? null : paceOfNode(last),
    ...(extraWorks.length && { extraWorks }),
  }
}

function readIntervals(children: readonly TrainTaskNode[]): QuickRunWorkout | null {
  const run: QuickRunWorkout = {
    ...defaultQuickRun(),
    kind: 'INTERVAL',
    segments: [],
    warmupMinutes: 0,
    cooldownMinutes: 0,
  }
  for (const child of children) {
    const segment = isGroupNode(child) ? readSegment(child) : null
    // 600 s give 10 minutes. A warm-up measured by distance gets the default of 60 s, so 1 minute,
    // and is rebuilt with a time, which differs from what was stored.
    const minutes = (amountOf(child)?.seconds ?? 0) / 60
    if (segment) run.segments.push(segment)
    else if (child.name === '热身')
      Object.assign(run, { warmupMinutes: minutes, warmupPace: paceOfNode(child) })
    else if (child.name === '放松')
      Object.assign(run, { cooldownMinutes: minutes, cooldownPace: paceOfNode(child) })
    else return null
  }
  return run
}

function readContinuous(step: TrainTaskNode): QuickRunWorkout {
  // The unit isn't looked at. A distance is rebuilt in KM, so one stored in metres is left for the
  // final comparison to turn down.
  const { targetType, targetValue, name } = step
  const pace = paceOfNode(step)
  return {
    ...defaultQuickRun(),
    ...(targetType === 'DISTANCE'
      ? { continuousTarget: targetType, distanceKm: targetValue?.value ?? 0 }
      : { durationMinutes: parseDurationSeconds(targetValue?.duration) / 60 }),
    continuousIntensity: (pace ? zoneFromRunningName(name) : zoneOfNode(step)) ?? null,
    continuousPace: pace,
  }
}

/** Null if there is no workout, or if the quick editor can't show all of it */
export function trainTaskToQuickRun(stored: TrainTaskNode | null | undefined): QuickRunWorkout | null {
  if (!stored) return null
  const task = withoutRepeatedTargets(stored)
  const run = isGroupNode(task) ? readIntervals(childrenOf(task)) : readContinuous(task)
  const built = run && quickRunToTrainTask(run)
  return built && isSameTrainTask(task, built.task) ? run : null
}
