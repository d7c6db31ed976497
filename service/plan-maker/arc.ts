import { clamp } from '../../src/lib/checks.ts'
import { daysBetween, shiftDateKey } from '../../src/lib/time.ts'
import { lineThrough } from '../fitness.ts'
import type { Aim, Phase } from './aims.ts'
import { weekdayOf } from './days.ts'
import type { PlanFrame, PlannedSoFar } from './frame.ts'
import type { Arc, PlanRequest, PlanRunner } from './records.ts'

/** The whole way to a race or goal: its weeks, phases, lighter weeks and kilometres */

export const LONGEST_BLOCK_WEEKS = 12
/** Fewer loading weeks form a single phase: 转化 before a race, otherwise 累积. */
const MIN_WEEKS_FOR_TWO_PHASES = 4
const EARLY_SHARE = 0.55
const VETERAN_AGE = 50

/** How many times the usual weekly kilometres a plan may reach: 4 for 5 km a week, 1.04 for 120 km */
const maxGrowth = lineThrough([5, 4], [10, 2.4], [20, 2], [35, 1.6], [60, 1.35], [80, 1.2], [120, 1.04])

/** Older or injured runners get a lighter week after at most two others, and may add fewer kilometres a week. */
const isCareful = ({ age = 0, injury }: PlanRunner) => age >= VETERAN_AGE || injury !== undefined

/** Spreads lighter weeks evenly; if that isn't possible, the first gaps are longer. */
function lightWeeksOf(loading: number, cycle: number): number[] {
  const count = Math.ceil((loading + 1) / cycle) - 1
  let week = 0
  return Array.from(
    { length: count },
    (_, run) => (week += Math.ceil((loading - count - run) / (count + 1)) + 1),
  )
}

export function designArc(request: PlanRequest, runner: PlanRunner, { taper, enoughKm }: Aim): Arc {
  const { startDate, raceDate, goalWeeks = 6 } = request
  const start = shiftDateKey(startDate, 1 - weekdayOf(startDate))
  const weeks = raceDate ? Math.floor(daysBetween(start, raceDate) / 7) + 1 : goalWeeks
  const easing = raceDate ? clamp(taper.length, 1, Math.max(1, Math.ceil(weeks / 3))) : 0
  // A plan without a race ends with a lighter week, usually for a test.
  const loading = weeks - (raceDate ? easing : 1)
  const lightWeeks = lightWeeksOf(loading, isCareful(runner) ? 3 : 4)
  const offMiddle = (week: number) => Math.abs(week - loading * EARLY_SHARE)
  const borders = lightWeeks.length ? lightWeeks : [Math.round(loading * EARLY_SHARE)]
  const nearest = borders.reduce((best, week) => (offMiddle(week) < offMiddle(best) ? week : best))
  const early = loading >= MIN_WEEKS_FOR_TWO_PHASES ? nearest : raceDate ? 0 : weeks
  const lengths = {
    累积: early,
    转化: weeks - easing - early,
    减量: Math.max(0, easing - 1),
    比赛: Math.min(1, easing),
  }
  let endWeek = 0
  const phases = (Object.keys(lengths) as Phase[]).map((name) => {
    const startWeek = endWeek + 1
    endWeek += lengths[name]
    return { name, weeks: lengths[name], startWeek, endWeek }
  })
  const { weekKm } = runner
  const peakKm = Math.max(weekKm, Math.min(enoughKm, weekKm * maxGrowth(weekKm)))
  const arc = { startDate: start, weeks, phases: phases.filter((phase) => phase.weeks), lightWeeks }
  return { ...arc, usualKm: weekKm, peakKm, rise: riseTo(peakKm, arc, runner) }
}

type Weeks = Pick<Arc, 'weeks' | 'phases' | 'lightWeeks'>

export const phaseOf = ({ phases }: Pick<Arc, 'phases'>, week: number) =>
  phases.find(({ endWeek }) => week <= endWeek)!

export const isTaperOrRace = (phase: Phase) => phase === '减量' || phase === '比赛'

/** A plan that is longer than one block is divided after a lighter week or at the end of a phase. */
export function lastWeekOfBlock({ weeks, phases, lightWeeks }: Arc, first: number, longest: number): number {
  if (weeks - first < longest) return weeks
  const ends = [...phases.map(({ endWeek }) => endWeek), ...lightWeeks]
  return Math.max(...ends.filter((week) => week >= first && week < first + longest))
}

/** The increase from one loading week to the next: as much as the peak requires, within these limits */
const RISE = { least: 0.05, most: 0.07, careful: 0.05 }
/** The weekly increase while runners only regain their usual kilometres */
const REGAIN = 0.1
/** A smaller increase makes no difference. */
const MIN_RISE_KM = 1.5
export const LIGHT_SHARE = 0.75
/**
 * A lighter week has room for at least two short runs, because a single one would be a break; but it never exceeds this
 * share of a usual week.
 */
const MIN_LIGHT_WEEK = { km: 6, share: 0.9 }

/** Includes the taper, the race week, and the last week of a plan without a race */
export const isLighterWeek = (arc: Weeks, week: number) =>
  isTaperOrRace(phaseOf(arc, week).name) || arc.lightWeeks.includes(week) || week === arc.weeks

function riseTo(peakKm: number, arc: Weeks, runner: PlanRunner): number {
  const weeks = Array.from({ length: arc.weeks }, (_, index) => index + 1)
  const steps = weeks.filter((week) => !isLighterWeek(arc, week)).length - 1
  const needed = (peakKm / runner.weekKm) ** (1 / Math.max(1, steps)) - 1
  return clamp(needed, RISE.least, isCareful(runner) ? RISE.careful : RISE.most)
}

/** The kilometres of a whole week, not counting a race; usually based on the fullest week so far */
export function kmOfWeek(
  number: number,
  { arc, aim, runner, first, returnRamp }: PlanFrame,
  { usualKm }: Pick<PlannedSoFar, 'usualKm'>,
): number {
  const share = returnRamp.shares[number - first]
  const reachedKm = usualKm || runner.weekKm * (returnRamp.shares.find(Boolean) ?? 1)
  if (isTaperOrRace(phaseOf(arc, number).name)) return reachedKm * aim.taper[arc.weeks - number]!
  if (share !== undefined) return runner.weekKm * share
  if (isLighterWeek(arc, number))
    return Math.max(reachedKm * LIGHT_SHARE, Math.min(reachedKm * MIN_LIGHT_WEEK.share, MIN_LIGHT_WEEK.km))
  if (usualKm === undefined) return runner.weekKm
  const grownKm = Math.min(arc.peakKm, usualKm + Math.max(usualKm * arc.rise, MIN_RISE_KM))
  const regainedKm = Math.min(arc.usualKm, usualKm * (1 + REGAIN))
  return Math.max(usualKm, grownKm, regainedKm)
}
