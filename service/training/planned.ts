/*
 * Turns a session into the details that a training plan holds: a tree of groups and single steps,
 * plus either a pace range or, for strength work, a duration. `sessionDetails` is the way in; it
 * passes the runner's threshold pace, in seconds, down to each step. A step's effort divides that
 * pace, so a higher effort gives a smaller number, and the resulting zone decides whether the step
 * gets exact paces or just a zone.
 */
import type { TaskIntensityValue, TrainSetDetails, TrainTaskNode } from '../../src/lib/api/records.ts'
import { buildIsoDuration, formatClock } from '../../src/lib/durations.ts'
import { paceZoneOf } from '../../src/training/anchors.ts'
import { zoneName } from '../../src/training/sport.ts'
import { loadProfile } from './fitness.ts'
import { isRepeats, STRENGTH_MINUTES, type Exercise, type Repeats, type Session, type Step } from './sessions.ts'

/** A session as the plan holds it: its workout as a tree, with paces from the runner's threshold. */

/** Work is held to a few seconds, everything easier has room. */
function paceBand(effort: number, threshold: number) {
  // With a threshold of 240, effort 1 gives 238 to 242. Effort 0.8 gives a pace of 300 and,
  // rounded to five seconds, 295 to 305. `from` is the faster end.
  const pace = threshold / effort
  if (effort > 0.9) return { from: Math.round(pace * 0.99), to: Math.round(pace * 1.01) }
  const toFive = (seconds: number) => Math.round(seconds / 5) * 5
  return { from: toFive(pace * 0.98), to: toFive(pace * 1.02) }
}

const isoDuration = (seconds: number) =>
  buildIsoDuration(Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60)

/**
 * A step without effort, such as standing still, is caught before the division and counts as Z1,
 * as does a pace for which no zone is found.
 */
const zoneOf = ({ effort }: Step, threshold: number) =>
  effort ? (paceZoneOf(threshold / effort, loadProfile(threshold)) ?? 'Z1') : 'Z1'

const STEP_NAMES = { WARMUP: '热身', RECOVERY: '恢复', COOLDOWN: '放松' }

/**
 * A step is measured by time if it has seconds, otherwise by distance: in metres within repeats,
 * in kilometres elsewhere, so 400 stays 400 M but a run of 10000 becomes 10 KM.
 */
function stepNode(step: Step, threshold: number, { inRepeats = false } = {}): TrainTaskNode {
  const { role, effort, metres = 0, seconds = 0 } = step
  const zone = zoneOf(step, threshold)
  // Easy work in Z1 gets no pace band, only its zone, and is named as a steady run.
  const isPaced = role === 'WORK' && zone !== 'Z1'
  const intensity: TaskIntensityValue = isPaced
    ? { intensityType: 'RUNNING_PACE', mode: 'ABSOLUTE', ...paceBand(effort, threshold) }
    : { intensityType: 'RUNNING_PACE', mode: 'ZONE', zone: role === 'WARMUP' || role === 'COOLDOWN' ? 'Z2' : 'Z1' }
  const workName = () => {
    if (inRepeats) return '训练'
    return isPaced ? zoneName(zone, 'RUNNING_PACE') : '持续跑'
  }
  return {
    kind: 'SINGLE',
    name: role === 'WORK' ? workName() : effort ? STEP_NAMES[role] : '原地恢复',
    description: null,
    ...(seconds
      ? { targetType: 'TIME', targetValue: { targetType: 'TIME', duration: isoDuration(seconds) } }
      : {
          targetType: 'DISTANCE',
          targetValue: inRepeats
            ? { targetType: 'DISTANCE', value: metres, unit: 'M' }
            : { targetType: 'DISTANCE', value: metres / 1000, unit: 'KM' },
        }),
    intensityType: 'RUNNING_PACE',
    intensityValue: intensity,
  }
}

/** The first work's zone stands in the group's name, since the work itself holds its pace. */
const repeatsNode = ({ times, steps }: Repeats, threshold: number): TrainTaskNode => ({
  kind: 'GROUP',
  name: zoneName(zoneOf(steps[0]!, threshold), 'RUNNING_PACE'),
  description: null,
  repeatance: times,
  children: steps.map((step) => stepNode(step, threshold, { inRepeats: true })),
})

/**
 * Three sets of 12 become a group repeated 3 times around one step of 12 reps. An exercise without
 * reps must have `holdSeconds`, which is then its target time.
 */
const exerciseNode = ({ name, sets, reps, holdSeconds, restSeconds }: Exercise): TrainTaskNode => ({
  kind: 'GROUP',
  name,
  description: null,
  repeatance: sets,
  children: [
    {
      kind: 'SINGLE',
      name,
      description: null,
      ...(reps
        ? { targetType: 'REPS', targetValue: { targetType: 'REPS', value: reps } }
        : { targetType: 'TIME', targetValue: { targetType: 'TIME', duration: isoDuration(holdSeconds!) } }),
      intensityType: 'NO_SET',
      intensityValue: { intensityType: 'NO_SET', any: 0 },
      restSeconds,
    },
  ],
})

function trainTaskOf({ parts, exercises }: Session, threshold: number): TrainTaskNode {
  const root = (name: string, children: TrainTaskNode[]) => ({
    kind: 'GROUP',
    name,
    description: null,
    repeatance: 1,
    children,
  })
  // Exercises take precedence: if there are any, `parts` isn't read.
  if (exercises) return root('力量训练', exercises.map(exerciseNode))
  const [first, ...others] = parts.map((part) =>
    isRepeats(part) ? repeatsNode(part, threshold) : stepNode(part, threshold),
  )
  // A single part is the whole tree, without a group around it. There must be at least one part.
  return others.length ? root('间歇训练', [first!, ...others]) : first!
}

/**
 * Repeats count by their first step alone, so 6 times 400 m with 200 m of recovery is 2400. A part
 * measured by time counts as 0.
 */
const metresOf = (part: Step | Repeats) =>
  isRepeats(part) ? part.times * (part.steps[0]!.metres ?? 0) : (part.metres ?? 0)

/** The paces of the longest part; a recovery run only has a limit. */
function paceRangeOf({ parts }: Session, threshold: number): string {
  // Of equally long parts, the earlier one wins. `reduce` has no starting value, so it throws if
  // there are no parts; sessions with exercises never get here.
  const longest = parts.reduce((best, part) => (metresOf(part) > metresOf(best) ? part : best))
  const step = isRepeats(longest) ? longest.steps[0]! : longest
  const { from, to } = paceBand(step.effort, threshold)
  const isLimit = zoneOf(step, threshold) === 'Z1'
  return isLimit ? `慢于 ${formatClock(from)}` : `${formatClock(from)}-${formatClock(to)}`
}

export const sessionDetails = (session: Session, threshold: number): TrainSetDetails => ({
  setType: 'SINGLE',
  activityType: session.sport,
  name: session.name,
  description: session.description,
  purpose: session.purpose,
  category: session.category,
  trainTask: trainTaskOf(session, threshold),
  ...(session.exercises
    ? { planCoach: { durationMin: STRENGTH_MINUTES } }
    : { paceRange: paceRangeOf(session, threshold) }),
})
