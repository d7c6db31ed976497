import { parseClockTime } from '../../src/training/ability/estimate.ts'
import { effortSecondsFor, type CriticalSpeed } from '../../src/visuals/capability-curve/pace-model.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { forecastOver, recentEquivalents } from '../figures/ability.ts'
import type { Glance } from '../figures/glance.ts'
import { RACES } from '../profile/race-equivalents.ts'
import { round } from '../numbers.ts'

const MIN_RESERVE = 60

/** 半马, 全马 */
const shortName = (race: string) => race.replace('程马拉松', '马')

/** The time in which the runner could finish each race now, the shortest race first */
export function expectedRaceTimes(glance: Glance) {
  const known = recentEquivalents(glance)
  return RACES.flatMap(([name, metres]) => {
    const byRun = parseClockTime(known?.equivalents.find(({ distance }) => distance === name)?.daniels)
    // The profile's forecasts begin at 5 km.
    const seconds = byRun && metres >= 5000 ? forecastOver(glance, metres / 1000) : byRun
    return seconds ? [{ name: shortName(name), metres, seconds }] : []
  })
}

/** The critical speed that fits the expected times of all races as well as possible, and that of `through` exactly */
export function criticalSpeedOf(glance: Glance, through: string): CriticalSpeed | null {
  const races = expectedRaceTimes(glance).map((race) => ({
    ...race,
    effort: effortSecondsFor(race.seconds),
    weight: race.metres ** -2,
  }))
  const exact = races.find(({ name }) => name === through)
  if (!exact) return null
  const mean = (value: (race: (typeof races)[number]) => number) =>
    sumOf(races.map((race) => race.weight * value(race))) / sumOf(races.map(({ weight }) => weight))
  const [effort, metres] = [mean((race) => race.effort), mean((race) => race.metres)]
  const slope =
    mean((race) => (race.effort - effort) * (race.metres - metres)) /
    mean((race) => (race.effort - effort) ** 2)
  const dPrime = Math.max(MIN_RESERVE, metres - slope * effort)
  return { cs: round((exact.metres - dPrime) / exact.effort, 4), dPrime: round(dPrime, 1) }
}
