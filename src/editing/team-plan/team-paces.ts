import type { IntensityZone, TrainTaskNode } from '@/lib/api/records'
import type { TeamPaceDefault } from '@/lib/api/team-schedule'
import type { PaceRange } from '@/training/inputs/pace-range'
import { childrenOf, isGroupNode } from '@/training/workout/tree'
import { worksOf, type QuickRunSegment, type QuickRunWorkout, type RunWork } from '../run/quick-run'
import { paceOfNode } from '@/training/workout/pace'

/** How fast a team runs each zone: what somebody picked once stands there the next time, and never over another pick. */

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

/** Without any as long as the zone's isn't known: that of another zone would be worse. */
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

/** As somebody left it: what came from the team is no change of theirs. */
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

/** What was picked and then thrown away teaches nobody anything. */
export function isRunIn(task: TrainTaskNode, picked: TeamPaceDefault): boolean {
  if (isGroupNode(task)) return childrenOf(task).some((child) => isRunIn(child, picked))
  const pace = paceOfNode(task)
  return pace?.fast === picked.fast && pace.slow === picked.slow
}
