/*
 * Turns training that the runner tells about into draft records with ids of their own. Activities
 * are compared with what is already recorded on the same day, so that the card can point out a
 * likely duplicate. A missing distance may be estimated from the runner's threshold. Strength
 * takes a separate path with assumed values for what wasn't told. Nothing is stored here.
 */
import { randomUUID } from 'node:crypto'
import { parseDurationSeconds } from '../../../src/lib/durations.ts'
import type { DateKey } from '../../../src/lib/time.ts'
import { normalizeSportType } from '../../../src/training/workout/sport.ts'
import { thresholdToday } from '../../figures/ability.ts'
import { activitiesOf, type Glance } from '../../figures/glance.ts'
import { round } from '../../numbers.ts'
import { dayOf } from '../../runs/activity.ts'
import { reportedActivities, reportedStrength, type ReportedTraining } from '../changes/reported.ts'

/** Drafts training that no device recorded. The runner confirms it before it is stored. */

/** The speed of an easy run, as a share of the threshold speed */
const EASY = 0.8

/**
 * Characters 11 to 16 of the date are the time, as in 07:30 from 2030-05-01T07:30:00. A duration
 * of 0 becomes null, so that it reads as unknown.
 */
const recordsOn = (glance: Glance, date: DateKey) =>
  activitiesOf(glance)
    .filter((activity) => dayOf(activity) === date)
    .map(({ item: { trainResult, summary } }) => ({
      id: trainResult.id,
      startTime: trainResult.date.slice(11, 16),
      activityType: trainResult.activityType,
      distanceKm: summary?.distance ?? null,
      durationSeconds: parseDurationSeconds(summary?.exerciseTime) || null,
      source: trainResult.entrySource ?? null,
    }))

function draftActivity(glance: Glance, { date, sport, label, km, seconds, startTime }: ReportedTraining) {
  const threshold = thresholdToday(glance)
  // The threshold is in seconds per km, and an easy run at 0.8 of that speed takes longer for each
  // km. 3600 seconds with a threshold of 300 give 3600 × 0.8 / 300 = 9.6 km. Only runs with a
  // known duration and no distance are estimated, and `distanceEstimated` tells the card so.
  const guessed = !km && seconds && sport === 'RUN' && threshold ? (seconds * EASY) / threshold : null
  // Used twice: the card lists these records, and one of the same sport that differs by less than
  // 0.5 km marks a duplicate. A told 10 km matches a recorded 10.4 km, but not 10.5 km.
  const sameDayRecords = recordsOn(glance, date)
  return {
    draftId: randomUUID(),
    date,
    startTime,
    activityType: sport,
    label,
    distanceKm: km ?? (guessed && round(guessed, 1)),
    durationSeconds: seconds,
    distanceEstimated: guessed !== null,
    note: null,
    countsTowardLoad: sport === 'RUN',
    sameDayRecords,
    looksDuplicate: sameDayRecords.some(
      ({ distanceKm, activityType }) =>
        normalizeSportType(activityType) === sport && Math.abs((distanceKm ?? 0) - (km ?? 0)) < 0.5,
    ),
  }
}

export const reportsActivity = (glance: Glance) => reportedActivities(glance).length > 0
export const proposeActivity = (glance: Glance) => ({
  status: 'draft',
  items: reportedActivities(glance).map((told) => draftActivity(glance, told)),
})

// ---- Strength ----

const USUAL_MINUTES = 40
/**
 * The effort is this value in every draft, even if the runner told how many minutes it took.
 */
const USUAL_EFFORT = 6

export const reportsStrength = (glance: Glance) => reportedStrength(glance).exercises.length > 0

/**
 * Needs at least one exercise, so reportsStrength must hold first. With an empty list, taking the
 * name of the first exercise would throw.
 */
export function proposeStrength(glance: Glance) {
  const { parsed, today } = glance
  const { exercises, minutes } = reportedStrength(glance)
  // Unlike a later day, today is accepted here, and it is also the fallback if no single day is
  // named.
  const date = parsed.past.find(({ of, from }) => of === 'day' && from <= today)?.from ?? today
  const durationMin = minutes ?? USUAL_MINUTES
  const [{ name }] = exercises as [(typeof exercises)[number]]
  const strengthSession = {
    date,
    startTime: null,
    title: exercises.length > 1 ? `力量：${name}等 ${exercises.length} 项` : name,
    kind: 'STRENGTH',
    durationMin,
    rpe: USUAL_EFFORT,
    note: null,
    exercises,
  }
  // The item gives the duration in seconds, the session inside it in minutes: the usual 40 become
  // 2400.
  const common = { date, activityType: 'STRENGTH', label: '力量', durationSeconds: durationMin * 60 }
  return { status: 'draft', items: [{ draftId: randomUUID(), ...common, strengthSession }] }
}
