import type { TrainTaskNode } from '@/lib/api/records'
import { zoneFromRunningName } from '@/training/workout/zone-names'
import { asRecovery, childrenWithoutTrailingRecovery, targetKindOf, withRecovery } from './node-edits'
import {
  MAX_WORKS,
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

/** Edits for the work intervals of a segment. None changes the segment that it is given. */

/** Null if there is no work interval */
export function withWorks(
  segment: QuickRunSegment,
  [first, ...extraWorks]: readonly QuickRunWork[],
): QuickRunSegment | null {
  if (!first) return null
  const { recoveryBefore: _, ...work } = first
  return { ...segment, ...work, extraWorks: extraWorks.length ? extraWorks : undefined }
}

export const changeWork = (segment: QuickRunSegment, index: number, change: Partial<QuickRunWork>) =>
  withWorks(
    segment,
    worksOf(segment).map((work, at) => (at === index ? { ...work, ...change } : work)),
  )!

/** Adds a work interval like the first, if there is room */
export function addWork(segment: QuickRunSegment): QuickRunSegment {
  const works = worksOf(segment)
  return works.length < MAX_WORKS
    ? withWorks(segment, [...works, { ...works[0]!, workTask: undefined }])!
    : segment
}

export const removeWork = (segment: QuickRunSegment, index: number): QuickRunSegment | null =>
  withWorks(
    segment,
    worksOf(segment).filter((_, at) => at !== index),
  )

export const moveWork = (segment: QuickRunSegment, from: number, to: number): QuickRunSegment =>
  withWorks(segment, reorderWorks(worksOf(segment), from, to))!

/**
 * Moves a work interval to the start of the next segment or the end of the previous one. A segment that loses its only
 * work interval is removed. Null if the other segment is full.
 */
export function moveWorkAcrossSegments(
  segments: readonly QuickRunSegment[],
  from: number,
  index: number,
  direction: 1 | -1,
): QuickRunSegment[] | null {
  const [source, target] = [segments[from]!, segments[from + direction]!]
  const [works, others] = [worksOf(source), worksOf(target)]
  if (others.length >= MAX_WORKS) return null
  // The first work interval has no recovery before it, so it takes along the recovery after it.
  const behind = works[1] ? works[1].recoveryBefore : recoveryOf(source)
  const moved = { ...works[index]!, recoveryBefore: index ? works[index]!.recoveryBefore : behind }
  const [first, ...rest] = others
  const joined =
    direction > 0 ? [moved, { ...first!, recoveryBefore: moved.recoveryBefore }, ...rest] : [...others, moved]
  return segments.flatMap((segment, at) => {
    if (at === from) return removeWork(source, index) ?? []
    return at === from + direction ? withWorks(target, joined)! : segment
  })
}

// ---- Loops in place of a work interval ----

/** The other fields describe the first step of `workTask`; they stay as they are if `readWork` can't read it. */
export function workWithTask(work: RunWork, workTask: TrainTaskNode): RunWork {
  const named = zoneFromRunningName(firstStepOf(workTask)?.name)
  return { ...work, ...readWork(workTask, named ?? work.zone), workTask }
}

export const wrapWorkInLoop = (segment: QuickRunSegment, index: number): QuickRunSegment =>
  changeWork(segment, index, {
    workTask: group('循环', 2, [namedWorkStep(worksOf(segment)[index]!), recoveryStep(recoveryOf(segment))]),
  })

/** Whether this editor could have built the step. Any other is kept as a whole, so that none of its fields is lost. */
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
  const rest = asRecovery(step)
  const written = recoveryStep(rest)
  return isOurs(step, OWN_RESTS, [written, { ...written, ...zoneIntensity(null) }])
    ? rest
    : { ...rest, task: step }
}

/**
 * Replaces a loop by its work intervals, without the recovery between its rounds. Null if the loop has none, if the
 * segment would have too many, or if another recovery would be lost.
 */
export function unwrapWork(segment: QuickRunSegment, index: number): QuickRunSegment | null {
  const works = worksOf(segment)
  const loop = works[index]!
  const inner: QuickRunWork[] = []
  let recoveryBefore = loop.recoveryBefore
  for (const child of childrenWithoutTrailingRecovery(loop.workTask!)) {
    if (!isRecoveryLeaf(child)) {
      inner.push({ ...workOfStep(child, loop), recoveryBefore })
      recoveryBefore = null
    } else if (recoveryBefore || !targetKindOf(child)) return null
    else recoveryBefore = restOfStep(child)
  }
  const all = [...works.slice(0, index), ...inner, ...works.slice(index + 1)]
  const fits = inner.length > 0 && all.length <= MAX_WORKS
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

/** If the recovery has a `task`, that keeps the fields that the editor doesn't have. */
export const replaceRecovery = (
  before: BetweenWorkRecovery | null,
  recovery: Recovery,
): BetweenWorkRecovery => ({
  ...recovery,
  task: before?.task && withRecovery(before.task, recovery),
})
