/*
 * Decides a week's phase, kilometres and number of quality sessions, then which kinds of session
 * those are and what the week is called. weekOf reads the course so far but doesn't change it, so
 * the course must already include the weeks before. The resulting week steers kindsOf and themeOf.
 */
import { shiftDateKey } from '../../src/lib/time.ts'
import { GENTLE_WORK, PHASES, WORK } from './aims.ts'
import type { Course, Frame, Week } from './frame.ts'
import { BEGINNER_KM, isEasing, LEAST_RISE_KM, phaseOf, RETURNS } from './way.ts'
import type { Kind } from './words.ts'

/** What a week is for, before any day of it is written */

const MOST_RISE = 0.07
const TWO_QUALITIES = { fromKm: 35, days: 4 }
const ONE_QUALITY_AGE = 60
const CALM_WEEKS_OF_BEGINNERS = 2
const FEWEST_DAYS_FOR_QUALITY = 5
const LONG_RACE_FROM_KM = 35

export function weekOf(
  number: number,
  first: number,
  dose: { km: number; share?: number },
  frame: Frame,
  course: Course,
): Week {
  const { request, runner, aim, arc, hard, open } = frame
  const { name: phase, endWeek } = phaseOf(arc, number)
  const monday = shiftDateKey(arc.startDate, 7 * (number - 1))
  const days = Array.from({ length: 7 }, (_, day) => shiftDateKey(monday, day))
  // A plan that starts midweek has fewer than seven dates in its first week.
  const dates = days.filter((date) => date >= request.startDate)
  const isBeginner = runner.weekKm < BEGINNER_KM
  const isTest = !aim.km && number === arc.weeks
  const back = runner.injury && RETURNS[runner.injury.status]
  const isReturning = back !== undefined && number - first < back.shares.length
  const isLighter = isEasing(phase) || isTest || (!isReturning && arc.lightWeeks.includes(number))

  // What the days didn't hold last time doesn't come on top now.
  const rise = Math.max(course.usualKm * MOST_RISE, LEAST_RISE_KM)
  // A dose with a share is limited to that part of the usual week; otherwise the limit is the
  // usual week plus a small rise. At 100 km, 7% allows at least 107. Weeks of return from injury
  // skip this limit, since they follow their own doses.
  const most = dose.share ? course.usualKm * dose.share : course.usualKm + rise
  const wholeKm = isReturning ? dose.km : Math.min(dose.km, most)
  // A whole week of 42 km with five dates left becomes 30 km.
  const km = (wholeKm * dates.length) / 7

  const isCalm =
    (back && number - first < back.calmWeeks) ||
    (isBeginner && (isTest || number <= CALM_WEEKS_OF_BEGINNERS)) ||
    dates.length < FEWEST_DAYS_FOR_QUALITY
  const isLoading = phase === '转化' && !isLighter && !isCalm
  // Without a day for quality, the long run is the place left for race pace, whatever the aim
  // says.
  const asksForLongRace = aim.longRace || !hard.quality.length
  // Counted back from the end of the phase: if it ends in week 10, weeks 10, 8 and 6 qualify, so
  // the last one always does.
  const isLongRace =
    Boolean(asksForLongRace) && isLoading && km >= LONG_RACE_FROM_KM && (endWeek - number) % 2 === 0
  const bearsTwo =
    km >= TWO_QUALITIES.fromKm && open.size >= TWO_QUALITIES.days && (runner.age ?? 0) < ONE_QUALITY_AGE
  // A calm week gets none, whatever else holds. An unknown age counts as 0 above and so doesn't
  // rule out two.
  const qualities = isCalm ? 0 : bearsTwo && !isLighter && !isLongRace ? 2 : 1
  return {
    number,
    phase,
    dates,
    km,
    wholeKm,
    isLighter,
    isTest,
    isReturning,
    isLongRace,
    qualities,
    designs: [],
  }
}

/** The more important kind first; with one session a week they take turns. */
export function kindsOf(
  { phase, qualities, isLighter, isLongRace }: Week,
  { request, runner }: Frame,
  { counts }: Course,
): Kind[] {
  const work = WORK[request.raceProject ?? request.goal ?? '']!
  // The order matters: beginners keep the gentle kinds even close to a race, and an injured runner
  // gets race pace there before the general choice for injuries applies.
  const choose = (): [Kind, Kind] => {
    if (runner.weekKm < BEGINNER_KM || (runner.injury && phase === '累积')) return GENTLE_WORK
    if (isEasing(phase) && work.atRacePace) return ['race', 'race']
    if (runner.injury) return ['threshold', work.atRacePace ? 'race' : 'fartlek']
    return phase === '累积' ? work.early : work.late
  }
  const [first, second] = choose()
  if (qualities === 2 || isLongRace) return [first, second]
  // A lighter week repeats something already trained: the second kind is taken only if it has been
  // done and the first hasn't.
  if (isLighter) return [counts[first] || !counts[second] ? first : second]
  // On equal counts the first kind goes ahead: 0 and 0 gives the first, 1 and 0 the second, 1 and
  // 1 the first again.
  return [(counts[second] ?? 0) < (counts[first] ?? 0) ? second : first]
}

export function themeOf({ number, phase, isReturning, isTest, isLighter }: Week): string {
  if (isReturning) return '一点点跑回来'
  if (isTest) return '收一收，测一测'
  // Easing phases also count as lighter, so they are left out here to keep their own themes.
  if (isLighter && !isEasing(phase)) return '调整周，让身体跟上'
  return PHASES[phase][(number - 1) % PHASES[phase].length]!
}
