/*
 * Settles the frame of a single week: its dates, its kilometres, and how many hard sessions of
 * which kinds it can bear. planWeek decides on size and number from the arc, the runner's state
 * and what was reached so far. kindsOf then reads that week to choose the kinds, and themeOf gives
 * it a heading.
 */
import { shiftDateKey } from '../../src/lib/time.ts'
import { GENTLE_KEY_SESSIONS, KEY_SESSIONS_BY_AIM, PHASES } from './aims.ts'
import { BEGINNER_KM } from './return-to-running.ts'
import type { PlanFrame, PlannedSoFar, Week } from './frame.ts'
import { isLighterWeek, isTaperOrRace, kmOfWeek, phaseOf } from './arc.ts'
import type { KeySessionKind } from './key-sessions.ts'

/** Decides what a week is for, before its days are written. */

const TWO_QUALITIES = { fromKm: 35, days: 4 }
/**
 * From this age on, a week has at most one hard session.
 */
const ONE_QUALITY_AGE = 60
const MIN_FOR_QUALITY = { km: 12, days: 5 }
/**
 * Long runs include race pace only in weeks of at least this many kilometres, and once the longest run has reached this
 * share of the race.
 */
const LONG_RACE = { fromKm: 35, reachedShare: 0.6 }

export function planWeek(number: number, frame: PlanFrame, soFar: PlannedSoFar): Week {
  const { request, runner, aim, arc, hardDays, trainingDays, first, returnRamp } = frame
  const { name: phase, endWeek } = phaseOf(arc, number)
  const monday = shiftDateKey(arc.startDate, 7 * (number - 1))
  const days = Array.from({ length: 7 }, (_, day) => shiftDateKey(monday, day))
  // A plan that starts midweek has fewer dates in its first week, but the Monday still comes from
  // the arc.
  const dates = days.filter((date) => date >= request.startDate)
  // Past the end of the shares this is undefined, which is how the code knows that the return is
  // over.
  const backShare = returnRamp.shares[number - first]
  const isReturning = backShare !== undefined
  const isLighter = isTaperOrRace(phase) || (!isReturning && isLighterWeek(arc, number))
  const isLast = !aim.km && number === arc.weeks
  // Only an aim without a race distance ends in a test, and not while the runner is returning or
  // hurt.
  const isTest = isLast && request.goal !== 'FARTHER' && !isReturning && !runner.injury
  const wholeKm = kmOfWeek(number, frame, soFar)
  // A week of 42 km with five dates left gets 30 km; wholeKm keeps the 42.
  const km = (wholeKm * dates.length) / 7

  const isCalm = number - first < returnRamp.calmWeeks
  const isAllEasy =
    isCalm ||
    (isTest && runner.weekKm < BEGINNER_KM) ||
    km < MIN_FOR_QUALITY.km ||
    dates.length < MIN_FOR_QUALITY.days
  const isLoading = phase === '转化' && !isLighter && !isAllEasy
  const asksForLongRace = aim.longRace || !hardDays.quality.length
  // Every second week, counted back from the end of the phase: if it ends with week 10, then 10, 8
  // and 6 qualify. For a 42 km race, the longest run must have reached about 25 km.
  const isLongRace =
    Boolean(asksForLongRace) &&
    isLoading &&
    km >= LONG_RACE.fromKm &&
    soFar.reachedKm >= (aim.km ?? 0) * LONG_RACE.reachedShare &&
    (endWeek - number) % 2 === 0
  const bearsTwo =
    !isReturning &&
    km >= TWO_QUALITIES.fromKm &&
    trainingDays.size >= TWO_QUALITIES.days &&
    (runner.age ?? 0) < ONE_QUALITY_AGE
  // Race pace in the long run is hard work too, so such a week has one other hard session.
  const qualities = isAllEasy ? 0 : bearsTwo && !isLighter && !isLongRace ? 2 : 1
  return {
    number,
    phase,
    dates,
    km,
    wholeKm,
    isLighter,
    isTest,
    backShare,
    isCalm,
    isLongRace,
    qualities,
    designs: [],
  }
}

/** The more important kind first. With one hard session a week, two kinds usually alternate. */
export function kindsOf(
  { phase, qualities, isLighter, isLongRace, backShare }: Week,
  { request, runner }: PlanFrame,
  { counts }: PlannedSoFar,
): KeySessionKind[] {
  const work = KEY_SESSIONS_BY_AIM[request.raceProject ?? request.goal ?? '']!
  // The order matters: being new, returning or hurt early on comes before the race, so gentle
  // sessions win even in a taper.
  const choose = (): [KeySessionKind, KeySessionKind] => {
    const isGentle = runner.weekKm < BEGINNER_KM || backShare !== undefined
    if (isGentle || (runner.injury && phase === '累积')) return GENTLE_KEY_SESSIONS
    if (isTaperOrRace(phase) && work.atRacePace) return ['race', 'race']
    if (runner.injury) return ['threshold', work.atRacePace ? 'race' : 'fartlek']
    return phase === '累积' ? work.early : work.late
  }
  const [first, second] = choose()
  if (qualities === 2 || isLongRace) return [first, second]
  // A lighter week shouldn't bring in something new: the second kind is taken only if it was
  // trained before and the first wasn't.
  if (isLighter) return [counts[first] || !counts[second] ? first : second]
  // The kind trained less often is next, and a tie goes to the first: counts of 2 and 1 give the
  // second, 2 and 2 the first.
  return [(counts[second] ?? 0) < (counts[first] ?? 0) ? second : first]
}

/**
 * Returning comes before a test or a lighter week. Otherwise the phase's themes take turns by week
 * number: with three of them, week 5 gets the second.
 */
export function themeOf({ number, phase, backShare, isTest, isLighter }: Week): string {
  if (backShare !== undefined) return '一点点跑回来'
  if (isTest) return '收一收，测一测'
  if (isLighter && !isTaperOrRace(phase)) return '调整周，让身体跟上'
  return PHASES[phase][(number - 1) % PHASES[phase].length]!
}
