/*
 * Compares a runner's median pace in the last six weeks with that in the six weeks before, segment
 * by segment, on running segments other than tracks. Efforts come from `plausibleEffortsOf`,
 * sample times without a run are dropped, and heart rate then decides which passes are alike
 * enough to compare. Segments with too few such passes still give a row, with a reason instead of
 * paces.
 */
import type { SegmentFitnessRow } from '../../src/lib/api/segments.ts'
import { medianOf } from '../../src/lib/checks.ts'
import type { World } from '../world.ts'
import { defaultCourse, plausibleEffortsOf, type Effort } from './efforts.ts'
import { representedTeam } from './members.ts'
import { nameIn } from './names.ts'
import { segments } from './segments.ts'

/** Whether somebody has become faster on the same segments, at the same heart rate */

const WEEKS = 12
const WEEK = 7 * 86_400_000
/** Only runs whose heart rate is at most so many beats per minute from the median are compared. */
const ALIKE = 6
const EACH_HALF = 3
const MAX = 6

const heartRateOf = ({ run }: Effort) => run?.activity.item.summary?.avgBPM ?? null

export function fitnessOf(world: World, userId: number): SegmentFitnessRow[] {
  const now = world.now().getTime()
  const [since, middle] = [now - WEEKS * WEEK, now - (WEEKS / 2) * WEEK]
  return segments(world)
    .filter(({ sport, kind }) => sport === 'RUN' && kind !== 'TRACK_400')
    .flatMap((segment): SegmentFitnessRow[] => {
      const passes = plausibleEffortsOf(world, userId, defaultCourse(segment)).filter(
        ({ startedAt, run }) => run && startedAt >= since,
      )
      if (!passes.length) return []
      const team = representedTeam(world, segment, userId)
      const common = {
        segmentId: segment.id,
        segmentName: (team && nameIn(world, segment, team)) || segment.name,
        passes: passes.length,
      }
      // Passes without a heart rate don't move the median, and below they count as infinitely far
      // from it, so they are never steady.
      const referenceHeartRate = Math.round(medianOf(passes.flatMap((one) => heartRateOf(one) ?? [])) ?? 0)
      const steady = passes.filter(
        (one) => Math.abs((heartRateOf(one) ?? Infinity) - referenceHeartRate) <= ALIKE,
      )
      // Milliseconds per metre equal seconds per kilometre: 300,000 ms over 1000 m is 300, or 5:00
      // per kilometre.
      const paces = (efforts: readonly Effort[]) =>
        medianOf(efforts.map(({ millis }) => millis / segment.way.length))
      const before = steady.filter(({ startedAt }) => startedAt < middle)
      const recent = steady.filter(({ startedAt }) => startedAt >= middle)
      if (before.length < EACH_HALF || recent.length < EACH_HALF)
        return [{ ...common, enough: false, reason: `同样心率的只有 ${steady.length} 次` }]
      // Both halves have at least three passes here, so both medians exist. Rounding before
      // subtracting keeps the difference equal to that of the two paces returned: 330 and 318 give
      // 12, and a runner who slowed down gets a negative number.
      const [beforePaceSeconds, recentPaceSeconds] = [Math.round(paces(before)!), Math.round(paces(recent)!)]
      return [
        {
          ...common,
          passes: steady.length,
          enough: true,
          kind: 'STEADY',
          referenceHeartRate,
          beforePaceSeconds,
          recentPaceSeconds,
          fasterSecondsPerKm: beforePaceSeconds - recentPaceSeconds,
        },
      ]
    })
    .sort((one, other) => Number(other.enough) - Number(one.enough) || other.passes - one.passes)
    .slice(0, MAX)
}
