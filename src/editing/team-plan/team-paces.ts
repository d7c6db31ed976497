import type { IntensityZone, TrainTaskNode } from '@/lib/api/records'
import type { TeamPaceDefault } from '@/lib/api/team-schedule'
import type { PaceRange } from '@/training/inputs/pace-range'
import { childrenOf, isGroupNode } from '@/training/workout/tree'
import { worksOf, type QuickRunSegment, type QuickRunWorkout, type RunWork } from '../run/quick-run'
import { paceOfNode } from '@/training/workout/pace'

/**
 * A team's usual paces: for each zone, the pace that a planner last picked is filled into new sessions. It never
 * replaces a pace that was set by hand.
 */

export const zonesIn = ({ kind, continuousIntensity, segments }: QuickRunWorkout): IntensityZone[] => {
  const zones = kind === 'INTERVAL' ? segments.flatMap((of) => worksOf(of).map(({ zone }) => zone)) : []
  return [...new Set(kind === 'INTERVAL' ? zones : continuousIntensity ? [continuousIntensity] : [])]
}

type PaceOf = (zone: IntensityZone) => PaceRange | null

function filled<Work extends RunWork>(work: Work, paceOf: PaceOf): Work {
  const { _autoPace: isAuto } = work
  const isPicked = isAuto === false || (work.pace && !isAuto)
  return work.workTask || isPicked ? work : { ...work, pace: paceOf(work.zone), _autoPace: true }
}

/**
 * Fills in the team's paces. If a zone has none, a pace filled in earlier is removed, as it may belong to another zone.
 */
export function withTeamPaces(run: QuickRunWorkout, paceOf: PaceOf): QuickRunWorkout {
  const { continuousIntensity: zone, continuousPace, _continuousAuto: isAuto } = run
  const isPicked = isAuto === false || (continuousPace && !isAuto)
  return {
    ...run,
    ...(!isPicked && { continuousPace: zone && paceOf(zone), _continuousAuto: true }),
    segments: run.segments.map((segment) => ({
      ...filled<QuickRunSegment>(segment, paceOf),
      ...(segment.extraWorks && { extraWorks: segment.extraWorks.map((work) => filled(work, paceOf)) }),
    })),
  }
}

/** Removes the paces that were filled in, because they aren't the planner's edits. */
export function withoutTeamPaces(run: QuickRunWorkout): QuickRunWorkout {
  const bare = <Work extends RunWork>({ _autoPace, ...work }: Work) =>
    (_autoPace ? { ...work, pace: null } : { ...work, _autoPace }) as Work
  const { _continuousAuto: isAuto, continuousPace, ...rest } = run
  return {
    ...rest,
    ...(!isAuto && { continuousPace, _continuousAuto: isAuto }),
    segments: run.segments.map((segment) => ({
      ...bare(segment),
      ...(segment.extraWorks && { extraWorks: segment.extraWorks.map(bare) }),
    })),
  }
}

export function pickedPaces(run: QuickRunWorkout): TeamPaceDefault[] {
  if (run.kind === 'CONTINUOUS') {
    const { continuousIntensity: zone, continuousPace: pace, _continuousAuto: isAuto } = run
    return zone && pace && isAuto === false ? [{ zone, ...pace }] : []
  }
  return run.segments
    .flatMap(worksOf)
    .flatMap(({ zone, pace, _autoPace }) => (pace && _autoPace === false ? [{ zone, ...pace }] : []))
}

/** Whether the workout still has the pace: one that was picked and then discarded isn't remembered for the team. */
export function containsPace(task: TrainTaskNode, picked: TeamPaceDefault): boolean {
  if (isGroupNode(task)) return childrenOf(task).some((child) => containsPace(child, picked))
  const pace = paceOfNode(task)
  return pace?.fast === picked.fast && pace.slow === picked.slow
}
