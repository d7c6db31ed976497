import { isRecord, trimmedText } from '../checks'

/** What a plan says about one session: its segments, its exercises and the coach's reasons. */

/** An auxiliary item of a session (a drill, a core exercise …). */
export interface PlanAuxiliaryItem {
  name?: string | null
  category?: string | null
  auxType?: string | null
  sets?: number | null
  reps?: number | string | null
  durationS?: number | null
  restS?: number | null
  load?: string | number | null
  cue?: string | null
  why?: string | null
  moveKey?: string | null
  note?: string | null
  source?: string | null
}

export interface SegmentRecovery {
  zone?: string | null
  distanceKm?: number | null
  durationS?: number | null
  /** jog, walk or stand */
  mode?: string | null
  /** Whether the recovery also follows the last rep, as it always does in calendar workouts */
  afterLast?: boolean
}

/** `fast` and `slow` in seconds per km */
interface WorkPaceRange {
  fast?: number | null
  slow?: number | null
  text?: string | null
}

export interface PlanSegment extends PlanAuxiliaryItem {
  /** ordered-work, recovery: steps of reps that are listed one by one; technique: an auxiliary item; warmup */
  kind?: string | null
  /** work, warmup or cooldown */
  segmentRole?: string | null
  zone?: string | null
  /** For one repetition */
  distanceKm?: number | null
  repeat?: number | null
  pace?: string | null
  paceBand?: string | null
  workPaceRange?: WorkPaceRange | null
  repPaces?: { rep: number; repText: string }[] | null
  /** How far the coach's pace is outside the zone; positive if it is slower */
  paceOutsideBand?: { gapSecPerKm?: number | null; zone?: string | null } | null
  recovery?: SegmentRecovery | null
  drills?: string[] | null
  strides?: { reps?: number | null; m?: number | null } | null
}

export interface SessionExercise {
  name?: string | null
  sets?: number | null
  reps?: number | string | null
  durationS?: number | null
  workS?: number | null
  restS?: number | null
  restSeconds?: number | null
  load?: string | number | null
  cue?: string | null
  moveKey?: string | null
}

/** The coach's notes on a session; planned sessions have them as `planCoach`. */
export interface SessionCoachNotes {
  detail?: {
    why?: string | null
    role?: string | null
    dose?: string | null
    less?: string | null
    more?: string | null
    expected?: string | null
    invalidation?: string | null
    evidence?: string | null
  } | null
  task?: { focus?: string | null; raceSegment?: string | null } | null
  workShape?: { doseWhy?: string | null; stimulus?: string | null } | null
  designKeyId?: string | null
  intent?: string | null
  placement?: string | null
  progression?: string | null
  why?: string | null
  blocks?: string[] | null
  intensityNote?: string | null
  /** circuit or tabata */
  format?: string | null
  rounds?: number | null
  roundRestS?: number | null
  auxType?: string | null
}

export interface PlanCoachNotes extends SessionCoachNotes {
  durationMin?: number | null
  casebookSource?: unknown
}

/** A session of a generated plan. Other planned sessions are converted to this form to be shown. */
export interface AiPlanSession extends SessionCoachNotes {
  slot?: string | null
  activityType?: string | null
  activitySubType?: string | null
  conditioningKind?: string | null
  purpose?: string | null
  zone?: string | null
  distanceKm?: number | null
  durationMin?: number | null
  pace?: string | null
  paceBand?: string | null
  workPaceRange?: WorkPaceRange | null
  segments?: PlanSegment[] | null
  /** `segments` ends before the session does. */
  segmentsTruncated?: boolean | null
  casebookSource?: CasebookSource | null
  exercises?: SessionExercise[] | null
  note?: string | null
  coachIntent?: string | null
  /** KEY, ACTIVATION, RECOVERY, SUPPORT or TECHNIQUE */
  sessionRole?: string | null
  userEdited?: boolean | null
}

// ---- Strong runners whose training the coach refers to ----

export interface CasebookSource {
  caseId: string
  /** named_public: may be shown by name */
  visibilityTier?: string
  displayName?: string | null
  athleteBadge?: string | null
  headline?: string | null
  event?: string | null
  /** Weeks of the plan, ascending */
  weeks?: number[]
}

const ascendingWeeks = (weeks: readonly unknown[]): number[] => {
  const numbers = weeks.filter(
    (week): week is number => typeof week === 'number' && Number.isFinite(week) && week > 0,
  )
  return [...new Set(numbers.map(Math.trunc))].sort((a, b) => a - b)
}

/** The optional texts, each with its older spelling */
const CASE_TEXTS = {
  displayName: 'display_name',
  athleteBadge: 'athlete_badge',
  headline: 'headline',
  event: 'event',
} as const

export function toPlanCasebookSource(value: unknown): CasebookSource | null {
  if (!isRecord(value)) return null
  const read = (key: string, older: string) => (key in value ? value[key] : value[older])
  const caseId = trimmedText(read('caseId', 'case_id'))
  if (!caseId) return null

  const source: CasebookSource = { caseId }
  const visibilityTier = trimmedText(read('visibilityTier', 'visibility_tier'))
  if (visibilityTier) source.visibilityTier = visibilityTier
  for (const [key, older] of Object.entries(CASE_TEXTS)) {
    const text = read(key, older)
    if (text !== undefined) source[key as keyof typeof CASE_TEXTS] = trimmedText(text) || null
  }
  const weeks = ascendingWeeks(Array.isArray(value.weeks) ? value.weeks : [])
  if (weeks.length) source.weeks = weeks
  return source
}

/** A plan's reference cases, each once with all its weeks. */
export function toReferencedCases(list: unknown): CasebookSource[] {
  const cases = new Map<string, CasebookSource>()
  for (const entry of Array.isArray(list) ? list : []) {
    const source = toPlanCasebookSource(entry)
    if (!source) continue
    const first = cases.get(source.caseId)
    if (!first) cases.set(source.caseId, source)
    else if (source.weeks) first.weeks = ascendingWeeks([...(first.weeks ?? []), ...source.weeks])
  }
  return [...cases.values()]
}

/** Returns the same list if no item changes, so that unchanged branches of a plan stay the same objects. */
function mapChanged<T>(items: readonly T[], change: (item: T) => T): readonly T[] {
  const changed = items.map(change)
  return changed.some((item, index) => item !== items[index]) ? changed : items
}

const changeList =
  (key: string, change: (item: unknown) => unknown) =>
  (holder: unknown): unknown => {
    if (!isRecord(holder) || !Array.isArray(holder[key])) return holder
    const list = mapChanged(holder[key], change)
    return list === holder[key] ? holder : { ...holder, [key]: list }
  }

function readSessionCase(session: unknown): unknown {
  if (!isRecord(session)) return session
  const { casebook_source: older, casebookSource: source = older } = session
  return source === undefined ? session : { ...session, casebookSource: toPlanCasebookSource(source) }
}

/** Brings the reference cases in all sessions to the one form that views read. */
export function normalizePlanWeeks<T>(weeks: readonly T[]): T[] {
  return weeks.map(changeList('days', changeList('sessions', readSessionCase))) as T[]
}
