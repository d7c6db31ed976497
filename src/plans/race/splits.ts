import type { RaceModelRecord } from '@/lib/api/plan-skeleton'
import { isRecord, trimmedText } from '@/lib/checks'

/** A race in parts: how fast each is run, what it asks for, and which of them decides. */
export interface RaceSplit {
  label: string
  fromKm: number
  toKm: number
  /** Seconds per kilometre against the race's even pace; null where the plan says nothing */
  offset: number | null
  /** Null without a target */
  pace: number | null
  /** Seconds from the start to its end */
  elapsed: number | null
  cue: string
  isDecisive: boolean
}

const numberOf = (value: unknown): number | null => {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return Number.isFinite(number) ? (number as number) : null
}

/** In the order of the course; none where a part has no place on it */
export function raceSplits(model: RaceModelRecord | null, evenPace: number | null): RaceSplit[] {
  if (!model) return []
  const decisive = trimmedText(model.decisiveSegment ?? model.decisive_segment)
  const parts = model.segments.map((value, place) => {
    const segment = isRecord(value) ? value : {}
    const id = trimmedText(segment.id)
    return {
      label: trimmedText(segment.label) || id || `第 ${place + 1} 段`,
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
export const splitSpan = ({ fromKm, toKm }: RaceSplit) => `${fromKm}–${toKm} 公里`

/** 比均速慢 3 秒: where there is no target, a pace against the others still says how to run. */
export function offsetText({ offset }: RaceSplit): string {
  if (offset === null) return ''
  if (!offset) return '均速'
  return `比均速${offset > 0 ? '慢' : '快'} ${Math.abs(offset)} 秒`
}
