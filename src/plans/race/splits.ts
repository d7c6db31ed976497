import type { RaceModelRecord } from '@/lib/api/plan-skeleton'
import { isRecord, trimmedText } from '@/lib/checks'

/** A part of a race: how fast to run it, what it demands, and whether it decides the race */
export interface RaceSplit {
  label: string
  fromKm: number
  toKm: number
  /** Seconds per kilometre slower than even pace, negative if faster; null if the plan says nothing */
  offset: number | null
  /** Null if the target or `offset` is missing */
  pace: number | null
  /** Seconds from the start of the race to the end of this part; null if no part has a pace */
  elapsed: number | null
  cue: string
  isDecisive: boolean
}

const numberOf = (value: unknown): number | null => {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return Number.isFinite(number) ? (number as number) : null
}

/** In the order of the race; empty without a model, or if any part has no valid start or end */
export function raceSplits(model: RaceModelRecord | null, evenPace: number | null): RaceSplit[] {
  if (!model) return []
  const decisive = trimmedText(model.decisiveSegment ?? model.decisive_segment)
  const parts = model.segments.map((value, index) => {
    const segment = isRecord(value) ? value : {}
    const id = trimmedText(segment.id)
    return {
      label: trimmedText(segment.label) || id || `第 ${index + 1} 段`,
      from: numberOf(segment.fromM ?? segment.from_m),
      to: numberOf(segment.toM ?? segment.to_m),
      offset: numberOf(segment.paceOffsetSecPerKm ?? segment.pace_offset_sec_per_km),
      cue: trimmedText(segment.demand),
      isDecisive: id !== '' && id === decisive,
    }
  })
  const isPlaced = (part: (typeof parts)[number]): part is typeof part & { from: number; to: number } =>
    part.from !== null && part.to !== null && part.to > part.from
  if (!parts.every(isPlaced)) return []

  const hasPaces = evenPace !== null && parts.some(({ offset }) => offset !== null)
  let elapsed = 0
  return parts
    .sort((one, other) => one.from - other.from)
    .map(({ from, to, ...part }) => {
      elapsed += ((to - from) / 1000) * ((evenPace ?? 0) + (part.offset ?? 0))
      return {
        ...part,
        fromKm: Math.round(from / 100) / 10,
        toKm: Math.round(to / 100) / 10,
        pace: hasPaces && part.offset !== null ? evenPace + part.offset : null,
        elapsed: hasPaces ? elapsed : null,
      }
    })
}

/** 0–5.1 公里 */
export const splitRangeText = ({ fromKm, toKm }: RaceSplit) => `${fromKm}–${toKm} 公里`

/** 比均速慢 3 秒 */
export function offsetText({ offset }: RaceSplit): string {
  if (offset === null) return ''
  if (!offset) return '均速'
  return `比均速${offset > 0 ? '慢' : '快'} ${Math.abs(offset)} 秒`
}
