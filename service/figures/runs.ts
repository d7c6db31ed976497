/*
 * Turns recorded runs into figures for an answer and into yes-or-no situations. Figures are mostly
 * ready-made texts, and several functions return an empty object when there is no run to speak of.
 * Halves are cut by distance from the pieces on foot and serve the last run, the last race and the
 * tests for drift and fading. Repetitions come from lastReps and repsOf, for the table as well as
 * for the situations. The limits below the figures decide which differences are worth mentioning.
 */
import { sumOf } from '../../src/lib/checks.ts'
import { formatClock } from '../../src/lib/durations.ts'
import { formatClockDuration } from '../../src/training/format.ts'
import { paceOf, type RepBout } from '../../src/training/zones/reps.ts'
import { kilometresOf } from '../runs/activity.ts'
import type { Piece } from '../runs/outing.ts'
import { segmentationOf } from '../runs/segmentation.ts'
import { latestRun, runsOfDays, type Glance, type Run } from './glance.ts'
import { piecesOnFoot } from './on-foot.ts'
import {
  isEasy,
  isHard,
  isRace,
  lastRace,
  lastReps,
  repsOf,
  runInQuestion,
  sameRouteRuns,
} from './which-run.ts'
import { dayText, paceText, shortNumber, tableOf } from './words.ts'

// ---- Halves ----

interface Half {
  pace: number | null
  /**
   * Weighted by time; null where the stretch has no seconds.
   */
  heartRate: number | null
}

/** Over these first metres, the heart rate is still rising. */
const WARMED_UP_METRES = 1000

/**
 * Averages over the metres between from and to. A piece that crosses a border counts in part, as
 * if it had been run evenly.
 */
function stretch(pieces: readonly Piece[], from: number, to: number): Half {
  const within = pieces.flatMap((piece) => {
    // For a piece of 200 m that starts at 900 m, a stretch from 0 to 1000 gets a share of 0.5.
    // Pieces outside give zero or less and drop out, as do pieces without metres, which would
    // otherwise divide by zero.
    const share = (Math.min(to, piece.startM + piece.metres) - Math.max(from, piece.startM)) / piece.metres
    return share > 0 ? { ...piece, share } : []
  })
  const total = (valueOf: (piece: Piece) => number) =>
    sumOf(within.map((piece) => valueOf(piece) * piece.share))
  const seconds = total((piece) => piece.seconds)
  return {
    pace: paceOf(
      seconds,
      total((piece) => piece.metres),
    ),
    heartRate: seconds ? total((piece) => piece.heartSum) / seconds : null,
  }
}

/** Null if nothing was recorded on foot, as for manual entries */
export function halvesOf({ activity }: Run) {
  const pieces = piecesOnFoot(activity)
  const last = pieces.at(-1)
  if (!last) return null
  // Relies on the pieces being in order, as the end of the last one is taken for the whole
  // distance.
  const end = last.startM + last.metres
  // For 10 km, warm runs from 1000 to 5000 m. Below 4 km the first quarter is skipped instead: for
  // 3 km, warm runs from 750 to 1500 m, so that something is left to compare.
  return {
    first: stretch(pieces, 0, end / 2),
    second: stretch(pieces, end / 2, end),
    warm: stretch(pieces, Math.min(WARMED_UP_METRES, end / 4), end / 2),
  }
}

// ---- Figures ----

export function lastRunFigures(glance: Glance) {
  const run = runInQuestion(glance)
  if (!run) return {}
  const { entry, day } = run
  const halves = halvesOf(run)
  return {
    day: dayText(day, glance.today),
    km: entry.distanceKm && shortNumber(entry.distanceKm),
    paceText: paceText(entry.paceSecondsPerKm),
    hr: entry.heartRate && Math.round(entry.heartRate),
    firstHalf: paceText(halves?.first.pace),
    secondHalf: paceText(halves?.second.pace),
    lateHr: halves?.second.heartRate && Math.round(halves.second.heartRate),
  }
}

/**
 * Expects a pace for each repetition. A higher number is slower.
 */
const paces = (reps: readonly RepBout[]) => reps.map(({ paceSecPerKm }) => Math.round(paceSecPerKm!))

/** The average pace of the repetitions; null if there are none */
export function repsPace(glance: Glance): number | null {
  const run = lastReps(glance)
  const reps = run ? repsOf(run) : []
  // Divides total time by total distance, so longer repetitions weigh more: 400 m in 80 s and 1000
  // m in 240 s give about 229 s per km, not the mean of 200 and 240, which is 220.
  return paceOf(sumOf(reps.map((rep) => rep.durationS)), sumOf(reps.map((rep) => rep.distanceM)))
}

export function repsFigures(glance: Glance) {
  const run = lastReps(glance)
  if (!run) return {}
  const reps = repsOf(run)
  const all = paces(reps)
  const slowest = Math.max(...all)
  const label = segmentationOf(run.activity)?.segmentation.structure?.label
  // With paces of 240, 245 and 243, slowest is 2, counted from one, and spread is 5. Of equally
  // slow repetitions the first is named, and spread is at least 1 even if all are equal.
  return {
    name: label ?? `${reps.length} 组`,
    day: dayText(run.day, glance.today),
    count: reps.length,
    pace: paceText(repsPace(glance)),
    first: paceText(all[0]),
    last: paceText(all.at(-1)),
    slowest: all.indexOf(slowest) + 1,
    spread: Math.max(1, slowest - Math.min(...all)),
    table: tableOf(
      ['组', '用时', '配速', '心率'],
      reps.map(({ durationS, paceSecPerKm, avgHeartRate }, index) => [
        index + 1,
        formatClock(durationS),
        paceText(paceSecPerKm),
        avgHeartRate ? Math.round(avgHeartRate) : '—',
      ]),
    ),
  }
}

export function lastRaceFigures(glance: Glance) {
  const run = lastRace(glance)
  const halves = run && halvesOf(run)
  // Also covers a race with nothing recorded on foot, which then gives no time either.
  if (!halves) return {}
  return {
    name: run.entry.name,
    time: formatClockDuration(run.entry.durationSeconds),
    firstHalf: paceText(halves.first.pace),
    secondHalf: paceText(halves.second.pace),
  }
}

export function sameRouteFigures(glance: Glance) {
  const found = sameRouteRuns(glance)
  if (!found) return {}
  const { place, before, run } = found
  const [then = 0, now = 0] = [before, run].map(({ entry }) => Math.round(entry.paceSecondsPerKm ?? 0))
  // Positive means faster now: from 300 to 290 is a gain of 10.
  const gain = then - now
  return {
    place,
    change:
      Math.abs(gain) > EVEN_SECONDS
        ? `每公里${gain > 0 ? '快' : '慢'}了 ${Math.abs(gain)} 秒`
        : '和上次差不多',
    table: tableOf(
      ['哪天', '配速', '心率'],
      [before, run].map(({ day, entry }) => [
        dayText(day, glance.today),
        paceText(entry.paceSecondsPerKm),
        entry.heartRate ? Math.round(entry.heartRate) : '—',
      ]),
    ),
  }
}

// ---- Situations ----

/** In seconds per kilometre; a difference up to this doesn't count. */
export const EVEN_SECONDS = 3
/**
 * A share of the pace, unlike the limit in seconds above.
 */
const EVEN_PACE = 0.02
const DRIFT = 1.05

/**
 * Change is the last pace minus the first, so it is positive when the runner slowed down. Paces of
 * 240, 238 and 244 give a change of 4 and a spread of 6.
 */
function repsCourse(glance: Glance): { change: number; spread: number } | null {
  const run = lastReps(glance)
  if (!run) return null
  const all = paces(repsOf(run))
  return { change: all.at(-1)! - all[0]!, spread: Math.max(...all) - Math.min(...all) }
}

/**
 * Whether the heart rate rose although the pace held. It compares the second half with the
 * warmed-up part of the first, as the low heart rate of the first metres would look like drift.
 */
function drifted(run: Run): boolean {
  const { warm, second } = halvesOf(run) ?? {}
  if (!warm?.heartRate || !second?.heartRate || !warm.pace || !second.pace) return false
  // From a warm stretch at 300 s per km and a heart rate of 140, the second half must stay within
  // 294 to 306 and reach 147.
  return Math.abs(second.pace / warm.pace - 1) <= EVEN_PACE && second.heartRate >= DRIFT * warm.heartRate
}

/**
 * Other runs needed before one can be the longest. Without this, a lone run would pass, as every
 * is true for an empty list.
 */
const MIN_TO_COMPARE = 4

/** Races, repetitions, tempo, and the longest run of the month */
const isDemanding = (run: Run, glance: Glance) => isHard(run) || isLongestOfMonth(glance, run)

/** The day of the last demanding run, if that was today or yesterday, and today's kilometres */
export function lastDemandingRunFigures(glance: Glance) {
  const [today, hard] = [
    runsOfDays(glance, 1),
    runsOfDays(glance, 2).filter((run) => isDemanding(run, glance)),
  ]
  // Takes the last in the list as the latest, so runsOfDays has to list older runs first.
  const last = hard.at(-1)
  return {
    hardDay: last && dayText(last.day, glance.today),
    km: shortNumber(sumOf(today.map(({ activity }) => kilometresOf(activity)))),
  }
}

function isLongestOfMonth(glance: Glance, run: Run): boolean {
  // The run itself must be left out, since it is not shorter than itself. A tie with another run
  // also means that it is not the longest.
  const others = runsOfDays(glance, 30).filter(({ entry }) => entry.id !== run.entry.id)
  return (
    others.length >= MIN_TO_COMPARE &&
    others.every(({ entry }) => (entry.distanceKm ?? 0) < (run.entry.distanceKm ?? 0))
  )
}

/**
 * Makes a test of a run into a situation that is false when no run is in question.
 */
const ofLastRun = (test: (run: Run, glance: Glance) => boolean) => (glance: Glance) => {
  const run = runInQuestion(glance)
  return run !== undefined && test(run, glance)
}

/** In per cent of what was planned. Not 100, because the watch may have been stopped a little early. */
const MET = 95

export const runSituations = {
  noRuns: (glance: Glance) => !latestRun(glance),
  wasRace: ofLastRun(isRace),
  wasReps: ofLastRun((run) => !isRace(run) && repsOf(run).length > 0),
  wasEasy: ofLastRun(isEasy),
  metPlan: ofLastRun(({ activity }) => (activity.item.summary?.completePercentage ?? 0) >= MET),
  drifted: ofLastRun((run) => isEasy(run) && drifted(run)),
  doneToday: (glance: Glance) => runsOfDays(glance, 1).length > 0,
  afterHard: (glance: Glance) => runsOfDays(glance, 2).some((run) => isDemanding(run, glance)),
  // Infinity makes this false without repetitions; the 0 in the next two does the same. Paces of
  // 300, 310 and 301 are none of the three: the spread is 10, but the change only 1.
  steady: (glance: Glance) => (repsCourse(glance)?.spread ?? Infinity) <= EVEN_SECONDS,
  faded: (glance: Glance) => (repsCourse(glance)?.change ?? 0) > EVEN_SECONDS,
  rising: (glance: Glance) => (repsCourse(glance)?.change ?? 0) < -EVEN_SECONDS,
  raceFaded(glance: Glance) {
    const race = lastRace(glance)
    const { first, second } = (race && halvesOf(race)) ?? {}
    // After a first half at 300 s per km, the second must be slower than 306.
    return Boolean(first?.pace && second?.pace && second.pace > first.pace * (1 + EVEN_PACE))
  },
  // Today and the seven days before it.
  afterRace: (glance: Glance) => runsOfDays(glance, 8).some(isRace),
}
