import type { PlanCoachNotes } from '../../src/lib/api/plan-sessions.ts'
import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import { buildSessionDisplay } from '../../src/training/session/display.ts'
import { sessionTotalKm } from '../../src/training/session/texts.ts'
import { sessionDetails } from './planned.ts'
import type { Repeats, Session, SessionKind, Step } from './sessions.ts'
import type { MadePlan } from '../plan-maker/plan.ts'
import type { PlanSegment, PlanSession } from '../plan-maker/records.ts'
import type { PlanWeek } from '../plan-maker/week.ts'

/** Converts sessions between the forms that plans, sample runners and calendars use. */

type Segment = PlanSegment & { distanceKm: number }

const isRun = (segment: PlanSegment): segment is Segment =>
  segment.kind !== 'technique' && !!segment.distanceKm

const ROLES = { warmup: 'WARMUP', work: 'WORK', cooldown: 'COOLDOWN' } as const
const isRepeated = ({ repeat = 1 }: PlanSegment) => repeat > 1
const JOG = 0.7
/** Segments without a pace, such as hill repeats, are run at this effort. */
const BY_FEEL = 1.06

/** In a session with repeats, all other segments without a role count as warm-up. */
function partOf(segment: Segment, threshold: number, hasRepeats: boolean): Step | Repeats {
  const { segmentRole, distanceKm, repeat = 1, workPaceRange: range, recovery } = segment
  const usualRole = hasRepeats && !isRepeated(segment) ? 'warmup' : 'work'
  const metres = Math.round(distanceKm * 1000)
  const step: Step = {
    role: ROLES[segmentRole ?? usualRole],
    effort: range ? (2 * threshold) / (range.fast + range.slow) : BY_FEEL,
    metres,
    pace: range ? { from: range.fast, to: range.slow } : null,
  }
  if (repeat === 1) return step
  const { distanceKm: jogKm = 0, durationS } = recovery ?? {}
  const rest = durationS
    ? { effort: 0, seconds: durationS }
    : { effort: JOG, metres: Math.round(jogKm * 1000) }
  return { times: repeat, steps: [step, { role: 'RECOVERY', ...rest }] }
}

/** The easy segment after the repetitions at this place, or the one before them; it must be longer than `km`. */
const easyBeside = (segments: readonly PlanSegment[], at: number, km = 0) =>
  [segments[at + 1], segments[at - 1]].find(
    (one) => one && isRun(one) && !isRepeated(one) && one.segmentRole !== 'work' && one.distanceKm > km,
  )

/**
 * `Repeats` also have a jog after the last repetition. If the plan has none there, the jog's distance is taken from the
 * easy segment beside the repetitions, if that is long enough.
 */
function withLastJogs(run: readonly Segment[]): Segment[] {
  const now = run.map((segment) => ({ ...segment }))
  for (const [at, segment] of now.entries()) {
    const { distanceKm: jogKm = 0, afterLast } = segment.recovery ?? {}
    const beside = isRepeated(segment) && !afterLast && easyBeside(now, at, jogKm)
    if (beside) beside.distanceKm! -= jogKm
  }
  return now
}

/** The reverse, for a session of the coach that was changed in the calendar */
function withoutLastJogs(segments: readonly PlanSegment[]): PlanSegment[] {
  const now = segments.map((segment) => ({ ...segment }))
  for (const [at, segment] of now.entries()) {
    const { distanceKm: jogKm, afterLast, ...recovery } = segment.recovery ?? {}
    const beside = jogKm && afterLast && easyBeside(now, at)
    if (!beside) continue
    segment.recovery = { mode: 'jog', ...recovery, distanceKm: jogKm }
    beside.distanceKm = Math.round((beside.distanceKm! + jogKm) * 100) / 100
  }
  return now
}

const WORDS: Record<string, { kind: SessionKind; name?: string }> = {
  有氧跑: { kind: 'easy' },
  恢复跑: { kind: 'recovery' },
  第二练: { kind: 'recovery', name: '恢复跑' },
  长距离: { kind: 'long' },
  长距离带比赛配速: { kind: 'long' },
  赛前激活: { kind: 'activation' },
  比赛: { kind: 'race' },
  有氧骑行: { kind: 'ride', name: '骑行' },
  上坡跑: { kind: 'repeats', name: '上坡' },
  重复跑: { kind: 'repeats' },
}

const CATEGORIES: Record<string, string> = {
  Z1: '恢复',
  Z2: '有氧',
  Z3: '有氧阈值',
  Z4: '无氧阈值',
  Z5: '无氧阈值',
  Z6: '速度',
  Z7: '速度',
}

function nameOf({ purpose, segments = [] }: PlanSession): string {
  const repeats = segments.find(isRepeated)
  const known = WORDS[purpose]?.name ?? purpose
  if (!repeats) return known
  const text = `${repeats.repeat} × ${Math.round(repeats.distanceKm! * 1000)} 米`
  if (repeats.segmentRole !== 'work') return `${known} + ${text}`
  return purpose === '上坡跑' ? `${known} ${text}` : text
}

/** Leaves out undefined fields, as JSON does */
const known = <T extends object>(fields: T) =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as T

/** The plan's session for each `planCoach` object; a workout that is edited in the calendar gets a new object. */
const origins = new WeakMap<object, PlanSession>()

/** The coach's sentence on a session, which is its description until the runner writes a note */
export const sentenceOf = ({ coachIntent, task }: PlanSession) => coachIntent ?? task?.focus

/** The session's place in the plan, and the coach's notes on it */
export function calendarNotes(
  { plan, arc }: Pick<MadePlan, 'plan' | 'arc'>,
  { week, block, intensityKeySessions }: PlanWeek,
  planned: PlanSession,
): TrainSetDetails {
  const { raceProject, raceDate, goal } = plan
  const { durationMin, detail, task, workShape, designKeyId, casebookSource, slot, conditioningKind } =
    planned
  const design = intensityKeySessions.find(({ id }) => id === designKeyId)
  const planCoach: PlanCoachNotes = known({
    durationMin,
    task,
    workShape,
    designKeyId,
    casebookSource,
    detail: design ? { ...detail, why: design.note } : detail,
    progression: design?.progression,
  })
  origins.set(planCoach, planned)
  return {
    source: 'AI',
    ...(slot && { slot }),
    // The plan's own pace text. For intervals it is the pace of the repetitions; hill repetitions have none.
    ...(planned.activityType === 'RUN' && { paceRange: planned.pace?.replace(/^(.*)–(.*)\/.*/, '$1-$2') }),
    ...(conditioningKind && { activityType: planned.activityType, conditioningKind }),
    planCoach,
    planWeek: week,
    planTotalWeeks: arc.weeks,
    planPhase: block,
    ...(raceDate ? { planRace: raceProject, planRaceDate: raceDate } : { planGoal: goal }),
    ...(planned.sessionRole === 'KEY' && { planKeySession: true }),
  }
}

export function toSession(planned: PlanSession, threshold: number): Session {
  const { purpose, activityType, segments = [], exercises, durationMin, zone } = planned
  const isStrength = exercises !== undefined
  const run = segments.filter(isRun)
  return {
    kind: isStrength ? 'strength' : (WORDS[purpose]?.kind ?? 'intervals'),
    sport: isStrength ? 'STRENGTH' : (activityType as 'RUN'),
    name: nameOf(planned),
    purpose,
    description: sentenceOf(planned) ?? null,
    category: CATEGORIES[zone ?? ''] ?? null,
    parts: run.length
      ? withLastJogs(run).map((segment) => partOf(segment, threshold, run.some(isRepeated)))
      : [{ role: 'WORK', effort: isStrength ? 0.4 : 0.74, seconds: durationMin * 60 }],
    ...(exercises && {
      exercises: exercises.map(({ name, sets, reps, durationS, restS }) => ({
        name,
        sets,
        reps,
        holdSeconds: durationS,
        restSeconds: restS,
      })),
    }),
    ...(segments.length > run.length && { drills: segments.filter(({ kind }) => kind === 'technique') }),
  }
}

export const detailsOf = (
  made: Pick<MadePlan, 'plan' | 'arc' | 'threshold'>,
  week: PlanWeek,
  planned: PlanSession,
) =>
  sessionDetails(
    {
      ...toSession(planned, made.threshold),
      // A race is named after its distance.
      ...(planned.purpose === '比赛' && { name: made.plan.raceProject! }),
      planned: calendarNotes(made, week, planned),
    },
    made.threshold,
    0,
  )

const workoutText = ({ activityType, conditioningKind = null, trainTask, planCoach }: TrainSetDetails) =>
  JSON.stringify([activityType, conditioningKind, trainTask, planCoach])

/**
 * A session as the runner has sent it. If they only changed its words, it stays the same session for the plan, with its
 * paces, its drills and the coach's reasons.
 */
export function withSameNotes(sent: TrainSetDetails, stored?: TrainSetDetails | null): TrainSetDetails {
  if (!stored?.planCoach) return sent
  const isSame = workoutText(sent) === workoutText(stored)
  const details = isSame ? { ...sent, planCoach: stored.planCoach } : sent
  // A changed workout may lack the coach's sentence, which would then look like the runner's note. A session of another
  // kind has no purpose any more, and keeps the sentence only as its description.
  const [coachIntent, after] = [sentenceOf(toPlanSession(stored)), toPlanSession(details)]
  const keepsSentence = details.purpose || details.description === coachIntent
  if (keepsSentence && sentenceOf(after) !== coachIntent) read.set(details, { ...after, coachIntent })
  return details
}

const read = new WeakMap<TrainSetDetails, PlanSession>()

/** A calendar session in the form of a plan's session; always the same object for the same details */
export function toPlanSession(details: TrainSetDetails): PlanSession {
  const known = origins.get(details.planCoach ?? details) ?? read.get(details)
  if (known) return known
  const session = buildSessionDisplay(details)
  // The display has the same fields with looser types. As in a plan, the distance includes the jogs.
  const planned = { ...session, distanceKm: sessionTotalKm(session) ?? undefined } as PlanSession
  const isByCoach = Object.keys(details.planCoach ?? {}).length > 0
  if (isByCoach && planned.segments) planned.segments = withoutLastJogs(planned.segments)
  read.set(details, planned)
  return planned
}
