/*
 * Turns a session into the stored details of a planned training, and measures afterwards how much
 * of it was done. `sessionDetails` is the entry point: it has the parts or exercises built into a
 * task tree, then adds a pace range for runs. Efforts become paces and zones through the threshold
 * pace in seconds per kilometre, which is passed down through the calls. `completionOf` works the
 * other way, reading the finished tree and comparing its totals with the recorded activities.
 */
import type { TaskIntensityValue, TrainSetDetails, TrainTaskNode } from '../../src/lib/api/records.ts'
import { formatClock, parseDurationSeconds } from '../../src/lib/durations.ts'
import { paceZoneOf, zone2PaceLimit } from '../../src/training/zones/anchors.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { trainTaskTotals } from '../../src/training/workout/walk.ts'
import { singleRepeatBlock } from '../../src/training/workout/tree.ts'
import { zoneName } from '../../src/training/workout/zone-names.ts'
import { isoDuration, kilometresOf, type Activity } from './activity.ts'
import { loadProfile } from '../fitness.ts'
import { repCountOf } from './segmentation.ts'
import {
  isRepeats,
  STRENGTH_MINUTES,
  USUAL_START,
  type Exercise,
  type Repeats,
  type Session,
  type Step,
} from './sessions.ts'

/** Converts sessions to the form that calendars store, with the workout as a tree. */

/** The plan's pace range; without one, a range of a few seconds for hard steps, and a wider one for easier steps */
function paceBand({ effort, pace: planned }: Step, threshold: number) {
  if (planned) return planned
  // Effort is a share of threshold speed, so dividing by it gives more seconds, a slower pace.
  // With a threshold of 247, effort 1 gives 245 to 249, while effort 0.8 gives 308.75 and, in
  // steps of five, 305 to 315.
  const pace = threshold / effort
  if (effort > 0.9) return { from: Math.round(pace * 0.99), to: Math.round(pace * 1.01) }
  const toFive = (seconds: number) => Math.round(seconds / 5) * 5
  return { from: toFive(pace * 0.98), to: toFive(pace * 1.02) }
}

/**
 * Effort 0 means standing still and would divide by zero, so it counts as Z1, as does a pace for
 * which no zone is found.
 */
const zoneOf = ({ effort }: Step, threshold: number) =>
  effort ? (paceZoneOf(threshold / effort, loadProfile(threshold)) ?? 'Z1') : 'Z1'

const STEP_NAMES = { WARMUP: '热身', RECOVERY: '恢复', COOLDOWN: '放松' }

function stepNode(step: Step, threshold: number, { inRepeats = false } = {}): TrainTaskNode {
  const { role, effort, metres = 0, seconds = 0 } = step
  const zone = zoneOf(step, threshold)
  // Only an explicit null means running by feel; an undefined pace still gets a range calculated
  // from the effort.
  const isByFeel = role === 'WORK' && step.pace === null
  const isPaced = role === 'WORK' && zone !== 'Z1' && !isByFeel
  // Work by feel keeps its own zone as the target. Recoveries and other work in Z1 get Z1, and
  // warm-ups and cool-downs get Z2 whatever their effort.
  const intensity: TaskIntensityValue = isPaced
    ? { intensityType: 'RUNNING_PACE', mode: 'ABSOLUTE', ...paceBand(step, threshold) }
    : {
        intensityType: 'RUNNING_PACE',
        mode: 'ZONE',
        zone: isByFeel ? zone : role === 'WARMUP' || role === 'COOLDOWN' ? 'Z2' : 'Z1',
      }
  const workName = () => {
    if (inRepeats) return '训练'
    return isPaced ? zoneName(zone, 'RUNNING_PACE') : '持续跑'
  }
  // A duration takes precedence over a distance. Distances within repeats stay in metres, so 400
  // remains 400 M, but a single step of 5000 becomes 5 KM.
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

/** The group is named after the zone of its work step, because the step itself is only called 训练. */
const repeatsNode = ({ times, steps }: Repeats, threshold: number): TrainTaskNode => ({
  kind: 'GROUP',
  name: zoneName(zoneOf(steps[0]!, threshold), 'RUNNING_PACE'),
  description: null,
  repeatance: times,
  children: steps.map((step) => stepNode(step, threshold, { inRepeats: true })),
})

/**
 * Sets become repetitions of a group with one child. An exercise without `reps` must have
 * `holdSeconds`, which is then its target.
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

/** Running paces mean nothing for other sports. */
const withoutPace = (node: TrainTaskNode): TrainTaskNode => ({
  ...node,
  name: '骑行',
  intensityType: 'NO_SET',
  intensityValue: { intensityType: 'NO_SET', any: 0 },
})

function trainTaskOf({ parts, exercises, sport }: Session, threshold: number): TrainTaskNode {
  const root = (name: string, children: TrainTaskNode[]) => ({
    kind: 'GROUP',
    name,
    description: null,
    repeatance: 1,
    children,
  })
  if (exercises) return root('力量训练', exercises.map(exerciseNode))
  // Needs at least one part. A lone part becomes the tree itself, without a root group around it.
  const [first, ...others] = parts.map((part) =>
    isRepeats(part) ? repeatsNode(part, threshold) : stepNode(part, threshold),
  )
  if (others.length) return root('间歇训练', [first!, ...others])
  return sport === 'RUN' ? first! : withoutPace(first!)
}

/**
 * Repeats count only their first step, the work: 6 × 1000 m is 6000, whatever the recoveries add.
 * Steps set by time count as 0.
 */
const metresOf = (part: Step | Repeats) =>
  isRepeats(part) ? part.times * (part.steps[0]!.metres ?? 0) : (part.metres ?? 0)

/** A recovery run should be slower than this, in seconds per kilometre. */
export const recoveryLimit = (threshold: number) => Math.round(zone2PaceLimit(threshold)! / 5) * 5

/** The pace range of the longest part; for a recovery run only a limit */
function paceRangeOf({ parts }: Session, threshold: number): string {
  // On a tie the earlier part wins, so the first one is used if all are set by time. An empty list
  // would throw.
  const longest = parts.reduce((best, part) => (metresOf(part) > metresOf(best) ? part : best))
  const step = isRepeats(longest) ? longest.steps[0]! : longest
  const { from, to } = paceBand(step, threshold)
  const isLimit = zoneOf(step, threshold) === 'Z1'
  return isLimit ? `慢于 ${formatClock(recoveryLimit(threshold))}` : `${formatClock(from)}-${formatClock(to)}`
}

/** The id of the race goal to which a race session belongs */
const raceGoalId = (trainSetId: number) =>
  `race-00000000-0000-4000-8000-${String(trainSetId).padStart(12, '0')}`

/**
 * The order of the spreads matters: `planned` overrides the calculated fields before it, and a
 * race's goal and start time override `planned`.
 */
export const sessionDetails = (session: Session, threshold: number, trainSetId: number): TrainSetDetails => ({
  setType: 'SINGLE',
  activityType: session.sport,
  name: session.name,
  description: session.description,
  purpose: session.purpose,
  category: session.category,
  slot: USUAL_START[session.kind] < 720 ? 'AM' : 'PM',
  trainTask: trainTaskOf(session, threshold),
  ...(session.drills && { planAuxiliary: session.drills }),
  ...(session.exercises && { planCoach: { durationMin: STRENGTH_MINUTES } }),
  ...(session.sport === 'RUN' && { paceRange: paceRangeOf(session, threshold) }),
  ...session.planned,
  ...(session.kind === 'race' && { raceGoalId: raceGoalId(trainSetId), scheduledTime: '07:30' }),
})

/** How much of a session was done, in per cent: of its repetitions, else its kilometres, else its minutes; else 100 */
export function completionOf(
  details: TrainSetDetails | null | undefined,
  activities: readonly Activity[],
): number {
  // Extra work is capped: 5 of 6 repetitions give 83, and 7 of 6 give 100.
  const percent = (done: number, planned: number) => Math.min(100, Math.round((100 * done) / planned))
  const block = singleRepeatBlock(details?.trainTask)
  const reps = sumOf(activities.map(repCountOf))
  // One repetition or none doesn't count as a recorded workout, so the distance decides instead.
  if (details?.activityType === 'RUN' && block && reps > 1) return percent(reps, block.repeats)

  const km = trainTaskTotals(details?.trainTask)?.km
  if (km) return percent(sumOf(activities.map(kilometresOf)), km)
  const minutes = details?.planCoach?.durationMin
  // Without repetitions, kilometres or minutes to compare, the session counts as complete, even if
  // there are no activities.
  if (!minutes) return 100
  return percent(
    sumOf(activities.map(({ item }) => parseDurationSeconds(item.summary?.exerciseTime))) / 60,
    minutes,
  )
}
