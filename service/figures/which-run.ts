import { sumOf } from '../../src/lib/checks.ts'
import { daysBetween, shiftDateKey } from '../../src/lib/time.ts'
import { isTrailRun } from '../../src/training/activity/trail.ts'
import { classifyRunIntensityByName, isRaceRun } from '../../src/training/entries/entry-effort.ts'
import { buildRepStructure, type RepBout } from '../../src/training/zones/reps.ts'
import { heartRateState } from '../corrections/heart-rates.ts'
import { lapCorrectionState } from '../corrections/lap-distances.ts'
import { kilometresOf, type Activity } from '../runs/activity.ts'
import { courseName } from '../runs/courses.ts'
import { round } from '../numbers.ts'
import { segmentationOf } from '../runs/segmentation.ts'
import { diaryOf } from '../training/diary.ts'
import type { ParsedQuestion, RunKind } from './parsed-question.ts'
import { latestRun, memoize, runsOfDays, type Glance, type Run } from './glance.ts'
import { dayText } from './words.ts'

/** Which run a question is about, and which kind of run it is */

// ---- Kinds of runs ----

const HARD = new Set(['threshold', 'critical', 'interval', 'speed', 'sprint'])

export const isRace = ({ entry }: Run) => isRaceRun(entry)
/** Races, repetitions, tempo */
export const isHard = (run: Run) => isRace(run) || HARD.has(classifyRunIntensityByName(run.entry))
export const isEasy = (run: Run) => !isHard(run)

/** All reps together. Less is only strides, after a run or before a race. */
const MIN_WORK_METRES = 1500
/** A run with longer blocks is a tempo run. */
const LONGEST_REP_METRES = 3000

const knownReps = new WeakMap<Activity, RepBout[]>()
/** Empty if the run wasn't a session of repetitions */
export function repsOf({ activity }: Run): RepBout[] {
  let reps = knownReps.get(activity)
  if (!reps) {
    const structure = buildRepStructure(segmentationOf(activity)?.segmentation)
    const found = structure.structured ? structure.reps.filter(({ paceSecPerKm }) => paceSecPerKm) : []
    const distances = found.map(({ distanceM }) => distanceM)
    const isSession =
      found.length > 1 && sumOf(distances) >= MIN_WORK_METRES && Math.max(...distances) <= LONGEST_REP_METRES
    knownReps.set(activity, (reps = isSession ? found : []))
  }
  return reps
}

const courseOf = ({ activity }: Run) => activity.outings[0]?.route?.course

/** The routes of the last `days` days, the one with the most runs first */
export function routesRun(glance: Glance, days: number) {
  const routes = new Map<string, { name: string; runs: number; km: number }>()
  for (const run of runsOfDays(glance, days)) {
    const course = courseOf(run)
    if (!course) continue
    const name = courseName(course)
    const { runs, km } = routes.get(name) ?? { runs: 0, km: 0 }
    routes.set(name, { name, runs: runs + 1, km: round(km + kilometresOf(run.activity), 1) })
  }
  return [...routes.values()].sort((a, b) => b.runs - a.runs)
}

// ---- Which run ----

/** The main run of a day: a race or a hard session, otherwise the longest run */
const mainOf = (runs: readonly Run[]): Run | undefined =>
  [...runs].sort(
    (a, b) => Number(isHard(b)) - Number(isHard(a)) || (b.entry.distanceKm ?? 0) - (a.entry.distanceKm ?? 0),
  )[0]

const runsOn = (glance: Glance, day: string) =>
  runsOfDays(glance, daysBetween(day, glance.today) + 1).filter((run) => run.day === day)

/** The first day in the question that isn't in the future */
const dayNamed = ({ parsed, today }: Glance) =>
  parsed.past.find(({ of, from }) => of === 'day' && from <= today)?.from

/** The day that the question names, if the runner didn't run on it */
export function dayWithoutRun(glance: Glance): string | undefined {
  const day = dayNamed(glance)
  const isMissed = day !== undefined && !runsOn(glance, day).length
  return isMissed ? dayText(day, glance.today) : undefined
}

const LONG_SECONDS = 80 * 60
export const isLong = ({ entry }: Run) => (entry.durationSeconds ?? 0) > LONG_SECONDS

/** The watch seems to have recorded the step rate as the heart rate. */
export const hasWrongHeartRate = ({ activity }: Run) => Boolean(heartRateState(activity).suspected?.length)
/** The watch seems to have recorded wrong lap distances. */
export const hasWrongLaps = ({ activity }: Run, { world, userId }: Glance) =>
  lapCorrectionState(diaryOf(world, userId), activity).prominent === true

const RECENT_DAYS = 28
const ifRecent =
  (is: (run: Run, glance: Glance) => boolean) =>
  (run: Run, glance: Glance): boolean =>
    run.day > shiftDateKey(glance.today, -RECENT_DAYS) && is(run, glance)

const WRONG: Record<NonNullable<ParsedQuestion['wrong']>, (run: Run, glance: Glance) => boolean> = {
  heart: ifRecent(hasWrongHeartRate),
  laps: ifRecent(hasWrongLaps),
}
export const IS_OF_KIND: Record<RunKind, (run: Run) => boolean> = {
  race: isRace,
  trail: ({ activity }) => isTrailRun(activity.item.trainResult),
  reps: (run) => repsOf(run).length > 0,
  long: isLong,
  easy: isEasy,
  tempo: (run) => isHard(run) && !isRace(run) && !repsOf(run).length,
  hills: ({ entry }) => entry.name.includes('坡'),
  hard: isHard,
}

/**
 * The run that the question means by its day, name or kind, or that the conversation is about; otherwise the main run
 * of the last day with a run
 */
export const runInQuestion = memoize((glance): Run | undefined => {
  const { parsed, activityId } = glance
  const { name, kind, wrong } = parsed
  const day = dayNamed(glance)
  const onDay = day ? runsOn(glance, day) : []
  const isMeant = wrong ? WRONG[wrong] : kind && IS_OF_KIND[kind]
  const latest = latestRun(glance)
  return (
    onDay.find((run) => run.entry.name === name || isMeant?.(run, glance)) ??
    mainOf(onDay) ??
    (name ? latestRun(glance, ({ entry }) => entry.name === name) : undefined) ??
    (activityId ? latestRun(glance, ({ entry }) => entry.id === activityId) : undefined) ??
    (isMeant ? latestRun(glance, (run) => isMeant(run, glance)) : undefined) ??
    (latest && mainOf(runsOn(glance, latest.day)))
  )
})

export const lastReps = memoize((glance) => {
  const last = runInQuestion(glance)
  return last && repsOf(last).length ? last : latestRun(glance, (run) => repsOf(run).length > 0)
})

/** 上次半马 means the last race of about that length, even if a 10 km race came later. */
const SAME_LENGTH = 0.05
const isAsLong = ({ entry }: Run, km: number) => Math.abs((entry.distanceKm ?? 0) - km) < km * SAME_LENGTH

export const lastRace = memoize((glance) => {
  const { km } = glance.parsed
  const last = runInQuestion(glance)
  const asLong = km ? latestRun(glance, (run) => isRace(run) && isAsLong(run, km)) : undefined
  return asLong ?? (last && isRace(last) ? last : latestRun(glance, isRace))
})

/** An easy run, and the one before it on the same route and at the same intensity */
export const sameRouteRuns = memoize((glance): { place: string; before: Run; run: Run } | null => {
  const last = runInQuestion(glance)
  const run = last && isEasy(last) ? last : latestRun(glance, isEasy)
  const course = run && courseOf(run)
  if (!course) return null
  const isAlike = (other: Run) =>
    courseOf(other) === course && other.entry.intensity === run.entry.intensity && isEasy(other)
  const before = latestRun(glance, (other) => other.day < run.day && isAlike(other))
  return before ? { place: courseName(course), before, run } : null
})
