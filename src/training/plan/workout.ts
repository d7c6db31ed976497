/*
 * Converts a plan's session into the details of a training set, then derives its facts through the
 * same `sessionFacts` that takes such details. `workoutOf` builds a tree of tasks: exercises for
 * strength, otherwise stretches of running, with a group around those that repeat.
 * `planSessionFacts` runs that tree through `sessionFacts` and replaces the distance with the
 * plan's own total where one exists.
 */
import type { AiPlanSession, PlanSegment, SegmentRecovery, SessionExercise } from '@/lib/api/plan-sessions'
import type { TaskTargetValue, TrainSetDetails, TrainTaskNode } from '@/lib/api/records'
import { distance } from '@/training/quantities'
import { plainSessionText } from '@/training/session/display'
import { sessionFacts, type SessionFacts } from '@/training/session/facts'
import { sessionTotalKm } from '@/training/session/texts'
import { zoneName } from '@/training/workout/zone-names'
import { firstPaceRange } from '@/training/plan/pace-ruler'
import { mainWork, repeatsOf, segmentsOfRun, stretchRoles, type StretchRole } from '@/training/plan/segments'

/** A plan's session as the calendar would hold it, so that it looks and reads the same in both. */

const group = (name: string, repeatance: number, children: TrainTaskNode[]): TrainTaskNode => ({
  name,
  repeatance,
  children,
})

/**
 * A distance wins over a duration when both are given, and 0 counts as missing. A recovery of 90
 * seconds becomes `PT90S`.
 */
function targetOf({ distanceKm, durationS }: SegmentRecovery): TaskTargetValue | null {
  if (distanceKm) return { targetType: 'DISTANCE', value: distanceKm, unit: 'KM' }
  return durationS ? { targetType: 'TIME', duration: `PT${durationS}S` } : null
}

function step(name: string, amount: SegmentRecovery, intensity: TrainTaskNode['intensityValue']) {
  const targetValue = targetOf(amount)
  return {
    name,
    targetType: targetValue?.targetType,
    targetValue,
    intensityType: 'RUNNING_PACE',
    intensityValue: intensity,
  }
}

/**
 * Recovery, warm-up and cool-down keep their own name and are aimed at a zone even if a pace is
 * given. Other stretches are named after their zone, and get an absolute range if a pace can be
 * read, the segment's own before the one passed in.
 */
function stretch(segment: PlanSegment, role: StretchRole, pace: string | null | undefined): TrainTaskNode {
  const { zone, recovery, kind } = segment
  const name = kind === 'recovery' ? '恢复' : role === '热身' || role === '放松' ? role : ''
  // 慢于 5:20 is a limit, which the zone already implies.
  const isLimit = /^\s*慢于/.test(pace ?? '')
  const range = name || isLimit ? null : firstPaceRange([segment, { pace }])
  const run = step(name || zoneName(zone, 'RUNNING_PACE') || '训练', segment, {
    ...(range ? { mode: 'ABSOLUTE', from: range.fast, to: range.slow } : { mode: 'ZONE' }),
    zone: zone ?? undefined,
  })
  const repeats = repeatsOf(segment)
  if (repeats === 1) return run
  // A recovery without distance or duration has no target and is left out. Five repeats of 1 km
  // with 90 s of recovery become a group with `repeatance` 5 and two children, the run and the
  // rest.
  const rest = recovery && targetOf(recovery) ? [step('恢复', recovery, { mode: 'ZONE', zone: 'Z1' })] : []
  return group(run.name, repeats, [run, ...rest])
}

/**
 * A duration wins over repetitions. Of repetitions written as text, the leading number counts:
 * `8-10` gives 8, and text without one gives 1.
 */
function exercise({ name, sets, reps, durationS, workS }: SessionExercise): TrainTaskNode {
  const seconds = durationS ?? workS
  const targetValue = seconds
    ? { targetType: 'TIME', duration: `PT${seconds}S` }
    : { targetType: 'REPS', value: Number.parseInt(String(reps ?? 1), 10) || 1 }
  return group(name ?? '', sets ?? 1, [{ name, targetType: targetValue.targetType, targetValue }])
}

export function workoutOf(session: AiPlanSession): TrainSetDetails {
  const { activityType, exercises, durationMin, pace, slot, conditioningKind } = session
  const isStrength = activityType === 'STRENGTH' || activityType === 'OTHER'
  const segments = segmentsOfRun(session)
  const roles = stretchRoles(segments)
  const work = mainWork(segments)
  // The session's pace belongs to its main work. If no main work is found, it goes to the segments
  // that aren't repeated.
  const isPaced = (segment: PlanSegment) => (work.length ? work.includes(segment) : repeatsOf(segment) === 1)
  const steps = isStrength
    ? (exercises ?? []).map(exercise)
    : segments.map((segment, index) => stretch(segment, roles[index]!, isPaced(segment) ? pace : undefined))
  // A session without steps but with a distance is treated as a single stretch itself, so its
  // distance and pace aren't lost.
  if (!steps.length && session.distanceKm) steps.push(stretch(session, '', pace))
  return {
    activityType: activityType || 'RUN',
    conditioningKind,
    name: plainSessionText(session.purpose),
    slot,
    paceRange: pace,
    trainTask: steps.length === 1 && !isStrength ? steps[0] : group('', 1, steps),
    planCoach: { durationMin },
  }
}

/**
 * Kilometres are added up as in the plan: the recovery after the last repeat counts only with `afterLast`. If only some
 * segments have a distance, `whole` is null.
 */
export function planSessionFacts(session: AiPlanSession): SessionFacts {
  const facts = sessionFacts(workoutOf(session))
  const km = sessionTotalKm(session)
  // The facts stay as they are if the plan has no distance to add up, or if they are given as TL
  // or in sets.
  if (!km || facts.whole?.unit === 'TL' || facts.sets) return facts
  // With segments of 2 km and 10 minutes, `km` is still set, but it covers just a part of the
  // session, so it can't stand for the whole.
  const isWhole = segmentsOfRun(session).every(({ distanceKm }) => distanceKm)
  return { ...facts, km, whole: isWhole ? distance(km) : null }
}
