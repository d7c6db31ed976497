import { twoDigits } from '@/lib/durations'
/** Doses and rests as short as a coach writes them: 45", 2', 1'40", 400m, 1.3km. */

const minutesSeconds = (minutes: number, seconds: number) =>
  `${minutes}'${seconds > 0 ? `${twoDigits(seconds)}"` : ''}`

export function formatDoseSeconds(seconds: number | null | undefined): string {
  if (!Number.isFinite(seconds) || seconds! <= 0) return ''
  const whole = Math.round(seconds!)
  return whole % 60 && whole < 100 ? `${whole}"` : minutesSeconds(Math.floor(whole / 60), whole % 60)
}

export function formatAuxDose(
  dose: { durationS?: number | null; distanceKm?: number | null } | null | undefined,
): string {
  const time = formatDoseSeconds(dose?.durationS)
  const km = dose?.distanceKm
  if (time || !Number.isFinite(km) || km! <= 0) return time
  return km! < 1 ? `${Math.round(km! * 1000)}m` : `${Math.round(km! * 10) / 10}km`
}

/** 90秒, 2 min and 1 分 30 秒 in the same short form; other texts stay as they are. */
export function normalizeRestText(value: unknown): string {
  const text = String(value ?? '').trim()
  const [, seconds] = /^(\d+)\s*(?:秒|s|sec)$/i.exec(text) ?? []
  if (seconds) return formatDoseSeconds(Number(seconds))
  const [, minutes, rest] = /^(\d+)\s*(?:分钟|min|m|分(?:\s*(\d+)\s*秒?)?)$/i.exec(text) ?? []
  return minutes ? minutesSeconds(Number(minutes), Number(rest ?? 0)) : text
}

// ---- The sets of an exercise as a small strip ----

type MetronomeToken = { kind: 'work'; index: number } | { kind: 'rest'; label: string } | { kind: 'ellipsis' }

export interface SetMetronome {
  totalSets: number
  visibleWorkBars: number
  /** With more than three sets, only the first two and the last are shown. */
  collapsed: boolean
  restLabel: string
  summaryLabel: string
  tokens: MetronomeToken[]
}

/** Null with fewer than two sets */
export function buildSetMetronome(
  sets: number | null | undefined,
  rest: string | null | undefined,
): SetMetronome | null {
  if (!Number.isFinite(sets) || sets! < 2) return null
  const totalSets = Math.floor(sets!)
  const restLabel = rest?.trim() ?? ''
  const collapsed = totalSets > 3
  const work = (index: number): MetronomeToken => ({ kind: 'work', index })
  const pause: MetronomeToken = { kind: 'rest', label: restLabel }
  const tokens = [work(1), pause, work(2)]
  if (collapsed) tokens.push({ kind: 'ellipsis' }, work(totalSets))
  else if (totalSets === 3) tokens.push(pause, work(3))
  return {
    totalSets,
    visibleWorkBars: Math.min(totalSets, 3),
    collapsed,
    restLabel,
    summaryLabel: `${collapsed ? '共 ' : ''}${totalSets} 组${restLabel && ` · 休 ${restLabel}`}`,
    tokens,
  }
}
