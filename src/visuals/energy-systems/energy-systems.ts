import { clamp } from '@/lib/checks'
import type { Point, Tick } from '@/charts/plot'
import { numberIn, textIn, type Fields } from '../frame/record'

/** How much of an all-out effort is aerobic, by how long it takes. The figures come from studies. */

const SHARES: readonly (readonly [seconds: number, percent: number])[] = [
  [10, 6],
  [15, 12],
  [20, 18],
  [30, 27],
  [45, 37],
  [60, 45],
  [75, 51],
  [90, 56],
  [120, 63],
  [180, 73],
  [240, 79],
  [600, 90],
  [1800, 96],
  [3600, 98],
  [10_800, 99],
]
const [SHORTEST, LONGEST] = [SHARES[0]![0], SHARES.at(-1)![0]]

/** In per cent */
export function aerobicShareAt(seconds: number): number {
  const time = clamp(seconds || 0, SHORTEST, LONGEST)
  const next = Math.max(
    1,
    SHARES.findIndex(([known]) => known >= time),
  )
  const [[before, low], [after, high]] = [SHARES[next - 1]!, SHARES[next]!]
  return low + (Math.log(time / before) / Math.log(after / before)) * (high - low)
}

// ---- Races ----

/** How long each race usually takes, and how texts name it. 半马 comes before 全马, because 半程马拉松 contains 马拉松. */
const RACES: readonly (readonly [label: string, seconds: number, named: RegExp])[] = [
  ['半马', 5400, /半马|半程|half/],
  ['全马', 10_800, /全马|马拉松|marathon|(^|[^\d.])42(公里|km?|\.2|\.195|195)/],
  ['100米', 11, /(^|[^\d.])100(米|m)/],
  ['400米', 55, /(^|[^\d.])400(?!\d)/],
  ['800米', 125, /(^|[^\d.])800(?!\d)/],
  ['1500米', 260, /(^|[^\d.])(1500(?!\d)|1?(英里|mile))/],
  ['5公里', 1200, /(^|[^\d.])(5(公里|km?)|5000(?!\d))/],
  ['10公里', 2500, /(^|[^\d.])10(公里|km?)|万米/],
]

/** Undefined for an unknown race */
export function typicalRaceSeconds(name: string): number | undefined {
  const text = name.toLowerCase().replaceAll(/\s/g, '')
  return RACES.find(([, , named]) => named.test(text))?.[1]
}

// ---- The drawing ----

/** The time axis is logarithmic. */
const positionOfTime = (seconds: number) => Math.log(seconds)
export const TIME_SPAN = { from: positionOfTime(SHORTEST), to: positionOfTime(LONGEST) }
export const SCALE = { low: 0, high: 100, ticks: [{ at: 100, text: '100%' }, { at: 50, text: '50%' }, 0] }

const STEPS = 60
export const aerobicShareCurve = Array.from({ length: STEPS + 1 }, (_, step): Point => {
  const x = TIME_SPAN.from + (step / STEPS) * (TIME_SPAN.to - TIME_SPAN.from)
  return [x, aerobicShareAt(Math.exp(x))]
})

/** An all-out effort of 72 seconds is half aerobic. */
export const EQUAL_SHARES_POSITION = positionOfTime(72.3)

export const raceTicks = RACES.map(([text, seconds]): Tick => ({ at: positionOfTime(seconds), text })).sort(
  (one, other) => one.at - other.at,
)

/** The race that the runner trains for; null without a name, or if neither a goal time nor a typical one is known */
export function goalIn(data: Fields) {
  const name = textIn(data.goalEvent)
  const goalSeconds = numberIn(data.goalSeconds) ?? 0
  const seconds = goalSeconds > 0 ? goalSeconds : typicalRaceSeconds(name)
  if (!name || !seconds) return null
  const share = aerobicShareAt(seconds)
  return { name, share, at: positionOfTime(clamp(seconds, SHORTEST, LONGEST)) }
}
