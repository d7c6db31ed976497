import { positiveNumberOrNull, sumOf } from '../../src/lib/checks.ts'
import { formatClock } from '../../src/lib/durations.ts'
import { shiftDateKey } from '../../src/lib/time.ts'
import { formatClockDuration } from '../../src/training/format.ts'
import { paceOf, type RepBout } from '../../src/training/zones/reps.ts'
import { kilometresOf as recordedKm } from '../runs/activity.ts'
import type { Piece } from '../runs/outing.ts'
import { divide } from '../runs/segmentation.ts'
import { openInjuries } from './body.ts'
import { latestRun, runsOfDays, type Glance, type Run } from './glance.ts'
import { piecesOnFoot } from './on-foot.ts'
import { isEasy, isHard, isLong, isRace, lastRace, lastReps, lastRun, repsOf, sameWay } from './which-run.ts'
import { daysNamed } from './question.ts'
import { dayText, paceText, shortNumber, tableOf } from './words.ts'

// ---- Halves ----

interface Half {
  pace: number | null
  heartRate: number | null
}

/** The first minutes are the heart's way up. */
const WARMED_UP_METRES = 1000
const LEAST_REST_METRES = 300

function stretch(pieces: readonly Piece[], from: number, to: number): Half {
  const within = pieces.flatMap((piece) => {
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

/** Null for entries by hand */
export function halvesOf({ activity }: Run) {
  const pieces = piecesOnFoot(activity)
  const last = pieces.at(-1)
  if (!last) return null
  const end = last.startM + last.metres
  return {
    first: stretch(pieces, 0, end / 2),
    second: stretch(pieces, end / 2, end),
    warm: stretch(pieces, Math.min(WARMED_UP_METRES, end / 4), end / 2),
  }
}

/** Kilometre by kilometre; what is left over at the end is one, too, if it is worth a word. */
export function kilometresOf({ activity }: Run): (Half & { km: number })[] {
  const pieces = piecesOnFoot(activity)
  const last = pieces.at(-1)
  if (!last) return []
  const end = last.startM + last.metres
  return Array.from({ length: Math.ceil((end - LEAST_REST_METRES) / 1000) }, (_, place) => ({
    km: place + 1,
    ...stretch(pieces, place * 1000, Math.min(end, (place + 1) * 1000)),
  }))
}

// ---- Figures ----

export function lastRunFigures(glance: Glance) {
  const run = lastRun(glance)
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

const paces = (reps: readonly RepBout[]) => reps.map(({ paceSecPerKm }) => Math.round(paceSecPerKm!))

/** On average */
export function repsPace(glance: Glance): number | null {
  const run = lastReps(glance)
  const reps = run ? repsOf(run) : []
  return paceOf(sumOf(reps.map((rep) => rep.durationS)), sumOf(reps.map((rep) => rep.distanceM)))
}

/** How much faster the last one was than all on average */
const lastGain = (glance: Glance, last: RepBout) => Math.round((repsPace(glance) ?? 0) - last.paceSecPerKm!)

export function repsFigures(glance: Glance) {
  const run = lastReps(glance)
  if (!run) return {}
  const reps = repsOf(run)
  const all = paces(reps)
  const beats = reps.map(({ avgHeartRate }) => Math.round(avgHeartRate ?? 0))
  const slowest = Math.max(...all)
  const label = divide(run.activity)?.segmentation.structure?.label
  return {
    name: label ?? `${reps.length} 组`,
    day: dayText(run.day, glance.today),
    count: reps.length,
    pace: paceText(repsPace(glance)),
    first: paceText(all[0]),
    last: paceText(all.at(-1)),
    gain: positiveNumberOrNull(lastGain(glance, reps.at(-1)!)),
    beats: positiveNumberOrNull(beats.at(-1)! - beats.at(-2)!),
    slowest: all.indexOf(slowest) + 1,
    spread: Math.max(1, slowest - Math.min(...all)),
    table: tableOf(
      ['组', '用时', '配速', '心率'],
      reps.map(({ durationS, paceSecPerKm, avgHeartRate }, place) => [
        place + 1,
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
  if (!halves) return {}
  return {
    name: run.entry.name,
    time: formatClockDuration(run.entry.durationSeconds),
    firstHalf: paceText(halves.first.pace),
    secondHalf: paceText(halves.second.pace),
  }
}

export function sameFigures(glance: Glance) {
  const found = sameWay(glance)
  if (!found) return {}
  const { place, before, run } = found
  const [then = 0, now = 0] = [before, run].map(({ entry }) => Math.round(entry.paceSecondsPerKm ?? 0))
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

/** Seconds per kilometre that nobody feels */
export const EVEN_SECONDS = 3
const SPRINT_SECONDS = 5
const EVEN_PACE = 0.02
const DRIFT = 1.05

function repsCourse(glance: Glance): { change: number; spread: number } | null {
  const run = lastReps(glance)
  if (!run) return null
  const all = paces(repsOf(run))
  return { change: all.at(-1)! - all[0]!, spread: Math.max(...all) - Math.min(...all) }
}

function drifted(run: Run): boolean {
  const { warm, second } = halvesOf(run) ?? {}
  if (!warm?.heartRate || !second?.heartRate || !warm.pace || !second.pace) return false
  return Math.abs(second.pace / warm.pace - 1) <= EVEN_PACE && second.heartRate >= DRIFT * warm.heartRate
}

const FEWEST_TO_COMPARE = 4

/** Races, repetitions, tempo, and the longest run of the month */
const isDemanding = (run: Run, glance: Glance) => isHard(run) || isLongestOfMonth(glance, run)

/** What still sits in the legs, and what was run today */
export function freshFigures(glance: Glance) {
  const [today, hard] = [
    runsOfDays(glance, 1),
    runsOfDays(glance, 2).filter((run) => isDemanding(run, glance)),
  ]
  const last = hard.at(-1)
  return {
    hardDay: last && dayText(last.day, glance.today),
    km: shortNumber(sumOf(today.map(({ activity }) => recordedKm(activity)))),
  }
}

function isLongestOfMonth(glance: Glance, run: Run): boolean {
  const others = runsOfDays(glance, 30).filter(({ entry }) => entry.id !== run.entry.id)
  return (
    others.length >= FEWEST_TO_COMPARE &&
    others.every(({ entry }) => (entry.distanceKm ?? 0) < (run.entry.distanceKm ?? 0))
  )
}

const ofLastRun = (test: (run: Run, glance: Glance) => boolean) => (glance: Glance) => {
  const run = lastRun(glance)
  return run !== undefined && test(run, glance)
}

const isWhileHurt = ({ day }: Run, glance: Glance) =>
  openInjuries(glance).some(({ startedOn }) => startedOn <= day)

/** In per cent of what was planned; the rest is a watch that was stopped early. */
const MET = 95

export const runSituations = {
  /** 我平时慢跑几分配 asks what is run, not what should be. */
  asksUsual: ({ question }: Glance) =>
    /平时|平常|一般|通常|实际|大概/.test(question) &&
    !/该|合适|[要用]|最?好|[行对]吗|控制|别|不能|太|会不会/.test(question),
  /** 慢跑心率老压不下来, 为什么我心率比别人高: of no one run */
  everyTime: ({ question, today }: Glance) =>
    !/[这那上]次|刚|今天|间歇|比赛/.test(question) && !daysNamed(question, today, 'past').length,
  noRuns: (glance: Glance) => !latestRun(glance),
  wasRace: ofLastRun(isRace),
  /** The legs are still sore from it. */
  wasLately: (glance: Glance) => (lastRun(glance)?.day ?? '') >= shiftDateKey(glance.today, -5),
  wasReps: ofLastRun((run) => !isRace(run) && repsOf(run).length > 0),
  wasEasy: ofLastRun(isEasy),
  metPlan: ofLastRun(({ activity }) => (activity.item.summary?.completePercentage ?? 0) >= MET),
  drifted: ofLastRun((run) => isEasy(run) && drifted(run)),
  /** It was run although something hurt already, and was a long one. */
  wasLongWhileHurt: ofLastRun((run, glance) => isLong(run) && isWhileHurt(run, glance)),
  wasWhileHurt: ofLastRun(isWhileHurt),
  doneToday: (glance: Glance) => runsOfDays(glance, 1).length > 0,
  afterHard: (glance: Glance) => runsOfDays(glance, 2).some((run) => isDemanding(run, glance)),
  /** 周三的间歇跑得怎么样, where that Wednesday had none */
  repsElsewhen(glance: Glance) {
    const [day] = daysNamed(glance.question, glance.today, 'past')
    const reps = lastReps(glance)
    return Boolean(day && reps && reps.day !== day)
  },
  steady: (glance: Glance) => (repsCourse(glance)?.spread ?? Infinity) <= EVEN_SECONDS,
  faded: (glance: Glance) => (repsCourse(glance)?.change ?? 0) > EVEN_SECONDS,
  rising: (glance: Glance) => (repsCourse(glance)?.change ?? 0) < -EVEN_SECONDS,
  sprinted(glance: Glance) {
    const run = lastReps(glance)
    return run !== undefined && lastGain(glance, repsOf(run).at(-1)!) > SPRINT_SECONDS
  },
  raceFaded(glance: Glance) {
    const race = lastRace(glance)
    const { first, second } = (race && halvesOf(race)) ?? {}
    return Boolean(first?.pace && second?.pace && second.pace > first.pace * (1 + EVEN_PACE))
  },
  afterRace: (glance: Glance) => runsOfDays(glance, 8).some(isRace),
}
