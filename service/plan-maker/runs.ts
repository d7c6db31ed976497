import { sumOf } from '../../src/lib/checks.ts'
import { recoveriesOf } from '../../src/training/session/texts.ts'
import { lineThrough, loadPerMinute } from '../fitness.ts'
import { BEGINNER_KM } from './return-to-running.ts'
import { runDaysAt } from './days.ts'
import type { PlanFrame, PlannedSoFar, Week } from './frame.ts'
import { EASY_SHARE, racePaceOver } from './paces.ts'
import type { PaceLimits, PlanSegment, PlanSession } from './records.ts'
import { paceRangeRecord, roundTo } from './texts.ts'
import { LIGHT_SHARE } from './arc.ts'

/** Builds runs from segments, and decides how long the long run is. */

/** The fast and slow end, as shares of the threshold pace */
export const PACE_SHARES = { easy: [1.17, 1.28], recovery: [1.31, 1.45], strides: [0.82, 0.88] } as const
const JOG_SHARE = 1.4
export const HILL_SHARE = 0.94
export const RACE_LEEWAY = [0.99, 1.01] as const

export const middleOf = ({ fast, slow }: PaceLimits) => (fast + slow) / 2
export const rangeOf = (pace: number, [fast, slow]: readonly [number, number]): PaceLimits => ({
  fast: fast * pace,
  slow: slow * pace,
})

/** A stretch with a range of paces that stays within the zone of its middle pace */
export function pacedSegment(
  km: number,
  range: PaceLimits,
  { bands }: Pick<PlanFrame, 'bands'>,
  more: Partial<PlanSegment> = {},
): PlanSegment {
  const band = bands.find(({ fast }) => fast !== null && middleOf(range) >= fast) ?? bands.at(-1)!
  const fast = Math.max(Math.round(range.fast), band.fast ?? 0)
  const slow = Math.min(Math.round(range.slow), band.slow ?? Infinity)
  const text = paceRangeRecord({ fast, slow })
  const paces = { pace: text, paceBand: band.text, workPaceRange: { fast, slow, text } }
  return { zone: band.zone, distanceKm: roundTo(km, 0.1), ...paces, ...more }
}
export const easyStretch = (
  km: number,
  frame: Pick<PlanFrame, 'bands' | 'threshold'>,
  segmentRole?: PlanSegment['segmentRole'],
) => pacedSegment(km, rangeOf(frame.threshold, PACE_SHARES.easy), frame, segmentRole && { segmentRole })
export const jogSegment = (distanceKm: number) => ({ zone: 'Z1', mode: 'jog', distanceKm })

export const workKmOf = ({ distanceKm = 0, repeat = 1 }: PlanSegment) => distanceKm * repeat

/** For each segment, its running and its jogs, with kilometres, pace and minutes */
export const workAndJogsOf = (
  segments: readonly PlanSegment[],
  { threshold }: Pick<PlanFrame, 'threshold'>,
) =>
  segments.flatMap((segment) => {
    const { workPaceRange, recovery } = segment
    const pace = workPaceRange ? middleOf(workPaceRange) : threshold * HILL_SHARE
    const [km, jogKm] = [workKmOf(segment), (recovery?.distanceKm ?? 0) * recoveriesOf(segment)]
    const jogPace = threshold * JOG_SHARE
    return [
      { km, pace, minutes: (km * pace) / 60 },
      { km: jogKm, pace: jogPace, minutes: (jogKm * jogPace) / 60 },
    ]
  })

export const loadOf = (sessions: readonly PlanSession[], frame: Pick<PlanFrame, 'threshold'>) =>
  Math.round(
    sumOf(
      sessions.flatMap(({ segments = [] }) =>
        workAndJogsOf(segments, frame).map(
          ({ minutes, pace }) => minutes * loadPerMinute(frame.threshold / pace),
        ),
      ),
    ),
  )

export function runOf(
  segments: PlanSegment[],
  frame: Pick<PlanFrame, 'threshold'>,
  more: Partial<PlanSession>,
): PlanSession {
  const { zone, pace, paceBand } = segments.find(({ segmentRole }) => segmentRole === 'work') ?? segments[0]!
  const parts = workAndJogsOf(segments, frame)
  return {
    slot: '',
    activityType: 'RUN',
    purpose: '有氧跑',
    zone,
    distanceKm: roundTo(sumOf(parts.map(({ km }) => km)), 0.01),
    durationMin: Math.round(sumOf(parts.map(({ minutes }) => minutes))),
    ...(pace && { pace, paceBand }),
    segments,
    ...more,
  }
}

export const longShareAt = lineThrough([1, 1], [2, 0.6], [3, 0.5], [4, 0.42], [5, 0.36], [6, 0.32], [7, 0.29])
export const runDaysOf = (km: number, { trainingDays }: PlanFrame) =>
  Math.min(trainingDays.size, runDaysAt(km))

/** Shorter runs aren't worth getting changed for. */
export const MIN_RUN_KM = 3
const LONGER_BY = { km: 1.5, share: 0.1 }
/** The longest run in the race week, compared to the usual one */
const LONGEST_IN_RACE_WEEK = 0.6

/**
 * The longest run that the week allows. It grows from the longest run so far; while returning from a break or injury,
 * it follows the weekly kilometres.
 */
export function longestRunKm(
  week: Week,
  { aim, runner, threshold }: PlanFrame,
  { reachedKm }: PlannedSoFar,
): number {
  const { backShare, isLighter, phase } = week
  const enoughKm = Math.min(aim.longestKm, (aim.longestMinutes * 60) / (EASY_SHARE * threshold))
  const easing = phase === '比赛' ? LONGEST_IN_RACE_WEEK : isLighter ? LIGHT_SHARE : 1
  if (backShare !== undefined)
    return Math.max(MIN_RUN_KM, Math.min(runner.longestKm, enoughKm) * backShare * easing)
  const grownKm = isLighter ? reachedKm : reachedKm + Math.max(LONGER_BY.km, reachedKm * LONGER_BY.share)
  return Math.min(enoughKm, grownKm) * easing
}

/** Half marathons and marathons need long runs even if the weekly kilometres are few or spread over many days. */
const LONG_RACE_FROM_KM = 20
const longRaceShareAt = lineThrough([40, 0.48], [60, 0.39], [85, 0.37], [120, 0.3])
const WHOLE_KM_FROM = 12
/** Rounded to half kilometres; longer runs to whole ones */
export const roundedRunKm = (km: number) => roundTo(km, km < WHOLE_KM_FROM ? 0.5 : 1)

/** The kilometres that the long run should have in this week */
export function longKmOf({ km, wholeKm, isLighter, backShare }: Week, frame: PlanFrame): number {
  // While returning from a break or injury, days before the plan's start don't count.
  const isReturning = backShare !== undefined
  const weekKm = isReturning ? km : wholeKm
  const share = longShareAt(runDaysOf(weekKm, frame))
  const needsDistance = (frame.aim.km ?? 0) > LONG_RACE_FROM_KM && !isLighter && !isReturning
  return weekKm * (needsDistance ? Math.max(share, longRaceShareAt(weekKm)) : share)
}

export function longRun(km: number, raceKm: number, frame: PlanFrame): PlanSession {
  if (!raceKm) return runOf([easyStretch(km, frame, 'work')], frame, {})
  const race = pacedSegment(raceKm, rangeOf(frame.racePace, RACE_LEEWAY), frame, { segmentRole: 'work' })
  return runOf(
    [easyStretch(km - raceKm - 1, frame, 'warmup'), race, easyStretch(1, frame, 'cooldown')],
    frame,
    {},
  )
}

export function testRun(frame: PlanFrame): PlanSession {
  const { trainingDays, hardDays, runner } = frame
  const isShort =
    (trainingDays.get(hardDays.long)!.maxDurationMin ?? Infinity) < 60 || runner.weekKm < BEGINNER_KM
  const km = runner.weekKm < 25 || isShort ? 3 : 5
  const range = rangeOf(racePaceOver(km, frame.threshold), RACE_LEEWAY)
  const test = pacedSegment(km, range, frame, { segmentRole: 'work' })
  return runOf(
    [easyStretch(isShort ? 1 : 2, frame, 'warmup'), test, easyStretch(1, frame, 'cooldown')],
    frame,
    {},
  )
}

export function raceRun(frame: PlanFrame): PlanSession {
  const pace = rangeOf(frame.request.targetPaceSecPerKm ?? frame.racePace, [0.995, 1.005])
  const race = pacedSegment(0, pace, frame, { segmentRole: 'work', distanceKm: frame.aim.km! })
  return runOf([race], frame, { purpose: '比赛' })
}

/** `km` includes the strides and the jogs between them. */
export const withStrides = (km: number, repeat: number, frame: PlanFrame) => [
  easyStretch(km - (2 * repeat - 1) / 10, frame),
  pacedSegment(0.1, rangeOf(frame.threshold, PACE_SHARES.strides), frame, {
    repeat,
    recovery: jogSegment(0.1),
  }),
]
