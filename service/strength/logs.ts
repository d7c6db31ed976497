/*
 * Stores which exercises and sets belong to a strength session, while date, duration and
 * description stay with the activity in the diary. A log refers to its activity by id, and reading
 * looks that activity up each time, so merging or deleting it needs no change to the log. To save,
 * a payload should first pass `isStrengthLog` and its draft be looked up with `loggedActivityId`,
 * because `saveStrengthLog` checks neither. Saving then finds or creates the activity, links it to
 * a planned session, stores the sets and updates the feedback.
 */
import type { LoggedExercise, StrengthLogPayload, StrengthRecord } from '../../src/lib/api/strength.ts'
import { isRecord, sumOf } from '../../src/lib/checks.ts'
import { isDateKey, shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { strengthSetFault } from '../../src/training/strength/sets.ts'
import {
  STRENGTH_KINDS,
  strengthCategoryOf,
  type StrengthKind,
} from '../../src/training/strength/category.ts'
import { todayOf } from '../people.ts'
import { dayOf, type Activity } from '../runs/activity.ts'
import { addManualActivity } from '../training/by-hand.ts'
import { changeActivity, diaryOf, trainSetWithId, type Diary } from '../training/diary.ts'
import { feedbackByActivity } from '../training/feedback.ts'
import { linkRuns } from '../training/linking.ts'
import { worldPart, type World } from '../world.ts'
import { sampleLogs } from './sample-logs.ts'

/** The sets of a strength session. The session's activity is stored like any other. */
export interface StrengthLog {
  /**
   * Identifies one entry, so that sending it again can be recognised. Sample logs use `earlier-`
   * and the activity's id.
   */
  draftId: string
  /**
   * The activity's id when the sets were logged. After a merge it may belong to a part, so look it
   * up with `activityOf` instead of comparing ids directly.
   */
  trainResultId: number
  kind: StrengthKind
  title: string
  exercises: LoggedExercise[]
}

/**
 * By user id. No entry means that the sample logs haven't been made yet; an empty list means that
 * there are none.
 */
const logs = worldPart('strength-logs', () => new Map<number, StrengthLog[]>())

/**
 * Makes the sample logs on first use, from the activities in the diary at that moment. Returns the
 * stored list itself, so pushing to it saves a log.
 */
function logsOf(world: World, userId: number): StrengthLog[] {
  let own = logs(world).get(userId)
  if (!own) {
    own = sampleLogs(diaryOf(world, userId).activities, userId, todayOf(world, userId))
    logs(world).set(userId, own)
  }
  return own
}

/** The activity that has these sets. If it was merged with others, that is the merged one. */
const activityOf = ({ activities }: Diary, { trainResultId }: Pick<StrengthLog, 'trainResultId'>) => {
  // Searches merged activities to any depth. If activity 9 was merged from 4 and 5, a log for 4
  // leads to 9.
  const has = ({ item, parts }: Activity): boolean =>
    item.trainResult.id === trainResultId || Boolean(parts?.some(has))
  return activities.find(has)
}

// ---- Reading ----

const volumeOf = (exercises: readonly LoggedExercise[]) =>
  sumOf(exercises.flatMap(({ sets }) => sets.map(({ weightKg, reps }) => (weightKg ?? 0) * (reps ?? 0))))

/** The logs of the last `days` days, newest first, without those whose activity was deleted */
export function strengthRecords(world: World, userId: number, days: number): StrengthRecord[] {
  const diary = diaryOf(world, userId)
  // Today counts as one of the days: 1 means today only, 28 means today and the 27 days before.
  const from = shiftDateKey(todayOf(world, userId), 1 - days)
  return logsOf(world, userId)
    .flatMap(({ draftId: _, ...log }) => {
      const activity = activityOf(diary, log)
      if (!activity || dayOf(activity) < from) return []
      // Every set counts here, but one without a weight or repetitions adds nothing to the volume.
      // Two sets of 6 × 60 kg make 720 kg.
      const totalSets = sumOf(log.exercises.map(({ sets }) => sets.length))
      // The activity's id must come after the spread, to replace the logged id if the activity was
      // merged.
      return {
        ...log,
        trainResultId: activity.item.trainResult.id,
        date: dayOf(activity),
        totalSets,
        volumeKg: volumeOf(log.exercises),
      }
    })
    .sort((a, b) => b.date.localeCompare(a.date) || b.trainResultId - a.trainResultId)
}

/** Whether the runner did any strength training in the last `days` days, even if its sets weren't logged */
export function hasStrengthTraining(world: World, userId: number, days: number): boolean {
  // Looks at activities and not at logs, so a session without sets counts too.
  const from = shiftDateKey(todayOf(world, userId), 1 - days)
  return diaryOf(world, userId).activities.some(
    (activity) => activity.item.trainResult.activityType === 'STRENGTH' && dayOf(activity) >= from,
  )
}

/** The id of the activity that has the sets of this draft; null if there is none */
export function loggedActivityId(world: World, userId: number, draftId: unknown): number | null {
  const log = logsOf(world, userId).find((one) => one.draftId === draftId)
  // A log outlives its deleted activity; the answer is then null, as for an unknown draft.
  return (log && activityOf(diaryOf(world, userId), log)?.item.trainResult.id) ?? null
}

// ---- Writing ----

const MAX_SETS = 40

/**
 * Whole numbers from 1 to `most`. Numeric strings such as "5" are refused.
 */
const isWithin = (value: unknown, most: number) =>
  Number.isInteger(value) && Number(value) >= 1 && Number(value) <= most
/**
 * Blank text is refused, and surrounding spaces count towards the length.
 */
const isText = (value: unknown, longest: number) =>
  typeof value === 'string' && value.trim() !== '' && value.length <= longest

const isExercise = (exercise: unknown): exercise is LoggedExercise =>
  isRecord(exercise) &&
  isText(exercise.name, 80) &&
  Array.isArray(exercise.sets) &&
  exercise.sets.length > 0 &&
  exercise.sets.every((set) => isRecord(set) && !strengthSetFault(set as never))

export function isStrengthLog(body: unknown, today: DateKey): body is StrengthLogPayload {
  // The date must be known to be a date key before it is compared. Today is allowed, tomorrow
  // isn't.
  if (!isRecord(body) || !isDateKey(body.date) || body.date > today) return false
  const { draftId, title, kind, durationMin, rpe, exercises, startTime } = body
  // `startTime` must be null or a time such as 19:30; leaving it out is refused. The sets are
  // added up last, since that relies on every exercise having a list of them. The limit of 40 is
  // for the whole session.
  return (
    isText(draftId, 64) &&
    isText(title, 80) &&
    (startTime === null || /^([01]\d|2[0-3]):[0-5]\d$/.test(String(startTime))) &&
    STRENGTH_KINDS.includes(kind as StrengthKind) &&
    isWithin(durationMin, 240) &&
    isWithin(rpe, 10) &&
    Array.isArray(exercises) &&
    exercises.length > 0 &&
    exercises.every(isExercise) &&
    sumOf(exercises.map(({ sets }) => sets.length)) <= MAX_SETS
  )
}

/** The watch's activity, to which the sets are added; only for the kind STRENGTH */
function recordedByWatch(world: World, diary: Diary, { date, kind }: StrengthLogPayload) {
  // Logs whose activity was deleted give undefined here, which matches no activity below.
  const logged = logsOf(world, diary.userId).map((log) => activityOf(diary, log))
  // An activity without outings wasn't recorded by a watch. One that already has sets is passed
  // over, so a second log of the same day doesn't land on it.
  return diary.activities.find(
    (activity) =>
      kind === 'STRENGTH' &&
      dayOf(activity) === date &&
      activity.item.trainResult.activityType === 'STRENGTH' &&
      activity.outings.length > 0 &&
      !logged.includes(activity),
  )
}

/** The log's note joins what the activity's description already says. */
function addToRecorded(diary: Diary, activity: Activity, { note }: StrengthLogPayload): Activity {
  const { description } = activity.item.trainResult
  return changeActivity(diary, activity, {
    description: [description, note].filter(Boolean).join('\n') || null,
  })
}

function addManually(diary: Diary, log: StrengthLogPayload): Activity {
  const { date, startTime, title, kind, durationMin, note } = log
  // Without a start time, midnight only fills the field; the change below marks the date as the
  // only known part. Kinds other than STRENGTH become OTHER, with the kind as subtype.
  const activity = addManualActivity(diary, {
    date: `${date}T${startTime ?? '00:00'}`,
    activityType: kind === 'STRENGTH' ? kind : 'OTHER',
    name: title,
    ...(note && { description: note }),
    durationSeconds: durationMin * 60,
  })
  return changeActivity(diary, activity, {
    ...(kind !== 'STRENGTH' && { activitySubType: kind }),
    ...(!startTime && { nativeMetricsJson: { datePrecision: 'DATE_ONLY', activityDate: date } }),
  })
}

/** The planned session that the log names, otherwise an unfinished one of the same day and kind */
function planFor(diary: Diary, { correspondingTrainSetId, date, kind }: StrengthLogPayload) {
  // A session named by the log is taken whatever its day or kind. If that yields none, the search
  // below applies.
  const linked = correspondingTrainSetId && trainSetWithId(diary, correspondingTrainSetId)
  return (
    linked ||
    diary.trainSets.find(
      (plan) => plan.date === date && !plan.correspondingTrainResultId && strengthCategoryOf(plan) === kind,
    )
  )
}

export function saveStrengthLog(world: World, userId: number, log: StrengthLogPayload): number {
  const diary = diaryOf(world, userId)
  // Must run before the new log is pushed, or the activity would count as already having sets.
  const recorded = recordedByWatch(world, diary, log)
  const activity = recorded ? addToRecorded(diary, recorded, log) : addManually(diary, log)
  const { id, correspondingTrainSetId, correspondingTeamTrainSetId } = activity.item.trainResult
  // An activity that already fulfils a planned session keeps that link.
  const plan = (correspondingTrainSetId ?? correspondingTeamTrainSetId) ? undefined : planFor(diary, log)
  if (plan) linkRuns(diary, plan.id, [activity])
  const { draftId, title, exercises, rpe } = log
  logsOf(world, userId).push({ draftId, trainResultId: id, kind: log.kind as StrengthKind, title, exercises })
  // The runner may have told how it felt before logging the sets.
  const earlier = feedbackByActivity(world).get(id)
  // The order matters: nulls stand for unanswered questions, earlier answers replace them, and the
  // last two fields win over both. An earlier feeling is kept, otherwise effort 9 to 10 gives
  // HARD, 4 to 8 OK and 1 to 3 EASY. The effort itself is always the log's.
  feedbackByActivity(world).set(id, {
    exists: true,
    painPresent: null,
    painKind: null,
    painSeverity: null,
    painLocations: null,
    painImpact: null,
    illnessPresent: null,
    note: null,
    ...earlier,
    completionFeeling: earlier?.completionFeeling ?? (rpe > 8 ? 'HARD' : rpe > 3 ? 'OK' : 'EASY'),
    perceivedEffort: rpe,
  })
  return id
}
