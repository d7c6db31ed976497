import type { DateKey } from '@/lib/time'
import { formatSignatureDate } from '../frame/format'
import { numberIn, recordsIn, textIn } from '../frame/record'

/** How the load of the last seven days compares with the usual one, day by day */

export interface LoadSafetyDay {
  date: DateKey
  /** Missing if it can't be calculated; `reason` can then say why. */
  ratio?: number
  load?: number
  reason?: string
}

export interface LoadRatioBand {
  key: string
  label: string
  from: number
  to: number
}

export interface LoadSafety {
  kind: 'load_safety'
  data: {
    /** Missing if the drawing is shown under another heading */
    headline?: string
    /** Oldest first */
    days: readonly LoadSafetyDay[]
    bands: readonly LoadRatioBand[]
    riskDays: number
  }
}

export function readLoadSafety(data: Readonly<Record<string, unknown>>): LoadSafety['data'] {
  return {
    headline: textIn(data.headline),
    days: recordsIn(data.days).map(({ date, ratio, load, reason }) => ({
      date: textIn(date),
      ratio: numberIn(ratio),
      load: numberIn(load),
      reason: textIn(reason),
    })),
    bands: recordsIn(data.bands).map(({ key, label, from, to }) => ({
      key: textIn(key),
      label: textIn(label),
      from: numberIn(from) ?? 0,
      to: numberIn(to) ?? 0,
    })),
    riskDays: numberIn(data.riskDays) ?? 0,
  }
}

const REASONS: Record<string, string> = {
  warming_up: '还在攒基线',
  insufficient_coverage: '记录不够',
  baseline_too_low: '基线太低',
  no_data: '没有数据',
}
const RISKY_FROM = 1.5

function bandName(ratio: number, bands: readonly LoadRatioBand[]): string {
  const band = bands.find(({ from, to }) => from <= ratio && ratio < to)
  return band?.label ?? (ratio >= RISKY_FROM ? '风险' : '')
}

/** 12月9日 · 急慢比 1.12（合适） · 当天负荷 64 */
export function safetyReading(
  { date, ratio, load = 0, reason = '' }: LoadSafetyDay,
  bands: readonly LoadRatioBand[],
): string {
  const state =
    ratio === undefined
      ? `暂无：${REASONS[reason] ?? '无数据'}`
      : `急慢比 ${ratio.toFixed(2)}（${bandName(ratio, bands)}）`
  return [formatSignatureDate(date) || date, state, load > 0 && `当天负荷 ${Math.round(load)}`]
    .filter(Boolean)
    .join(' · ')
}
