/*
 * Flattens a session's task tree into segments, gives them paces, and joins them with texts,
 * totals and coach notes in one display record. `segmentsOf` is the core: it walks the tree, folds
 * a simple repeat into one segment, finds the segments that the session's pace is meant for, and
 * fills in missing paces on those same objects. `buildSessionDisplay` and `sessionPace` both go
 * through it. Absent values become undefined along the way, because the `??` fallbacks and the
 * final `withoutUndefined` rely on that. The casebook badge stands apart and uses none of this.
 */
import {
  toPlanCasebookSource,
  type AiPlanSession,
  type CasebookSource,
  type PlanCoachNotes,
  type PlanSegment,
  type SessionCoachNotes,
} from '@/lib/api/plan-sessions'
import { type TrainSetDetails, type TrainTaskNode } from '@/lib/api/records'
import { isRecord, parseJson, sumOf, trimmedText } from '@/lib/checks'
import type { PaceBand, PaceRange } from '../inputs/pace-range'
import type { Quantity } from '../quantities'
import { ownPaceOf } from '../zones/own-paces'
import { childrenOf, isGroupNode, isRecoveryStep, repeatCountOf } from '../workout/tree'
import {
  isJsonText,
  isPlaceholderSessionName,
  localizeUnits,
  orderedPaceRecord,
  paceFromText,
  storedPaceText,
} from '../workout/coach-words'
import { mentionsHill } from '../workout/hills'
import { paceOfNode } from '../workout/pace'
import { normalizeSportType } from '../workout/sport'
import { areStrides, stretchesOfSegment } from '../workout/strides'
import { zoneFromRunningName } from '../workout/zone-names'
import { strengthExercisesFromTask, taskDistanceKm, taskDurationSeconds } from '../workout/targets'
import { trainTaskTotals, walkWorkout, type WalkedStep } from '../workout/walk'

/** Converts planned sessions to the form that a generated plan's sessions have, so that both are shown alike. */

const MAX_SEGMENTS = 160

// ---- Texts ----

const REASON_KEYS = ['why', 'purpose', 'role', 'description']

/**
 * The order of `REASON_KEYS` decides: a record with both `why` and `role` gives its `why`. Empty
 * texts are passed over.
 */
function reasonIn(value: unknown): string {
  if (!isRecord(value)) return ''
  const texts = REASON_KEYS.map((key) => trimmedText(value[key]))
  return localizeUnits(texts.find(Boolean))
}

/** The text itself or, if it is JSON, the first reason in this record; empty if there is none */
export function plainSessionText(value: unknown): string {
  if (typeof value !== 'string') return reasonIn(value)
  const text = value.trim()
  return isJsonText(text) ? reasonIn(parseJson(text)) : localizeUnits(text)
}

// ---- Paces ----

type Bands = readonly PaceBand[] | null
/**
 * Gives undefined, not null, so that `withoutUndefined` can drop the field.
 */
const recordOf = (pace: PaceRange | null) => (pace ? storedPaceText(pace.fast, pace.slow) : undefined)

// ---- Segments ----

/** A copy without the fields that are undefined */
export function withoutUndefined<T extends object>(record: T): T {
  // Null, 0, false and empty strings stay: a segment by time keeps its `distanceKm` of 0, and a
  // session its empty `slot`.
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as T
}

/**
 * Zero, negative numbers, NaN and null all become undefined, so `??` moves on to the next source.
 */
const aboveZero = (value: number | null | undefined) => (value && value > 0 ? value : undefined)

/**
 * Undefined without a step, or for one with neither time nor distance. `afterLast` is true because
 * the recovery is a child of the repeated group and so belongs to its last round, too.
 */
function recoveryOf(step: TrainTaskNode | undefined): PlanSegment['recovery'] | undefined {
  const durationS = aboveZero(step && taskDurationSeconds(step))
  const distanceKm = aboveZero(step && taskDistanceKm(step))
  if (!durationS && !distanceKm) return undefined
  return withoutUndefined({
    zone: step?.intensityValue?.zone || 'Z1',
    durationS,
    distanceKm,
    afterLast: true,
  })
}

/**
 * The only step of a group, with the recovery after it if there is one: they can be shown as one segment. Null for
 * anything else
 */
function foldableSteps(group: TrainTaskNode): [TrainTaskNode, TrainTaskNode?] | null {
  // A plain step has no children, so it ends here with null as well, and `segmentOf` then uses the
  // node itself.
  const [work, recovery, ...others] = childrenOf(group)
  if (!work || others.length || isGroupNode(work) || isRecoveryStep(work)) return null
  if (!recovery) return [work]
  return !isGroupNode(recovery) && isRecoveryStep(recovery) ? [work, recovery] : null
}

/**
 * Only a group outside any other repeat is folded. Inside one, its steps must stay in their
 * running order, round after round, and are marked by `kind` instead.
 */
const isFoldable = (group: TrainTaskNode, isRepeated: boolean) =>
  !isRepeated && repeatCountOf(group) > 1 && foldableSteps(group) !== null

/**
 * A group of 6 with 800 m and a 200 m recovery becomes one segment: `distanceKm` 0.8, `repeat` 6
 * and a `recovery` of 0.2 km.
 */
function segmentOf({ node, zone, isRepeated }: WalkedStep): PlanSegment | null {
  const folded = foldableSteps(node)
  const [step, recovery] = folded ?? [node]
  const distanceKm = aboveZero(taskDistanceKm(step))
  const durationS = aboveZero(taskDurationSeconds(step))
  // A step without an amount gives no segment; the caller skips it and walks on.
  if (!distanceKm && !durationS) return null
  const isRecovery = isRecoveryStep(step)
  // A recovery doesn't take over the zone of its surroundings. Other steps prefer the zone in
  // their own name to the one handed down by the walk. A zone set on the step itself beats both.
  const stepZone = isRecovery ? '' : (zoneFromRunningName(step.name) ?? zone ?? '')
  return withoutUndefined({
    zone: step.intensityValue?.zone || stepZone,
    distanceKm: distanceKm ?? 0,
    durationS,
    repeat: folded ? repeatCountOf(node) : 1,
    pace: recordOf(paceOfNode(step)),
    kind: isRepeated ? (isRecovery ? 'recovery' : 'ordered-work') : undefined,
    recovery: recoveryOf(recovery),
  })
}

/**
 * 6 × 0.8 km counts as 4.8, and a segment by time as 0. The assertions hold for what `segmentOf`
 * makes, since it sets both fields.
 */
const kmOf = (segments: readonly PlanSegment[]) =>
  sumOf(segments.map(({ distanceKm, repeat }) => distanceKm! * repeat!))

/**
 * Covers both forms of a repetition: folded into one segment, or written out round by round.
 */
const isRep = ({ repeat, kind }: PlanSegment) => repeat! > 1 || kind === 'ordered-work'

/**
 * The segments for which the session's pace is meant: its repetitions or, if it has none or only strides, its run. A
 * warm-up before strides is that run if there is no other.
 */
function pacedWork(work: readonly PlanSegment[], segments: readonly PlanSegment[]): readonly PlanSegment[] {
  // A lone segment takes the pace even if it counts as a warm-up.
  if (segments.length === 1) return segments
  const reps = work.filter(isRep)
  // `work` holds the same objects as `segments`, so `includes` tells by identity which segments
  // are warm-up or rest. Copying them in between would break this.
  const stretches = segments.flatMap((segment) => stretchesOfSegment(segment, !work.includes(segment)))
  if (reps.length && !areStrides(stretches)) return reps
  const runs = work.filter((segment) => !isRep(segment))
  return runs.length ? runs : segments.filter((segment) => !isRep(segment))
}

/**
 * Each segment gets the first known of these paces: its step's; the session's, if that is meant for this segment; the
 * runner's own in this zone, except for hill repeats.
 */
function segmentsOf(
  { trainTask: task, name, purpose }: TrainSetDetails,
  paceOfWork: string | undefined,
  bands: Bands,
) {
  const isHilly = mentionsHill(name) || mentionsHill(purpose)
  const segments: PlanSegment[] = []
  const work: PlanSegment[] = []
  // False if the walk was cut short, which becomes `truncated`.
  const isWhole = walkWorkout(
    task,
    (step) => {
      // Checked before adding, so a workout of exactly 160 steps is still whole and only a further
      // step stops the walk. The bare `return` below doesn't stop it.
      if (segments.length === MAX_SEGMENTS) return false
      const segment = segmentOf(step)
      if (!segment) return
      segments.push(segment)
      if (!step.isWarmupOrRest) work.push(segment)
    },
    { everyRound: true, whole: isFoldable },
  )
  const paced = pacedWork(work, segments)
  for (const segment of segments) {
    // Paces are written into the shared objects, so `paced` has the final ones when they are
    // compared below.
    const meant = paced.includes(segment) ? paceOfWork : undefined
    const own = isHilly && isRep(segment) ? null : ownPaceOf(bands, segment.zone)
    const pace = segment.pace ?? meant ?? recordOf(own)
    if (pace) segment.pace = pace
  }
  // The session's zone comes from this segment: the first folded repeat, or else simply the first
  // segment.
  const main = paced.find(({ repeat }) => repeat! > 1) ?? segments[0]
  // A missing pace counts as a value of its own. Two segments at the same pace give that pace; if
  // one of them has none, or a different one, the session's pace is used.
  const [first, ...others] = new Set(paced.map(({ pace }) => pace))
  return { segments, main, pace: (others.length ? undefined : first) ?? paceOfWork, truncated: !isWhole }
}

// ---- The record ----

const SPORTS = ['RUN', 'RIDE', 'SWIM', 'STRENGTH', 'OTHER']
/**
 * In characters. A longer description doesn't serve as purpose and ends up in the note.
 */
const LONGEST_PURPOSE = 24
/**
 * The 160 in this text has to agree with `MAX_SEGMENTS`.
 */
const TRUNCATION_NOTE = '训练步骤较多，仅展示前 160 段或受深度限制的部分；请查看完整课表。'

/**
 * The first usable text wins: purpose, then a name that is no placeholder, then a short
 * description. An empty description passes the length check but is falsy, so the fixed text
 * follows.
 */
function purposeOf({ purpose, name, description }: TrainSetDetails): string {
  const title = plainSessionText(name)
  const text = plainSessionText(description)
  return (
    plainSessionText(purpose) ||
    (!isPlaceholderSessionName(title) && title) ||
    (text.length <= LONGEST_PURPOSE && text) ||
    '按计划完成这一节训练'
  )
}

const techniqueSegments = (details: TrainSetDetails): PlanSegment[] =>
  (Array.isArray(details.planAuxiliary) ? details.planAuxiliary : [])
    .filter((item) => item?.name)
    .map((item) => {
      // Drops null as well as undefined. `kind` is set last and so replaces one that the item
      // brings along.
      const known = Object.entries(item).filter(([, value]) => value != null)
      return { ...Object.fromEntries(known), kind: 'technique' }
    })

/**
 * Empty texts, empty lists and zeros become undefined here. Otherwise an empty `format` would
 * block the fallback to the strength plan, which uses `??`.
 */
function coachReasons(coach: PlanCoachNotes): SessionCoachNotes {
  return {
    detail: coach.detail || undefined,
    task: coach.task || undefined,
    workShape: coach.workShape || undefined,
    designKeyId: coach.designKeyId || undefined,
    intent: coach.intent || undefined,
    placement: coach.placement || undefined,
    progression: coach.progression || undefined,
    why: coach.why || undefined,
    blocks: coach.blocks?.length ? coach.blocks : undefined,
    intensityNote: coach.intensityNote || undefined,
    format: coach.format || undefined,
    rounds: aboveZero(coach.rounds),
    roundRestS: aboveZero(coach.roundRestS),
    auxType: coach.auxType || undefined,
  }
}

/**
 * For runs: the pace of the work if it is the same throughout, else the one that the session names. `bands` are the
 * runner's own paces, if known.
 */
export function sessionPace(
  details: TrainSetDetails | null | undefined,
  bands: Bands = null,
): Quantity | null {
  // A session without an activity type counts as a run.
  const { activityType, paceRange } = details ?? {}
  if (normalizeSportType(activityType || 'RUN') !== 'RUN') return null
  return paceFromText(segmentsOf(details ?? {}, paceRange?.trim() || undefined, bands).pace)
}

export function buildSessionDisplay(
  source: TrainSetDetails | null | undefined,
  bands: Bands = null,
): AiPlanSession {
  const details = source ?? {}
  const task = details.trainTask
  const coach = details.planCoach ?? {}
  const sport = String(details.activityType ?? '').toUpperCase()
  // An unknown or missing sport is shown as a run.
  const activityType = SPORTS.includes(sport) ? sport : 'RUN'
  const isAuxiliary = activityType === 'STRENGTH' || activityType === 'OTHER'
  // Strength tasks are shown as exercises, so none of their steps become segments. The runner's
  // own paces apply to no other sport.
  const { segments, main, pace, truncated } = segmentsOf(
    activityType === 'STRENGTH' ? {} : details,
    orderedPaceRecord(details.paceRange) || undefined,
    activityType === 'RUN' ? bands : null,
  )
  const workKm = kmOf(segments)
  // The segments of a truncated workout cover only its beginning, so its distance must come from
  // the whole tree.
  const totals = truncated || isAuxiliary ? trainTaskTotals(task) : null
  const taskSeconds = isAuxiliary && task ? totals?.seconds || taskDurationSeconds(task) : null
  // Technique items are added after `workKm` was summed, as they may lack the `distanceKm` and
  // `repeat` that `kmOf` multiplies.
  const allSegments = [...segments, ...techniqueSegments(details)]

  const reasons = coachReasons(coach)
  const strength = isAuxiliary ? strengthExercisesFromTask(task) : null
  const purpose = purposeOf(details)
  const description = plainSessionText(details.description)
  // A description that already serves as purpose or as the coach's reason isn't repeated in the
  // note.
  const isExtra = description !== purpose && description !== coach.detail?.why
  const slot = String(details.slot ?? '').toUpperCase()

  // `format`, `rounds` and `roundRestS` must follow the spread of `reasons`, whose undefined
  // values would otherwise overwrite them. A task of 20 seconds rounds to 0 minutes and is raised
  // to 1.
  return withoutUndefined({
    slot: slot === 'AM' || slot === 'PM' ? slot : '',
    activityType,
    sessionRole: details.planKeySession ? 'KEY' : undefined,
    conditioningKind: details.conditioningKind || undefined,
    purpose,
    zone: main?.zone,
    distanceKm: aboveZero(truncated ? totals?.km : workKm),
    durationMin:
      aboveZero(coach.durationMin) ?? (taskSeconds ? Math.max(1, Math.round(taskSeconds / 60)) : undefined),
    pace,
    segments: allSegments.length ? allSegments : undefined,
    segmentsTruncated: truncated || undefined,
    ...reasons,
    format: reasons.format ?? (strength?.rounds ? 'circuit' : undefined),
    rounds: reasons.rounds ?? strength?.rounds,
    roundRestS: reasons.roundRestS ?? strength?.roundRestS,
    casebookSource: toPlanCasebookSource(coach.casebookSource) ?? undefined,
    exercises: strength?.exercises,
    note: [isExtra && description, truncated && TRUNCATION_NOTE].filter(Boolean).join(' ') || undefined,
  })
}

// ---- Reference cases ----

export interface CasebookBadge {
  isNamedPublic: boolean
  /**
   * Trimmed; empty if the source has none, as is `athleteBadge`.
   */
  displayName: string
  athleteBadge: string
  compactLabel: string
}

export function casebookBadge(source: CasebookSource | null | undefined): CasebookBadge | null {
  const displayName = source?.displayName?.trim() ?? ''
  const athleteBadge = source?.athleteBadge?.trim() ?? ''
  if (!displayName && !athleteBadge) return null
  // The tier alone isn't enough: without a name, the label would end in a bare @, so the general
  // one is used.
  const isNamedPublic = source?.visibilityTier === 'named_public' && displayName !== ''
  const compactLabel = isNamedPublic ? `公开案例 · @${displayName}` : '高水平案例'
  return { isNamedPublic, displayName, athleteBadge, compactLabel }
}
