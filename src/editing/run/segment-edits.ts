import type { TrainTaskNode } from '@/lib/api/records'
import { zoneFromRunningName } from '@/training/workout/zone-names'
import { childrenWithoutTrailingRecovery, recoveryOfNode, targetKindOf, withRecovery } from './node-edits'
import {
  MOST_WORKS,
  recoveryOf,
  reorderWorks,
  worksOf,
  type BetweenWorkRecovery,
  type QuickRunSegment,
  type QuickRunWork,
  type Recovery,
  type RunWork,
} from './quick-run'
import { firstStepOf, readWork } from './quick-run-reading'
import { namedWorkStep, recoveryStep, workStep } from './quick-run-task'
import { group, isRecoveryLeaf, isSameTrainTask, runningZoneName, zoneIntensity } from './task-nodes'

/** What can be done to the works of a segment. Every change gives a new segment. */

/** Null without a work */
export function withWorks(
  segment: QuickRunSegment,
  [first, ...extraWorks]: readonly QuickRunWork[],
): QuickRunSegment | null {
  if (!first) return null
  const { recoveryBefore: _, ...work } = first
  return { ...segment, ...work, extraWorks: extraWorks.length ? extraWorks : undefined }
}

export const changeWork = (segment: QuickRunSegment, place: number, change: Partial<QuickRunWork>) =>
  withWorks(
    segment,
    worksOf(segment).map((work, at) => (at === place ? { ...work, ...change } : work)),
  )!

/** One more of the same */
export function addWork(segment: QuickRunSegment): QuickRunSegment {
  const works = worksOf(segment)
  return works.length < MOST_WORKS
    ? withWorks(segment, [...works, { ...works[0]!, workTask: undefined }])!
    : segment
}

export const removeWork = (segment: QuickRunSegment, place: number): QuickRunSegment | null =>
  withWorks(
    segment,
    worksOf(segment).filter((_, at) => at !== place),
  )

export const moveWork = (segment: QuickRunSegment, from: number, to: number): QuickRunSegment =>
  withWorks(segment, reorderWorks(worksOf(segment), from, to))!

/**
 * Into the next segment as its first work, into the one before as its last; a segment that has lost its only work is
 * gone. Null where there is no room.
 */
export function moveWorkOut(
  segments: readonly QuickRunSegment[],
  from: number,
  place: number,
  way: 1 | -1,
): QuickRunSegment[] | null {
  const [source, target] = [segments[from]!, segments[from + way]!]
  const [works, others] = [worksOf(source), worksOf(target)]
  if (others.length >= MOST_WORKS) return null
  // The first work has its recovery behind it.
  const behind = works[1] ? works[1].recoveryBefore : recoveryOf(source)
  const moved = { ...works[place]!, recoveryBefore: place ? works[place]!.recoveryBefore : behind }
  const [first, ...rest] = others
  const joined =
    way > 0 ? [moved, { ...first!, recoveryBefore: moved.recoveryBefore }, ...rest] : [...others, moved]
  return segments.flatMap((segment, at) => {
    if (at === from) return removeWork(source, place) ?? []
    return at === from + way ? withWorks(target, joined)! : segment
  })
}

// ---- Loops in place of a work ----

/** What the segment says of a loop is what its first step says. */
export function workWithTask(work: RunWork, workTask: TrainTaskNode): RunWork {
  const named = zoneFromRunningName(firstStepOf(workTask)?.name)
  return { ...work, ...readWork(workTask, named ?? work.zone), workTask }
}

export const wrapWork = (segment: QuickRunSegment, place: number): QuickRunSegment =>
  changeWork(segment, place, {
    workTask: group('循环', 2, [namedWorkStep(worksOf(segment)[place]!), recoveryStep(recoveryOf(segment))]),
  })

/** Whether a step holds nothing but what this editor writes by itself */
const isOurs = (step: TrainTaskNode, names: readonly string[], written: readonly TrainTaskNode[]) =>
  names.includes(step.name ?? '') &&
  written.some((own) => isSameTrainTask({ ...step, name: null }, { ...own, name: null }))

function workOfStep(step: TrainTaskNode, loop: RunWork): RunWork {
  const work = workWithTask(loop, step)
  const plain = { ...work, workTask: undefined }
  return isOurs(step, ['训练', runningZoneName(work.zone)], [workStep(plain)]) ? plain : work
}

const OWN_RESTS = ['原地恢复', '恢复', '段间原地恢复', '段间恢复']

function restOfStep(step: TrainTaskNode): BetweenWorkRecovery {
  const rest = recoveryOfNode(step)
  const written = recoveryStep(rest)
  return isOurs(step, OWN_RESTS, [written, { ...written, ...zoneIntensity(null) }])
    ? rest
    : { ...rest, task: step }
}

/** The works of a loop in its place, once; null when they are too many or a recovery would be lost. */
export function unwrapWork(segment: QuickRunSegment, place: number): QuickRunSegment | null {
  const works = worksOf(segment)
  const loop = works[place]!
  const inner: QuickRunWork[] = []
  let recoveryBefore = loop.recoveryBefore
  for (const child of childrenWithoutTrailingRecovery(loop.workTask!)) {
    if (!isRecoveryLeaf(child)) {
      inner.push({ ...workOfStep(child, loop), recoveryBefore })
      recoveryBefore = null
    } else if (recoveryBefore || !targetKindOf(child)) return null
    else recoveryBefore = restOfStep(child)
  }
  const all = [...works.slice(0, place), ...inner, ...works.slice(place + 1)]
  const fits = inner.length > 0 && all.length <= MOST_WORKS
  return fits && !recoveryBefore && !all[0]!.recoveryBefore ? withWorks(segment, all) : null
}

// ---- Recoveries ----

export const withSegmentRecovery = (segment: QuickRunSegment, recovery: Recovery): QuickRunSegment => ({
  ...segment,
  recoveryKind: recovery.kind,
  recoveryMode: recovery.mode,
  recoverySeconds: recovery.seconds,
  recoveryMeters: recovery.meters,
  recoveryPace: recovery.pace,
})

/** A step of somebody else's making changes only where it has to. */
export const changeRest = (before: BetweenWorkRecovery | null, recovery: Recovery): BetweenWorkRecovery => ({
  ...recovery,
  task: before?.task && withRecovery(before.task, recovery),
})
