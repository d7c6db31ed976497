/*
 * Turns one race result into a VDOT score and derives all times and paces from that score. Race
 * times and most training speeds come from inverting the oxygen formulas numerically with one
 * shared bisection. Speeds stay in metres per minute until they are written out as clock times and
 * paces.
 */
import type { DanielsZone, RaceEquivalents } from '../../src/lib/api/schedule.ts'
import { formatClock } from '../../src/lib/durations.ts'
import { oxygenCost, sustainableShare, vdotFromEffort } from '../../src/training/ability/vdot.ts'
import { formatClockDuration } from '../../src/training/format.ts'
import { formatPaceFromTotals } from '../../src/training/quantities.ts'

/** Converts a race time into times over other distances at the same ability, and into training paces. */

export const RACES: [name: string, metres: number][] = [
  ['800 米', 800],
  ['1500 米', 1500],
  ['3000 米', 3000],
  ['5 公里', 5000],
  ['10 公里', 10_000],
  ['半程马拉松', 21_097.5],
  ['全程马拉松', 42_195],
]

/** Finds the x at which a rising function has the wanted value. */
function solve(rising: (x: number) => number, wanted: number, [low, high]: [number, number]): number {
  // Halves the span 50 times, so the remaining error is negligible. A value that lies outside the
  // bounds raises no error: the result just ends up at the nearer bound.
  for (let halving = 0; halving < 50; halving++) {
    const middle = (low + high) / 2
    if (rising(middle) < wanted) low = middle
    else high = middle
  }
  return low
}

/** In metres per minute */
const speedAt = (oxygen: number) => solve(oxygenCost, oxygen, [30, 700])

function raceSeconds(metres: number, vdot: number): number {
  // A race at speed v takes metres / v minutes, so the speed sets both the oxygen cost and the
  // share that can be sustained for that long. Their quotient is the VDOT to match.
  const speed = solve((v) => oxygenCost(v) / sustainableShare(metres / v), vdot, [30, 700])
  return (metres / speed) * 60
}

const REP_METRES: Partial<Record<DanielsZone, number[]>> = {
  threshold: [1000, 1600, 2000, 3000],
  interval: [400, 800, 1000, 1200],
  repetition: [200, 300, 400, 600],
}

const GUIDE: Record<DanielsZone, string> = {
  easy: 'E 轻松跑：能完整说话的强度，每周跑量的大头都在这里。',
  marathon: 'M 马拉松配速：全马跑得到底的配速，长距离里穿插着练。',
  threshold: 'T 乳酸阈：吃力但稳得住，连续跑 20 分钟左右，或者分成几组。',
  interval: 'I 间歇：每组 3 到 5 分钟，组间慢跑差不多一样久。',
  repetition: 'R 重复跑：每组不超过 2 分钟，歇够了再跑下一组。',
}

/** If the distances differ this much, the time is only a limit. */
const reliabilityAt = (share: number) => (share < 0.25 || share > 5 ? '上限，外推值' : '可靠')

export function raceEquivalents(metres: number, seconds: number): RaceEquivalents | null {
  const vdot = vdotFromEffort(metres, seconds)
  if (!vdot) return null
  // The faster speed comes first, so that easy ranges read from fast to slow and `speeds[zone][0]`
  // is the fast end. The marathon speed follows from the predicted race, not from a fixed share.
  const speeds: Record<DanielsZone, number[]> = {
    easy: [speedAt(0.74 * vdot), speedAt(0.65 * vdot)],
    marathon: [42_195 / (raceSeconds(42_195, vdot) / 60)],
    threshold: [speedAt(0.88 * vdot)],
    interval: [speedAt(0.98 * vdot)],
    repetition: [speedAt(1.07 * vdot)],
  }
  const zones = Object.keys(speeds) as DanielsZone[]
  const forZones = <T>(write: (zone: DanielsZone) => T) =>
    Object.fromEntries(zones.map((zone) => [zone, write(zone)])) as Record<DanielsZone, T>
  const clockOver = (distance: number) => (speed: number) => formatClock((distance / speed) * 60)
  // The tolerance lets 21,097 metres still count as the half marathon of 21,097.5.
  const name = RACES.find(([, known]) => Math.abs(known - metres) < 1)?.[0]
  // From a 5000 m result, 800 m (share 0.16) and the marathon (8.4) are marked as extrapolated,
  // but 1500 m (0.3) is not.
  return {
    vdot: Math.round(vdot * 10) / 10,
    input: { distance: name ?? `${metres} 米`, time: formatClockDuration(seconds) },
    equivalents: RACES.map(([distance, length]) => ({
      distance,
      daniels: formatClockDuration(raceSeconds(length, vdot)),
      reliability: reliabilityAt(length / metres),
    })),
    repTimes: forZones((zone) =>
      (REP_METRES[zone] ?? []).map((distance) => ({
        distance: `${distance} 米`,
        time: clockOver(distance)(speeds[zone][0]!),
      })),
    ),
    lap400: forZones((zone) => speeds[zone].map(clockOver(400)).join('–')),
    danielsTrainingPaces: forZones((zone) =>
      speeds[zone]
        .map((speed) => formatPaceFromTotals(60, speed))
        .join('–')
        .replace('/km–', '–'),
    ),
    zoneGuide: GUIDE,
  }
}
