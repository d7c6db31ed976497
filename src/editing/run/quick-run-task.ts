/*
 * Builds the workout to store from the quick editor's fields, along with a suggested name and a
 * summary. An invalid run stops at `quickRunToTrainTask`; a valid one becomes a single step, or a
 * group that holds the warm-up, one repeated group for each segment and the cool-down. The lines
 * for a watch are written from the finished tree, not from the fields, so they follow the same
 * order. The reader of stored workouts rebuilds through here and compares, so a changed name,
 * order or target can keep older workouts from opening in the quick editor.
 */
import type { IntensityZone, TrainTaskNode } from '@/lib/api/records'
import { formatKm2 } from '@/lib/durations'
import type { PaceRange } from '@/training/inputs/pace-range'
import { formatRestDuration } from '@/training/inputs/wheels'
import { paceText } from '@/training/quantities'
import { paceOfNode } from '@/training/workout/pace'
import { childrenOf } from '@/training/workout/tree'
import {
  isValidQuickRun,
  recoveryOf,
  worksOf,
  type BetweenWorkRecovery,
  type QuickRunSegment,
  type QuickRunWork,
  type QuickRunWorkout,
  type Recovery,
  type RunWork,
} from './quick-run'
import {
  absolutePaceIntensity,
  compactStructureText,
  distanceTarget,
  group,
  isRecoveryLeaf,
  nodeAmountText,
  runningZoneName,
  step,
  timeTarget,
  zoneIntensity,
  type StepIntensity,
} from './task-nodes'

/** A quick run as the workout that is stored, with a suggested name and a summary */

export interface QuickRunTask {
  task: TrainTaskNode
  suggestedName: string
  summary: string
}

/**
 * An exact pace replaces the zone in the intensity, which is why callers put the zone into a name.
 */
const paceOrZone = (pace: PaceRange | null | undefined, zone: IntensityZone | null): StepIntensity =>
  pace ? absolutePaceIntensity(pace) : zoneIntensity(zone)

const paceSuffix = (pace: PaceRange | null | undefined, unit?: string): string =>
  pace ? ` · ${paceText([pace.fast, pace.slow], { unit })}` : ''

// ---- One steady run ----

function continuousTask(run: QuickRunWorkout): QuickRunTask {
  const { durationMinutes, distanceKm, continuousIntensity, continuousPace } = run
  const isTimed = run.continuousTarget === 'TIME'
  const name = runningZoneName(continuousIntensity)
  const amount = isTimed ? formatRestDuration(durationMinutes * 60) : formatKm2(distanceKm)
  return {
    // With an exact pace, only the name can say the zone.
    task: step(
      (continuousPace && name) || '持续跑',
      isTimed ? timeTarget(durationMinutes * 60) : distanceTarget(distanceKm, 'KM'),
      paceOrZone(continuousPace, continuousIntensity),
    ),
    suggestedName: `${name || '持续跑'} ${amount}`,
    summary: `${amount} · ${name || '不设强度'}${paceSuffix(continuousPace)}`,
  }
}

// ---- Intervals ----

export const workAmountText = ({ workTarget, workSeconds, workDistanceMeters }: RunWork): string =>
  workTarget === 'TIME' ? formatRestDuration(workSeconds) : `${Math.round(workDistanceMeters)} 米`

export const recoveryAmountText = ({ mode, seconds, meters }: Recovery): string =>
  mode === 'TIME' ? formatRestDuration(seconds) : `${Math.round(meters)} 米`

/**
 * A loop in `workTask` is returned as it is; the amount, pace, zone and `name` then have no
 * effect.
 */
export function workStep(work: RunWork, name = '训练'): TrainTaskNode {
  const { workTarget, workSeconds, workDistanceMeters, pace, zone } = work
  const target = workTarget === 'TIME' ? timeTarget(workSeconds) : distanceTarget(workDistanceMeters)
  return work.workTask ?? step(name, target, paceOrZone(pace, zone))
}

/** A step with an exact pace is named after its zone, which would be lost otherwise. */
export const namedWorkStep = (work: RunWork) =>
  workStep(work, work.pace ? runningZoneName(work.zone) : undefined)

/**
 * `names` holds the name for standing first, then the one for jogging. A ready-made `task` wins
 * over all other fields, and a pace is ignored for standing.
 */
export function recoveryStep(recovery: BetweenWorkRecovery, names = ['原地恢复', '恢复']): TrainTaskNode {
  const { kind, mode, seconds, meters, pace, task } = recovery
  const isStanding = kind === 'STAND'
  const target = mode === 'TIME' ? timeTarget(seconds) : distanceTarget(meters)
  return task ?? step(names[isStanding ? 0 : 1]!, target, paceOrZone(isStanding ? null : pace, 'Z1'))
}

/**
 * These names differ from those of the recovery between rounds, so that the reader can tell a
 * recovery inside a round from work.
 */
const betweenStep = (recovery: BetweenWorkRecovery) => recoveryStep(recovery, ['段间原地恢复', '段间恢复'])

function segmentGroup(
  segment: QuickRunSegment,
  index: number,
  { length }: readonly unknown[],
): TrainTaskNode {
  // Segments are numbered only if there are several: '主训练' alone, but '主训练 1' and '主训练 2' for two.
  const number = length > 1 ? ` ${index + 1}` : ''
  // With an exact pace, the group's name holds the zone of the first work, whose own step is named
  // '训练' below. Later works carry their zone in their own name.
  const name = segment.pace ? runningZoneName(segment.zone) : `主训练${number}`
  const [first, ...others] = worksOf(segment)
  return group(name, segment.repeats, [
    workStep(first!),
    ...others.flatMap((work) => [
      ...(work.recoveryBefore ? [betweenStep(work.recoveryBefore)] : []),
      namedWorkStep(work),
    ]),
    recoveryStep(recoveryOf(segment)),
  ])
}

/**
 * The recovery goes in front of its work in full-width brackets: 400 m after a jog of 60 s gives
 * '（段间慢跑 1 分钟）400 米'.
 */
function workSummary({ recoveryBefore: rest, ...work }: QuickRunWork): string {
  const restKind = rest?.kind === 'STAND' ? '原地' : '慢跑'
  const before = rest ? `（段间${restKind} ${recoveryAmountText(rest)}${paceSuffix(rest.pace, '')}）` : ''
  return before + workAmountText(work) + paceSuffix(work.pace)
}

/**
 * Brackets enclose the works only if there are several, so '6 × 200 米 / 原地休息 1 分钟' has none.
 */
function segmentSummary(segment: QuickRunSegment): string {
  const works = worksOf(segment).map(workSummary)
  const recovery = recoveryOf(segment)
  return [
    `${segment.repeats} × ${works.length > 1 ? `(${works.join(' + ')})` : works[0]}`,
    (recovery.kind === 'STAND' ? '原地休息 ' : '慢跑 ') +
      recoveryAmountText(recovery) +
      paceSuffix(recovery.pace, ''),
  ].join(' / ')
}

function intervalTask(run: QuickRunWorkout): QuickRunTask {
  // Zero minutes give neither a step nor a text, so the part is absent from both the workout and
  // the summary. 10 minutes become a step of 600 s.
  const around = (name: string, minutes: number, pace: PaceRange | null) =>
    minutes > 0
      ? {
          steps: [step(name, timeTarget(minutes * 60), paceOrZone(pace, 'Z2'))],
          texts: [`${name} ${formatRestDuration(minutes * 60)}${paceSuffix(pace)}`],
        }
      : { steps: [], texts: [] }
  const warmup = around('热身', run.warmupMinutes, run.warmupPace)
  const cooldown = around('放松', run.cooldownMinutes, run.cooldownPace)
  const groups = run.segments.map(segmentGroup)
  // The fields beside a loop describe only its first step, so a segment with a loop is summed up
  // from its built group instead, as in '8×(400m+2×400m)'.
  const segmentTexts = run.segments.map((segment, index) =>
    worksOf(segment).some(({ workTask }) => workTask)
      ? compactStructureText(groups[index]!)
      : segmentSummary(segment),
  )
  // The outer group has one round and only holds the parts together. The suggested name lists all
  // segments but takes its zone from the first, so it relies on a valid run having one.
  return {
    task: group('间歇训练', 1, [...warmup.steps, ...groups, ...cooldown.steps]),
    suggestedName: `${groups.map(compactStructureText).join('+')} ${runningZoneName(run.segments[0]!.zone)}`,
    summary: [...warmup.texts, ...segmentTexts, ...cooldown.texts].join(' · '),
  }
}

/** Null if the run is invalid */
export function quickRunToTrainTask(run: QuickRunWorkout): QuickRunTask | null {
  if (!isValidQuickRun(run)) return null
  return run.kind === 'CONTINUOUS' ? continuousTask(run) : intervalTask(run)
}

// ---- The steps as text, for entering them on a watch by hand ----

function watchLabel(node: TrainTaskNode): string {
  const name = node.name ?? ''
  // Recoveries are recognised before names are compared. Other steps become '训练' unless they are
  // the warm-up or cool-down, so names of zones don't reach the watch text.
  if (isRecoveryLeaf(node)) return /原地|休息/.test(name) ? '原地休息' : '慢跑恢复'
  return ['热身', '放松'].includes(name) ? name : '训练'
}

/**
 * A group gives a line with its rounds, then its steps, indented by one more full-width space at
 * each level.
 */
const watchLines = (nodes: readonly TrainTaskNode[], indent = ''): string[] =>
  nodes.flatMap((node) =>
    node.children
      ? [`${indent}重复 ${node.repeatance} 组`, ...watchLines(node.children, `${indent}\u3000`)]
      : [`${indent}${watchLabel(node)} ${nodeAmountText(node)}${paceSuffix(paceOfNode(node))}`],
  )

/**
 * Starts at the children of the outer group, so there is no line for its single round. A
 * continuous run gives an empty list.
 */
export const quickRunWatchSteps = (run: QuickRunWorkout): string[] =>
  run.kind === 'INTERVAL' ? watchLines(childrenOf(quickRunToTrainTask(run)?.task)) : []
