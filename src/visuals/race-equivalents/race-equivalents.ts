import { parseClockTime } from '@/training/ability/estimate'
import { formatClockDuration } from '@/training/format'
import { fieldsIn, recordsIn, textIn, type Fields } from '../frame/record'

/** The times over other distances that match one result. If two models give different times, both are shown. */

export interface EquivalentRace {
  label: string
  time: string
  /** Seconds per kilometre */
  pace: number | null
  reliability: string
  /** The result from which the others are calculated */
  isMine: boolean
  /** Of the bar, in per cent: 100 for the slowest pace, 0 if the pace is unknown */
  width: number
}

const METRES: Record<string, number> = {
  '1英里': 1609,
  半马: 21_097,
  半程马拉松: 21_097,
  全马: 42_195,
  全程马拉松: 42_195,
  马拉松: 42_195,
}

/** 10公里, 800 米, 5km; other names are in `METRES`. */
function metresOf(label: string): number {
  const known = METRES[label.replaceAll(/\s/g, '')]
  const [number] = /\d+(?:\.\d+)?/.exec(label) ?? ['0']
  return known ?? Number(number) * (/公里|km/i.test(label) ? 1000 : 1)
}

/** The first m:ss in a text */
const paceIn = (text: string): number | null => parseClockTime(/\d{1,2}:\d\d/.exec(text)?.[0])

function spanText(clocks: readonly unknown[]): string {
  const times = clocks.flatMap((clock) => parseClockTime(clock) ?? []).sort((a, b) => a - b)
  return [...new Set(times)].map((time) => formatClockDuration(time)).join('–') || '—'
}

const SHORTEST_BAR = 35

export function equivalentRaces(data: Fields): EquivalentRace[] {
  const input = fieldsIn(data.input)
  const [label, time] = [textIn(input.distance), textIn(input.time)]
  const mine =
    label && time ? [{ label, time, pace: paceIn(textIn(input.pace)), reliability: '', isMine: true }] : []
  const others = recordsIn(data.equivalents).map((race) => {
    const reliability = textIn(race.reliability)
    return {
      label: textIn(race.distance),
      time: spanText([race.daniels, race.riegel]),
      pace: paceIn(textIn(race.danielsPace)),
      reliability: reliability.includes('上限') ? '仅作上限' : reliability,
      isMine: false,
    }
  })
  const races = [...mine, ...others].sort((one, other) => metresOf(one.label) - metresOf(other.label))
  const paces = races.flatMap(({ pace }) => pace ?? [])
  const [fastest, slowest] = [Math.min(...paces), Math.max(...paces)]
  const widthOf = (pace: number) =>
    slowest === fastest ? 100 : SHORTEST_BAR + ((100 - SHORTEST_BAR) * (pace - fastest)) / (slowest - fastest)
  return races.map((race) => ({ ...race, width: race.pace === null ? 0 : widthOf(race.pace) }))
}
