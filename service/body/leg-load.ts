import type { MechanicalEstimate } from '../../src/lib/api/status.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { daysBetween, WEEK_LENGTH, type DateKey } from '../../src/lib/time.ts'
import { MAX_MECHANICAL_LOAD } from '../../src/training/stamina/readings.ts'
import { dayOf, isRun, kilometresOf, type Activity } from '../runs/activity.ts'
import { round } from '../numbers.ts'

/**
 * How much load of recent runs is still in muscles and tendons. Every kilometre counts, and more so downhill and at
 * speed.
 */

const METRES_DOWN_PER_KM = 45
const FAST_LOAD_PER_KM = 6
/** The share of the load that remains a day later */
const KEEPS = 0.7
const PEAK_DAYS = 35
const RECENT_DAYS = 2
/** With fewer weeks of runs, nobody knows what the legs are used to. */
const MIN_WEEKS = 3

/** The load from running faster than threshold pace */
const fastLoad = ({ bandLoads }: Activity) => sumOf(bandLoads.slice(2))
const metresDown = ({ item }: Activity) => item.trainResult.totalElevationLossMeters ?? 0

const impactOf = (run: Activity) =>
  kilometresOf(run) + metresDown(run) / METRES_DOWN_PER_KM + fastLoad(run) / FAST_LOAD_PER_KM

export function legLoad(activities: readonly Activity[], today: DateKey): MechanicalEstimate | null {
  const runs = activities
    .filter(isRun)
    .map((run) => ({ run, impact: impactOf(run), daysAgo: daysBetween(dayOf(run), today) }))
    .filter(({ daysAgo }) => daysAgo >= 0 && daysAgo <= 2 * PEAK_DAYS)
  const earlier = runs.filter(({ daysAgo }) => daysAgo > 0 && daysAgo <= PEAK_DAYS)
  if (new Set(earlier.map(({ daysAgo }) => Math.floor(daysAgo / WEEK_LENGTH))).size < MIN_WEEKS) return null
  const carriedOn = (day: number) =>
    sumOf(runs.map(({ impact, daysAgo }) => (daysAgo < day ? 0 : impact * KEEPS ** (daysAgo - day))))
  const carried = carriedOn(0)
  const peak = Math.max(...Array.from({ length: PEAK_DAYS }, (_, day) => carriedOn(day + 1)), 1)
  const index = round(MAX_MECHANICAL_LOAD * (1 - Math.exp((-1.1 * carried) / peak)))

  const recent = runs.filter(({ daysAgo }) => daysAgo < RECENT_DAYS)
  const heaviest = Math.max(...runs.filter(({ daysAgo }) => daysAgo <= PEAK_DAYS).map(({ impact }) => impact))
  const drivers = {
    DOWNHILL_ECCENTRIC: recent.some(({ run }) => metresDown(run) > 150),
    FAST_PACE: recent.some(({ run }) => fastLoad(run) > 20),
    SESSION_PEAK: recent.some(({ impact }) => impact === heaviest),
  }
  const isFlat = recent.some(({ run }) => run.item.trainResult.totalElevationLossMeters == null)
  return {
    index,
    bandHalfWidth: isFlat ? 9 : 6,
    confidenceLevel: isFlat ? 'MEDIUM' : 'HIGH',
    strainTier: index >= 68 ? 'HIGH' : index >= 54 ? 'ELEVATED' : index >= 28 ? 'MODERATE' : 'LOW',
    drivers: Object.entries(drivers).flatMap(([driver, acts]) => (acts ? [driver] : [])),
    missingSignals: isFlat ? ['ELEVATION_LOSS'] : [],
    peakDeltaPct: round((carried / peak - 1) * 100),
  }
}
