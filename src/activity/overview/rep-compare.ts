import type { RepComparison } from '@/lib/api/segments'
import { formatClock } from '@/lib/durations'

/** Texts of an interval session beside an earlier one. */

const toTenths = (value: number) => Math.round(value * 10) / 10

/** 42.3 秒, 3:51 */
export const formatRepTime = (seconds: number): string => {
  const tenths = toTenths(seconds)
  return tenths < 60 ? `${tenths.toFixed(1)} 秒` : formatClock(seconds)
}

const LIKE_S = 0.5

export function repTimeDelta(
  now: number,
  before: number,
): { text: string; tone: 'same' | 'faster' | 'slower' } {
  const seconds = toTenths(now - before)
  if (Math.abs(seconds) < LIKE_S) return { text: '持平', tone: 'same' }
  const size = `${Math.abs(seconds)} 秒`
  return seconds < 0 ? { text: `−${size}`, tone: 'faster' } : { text: `+${size}`, tone: 'slower' }
}

/** 对比 11/25 · 同一条跑道 1 公里 */
export function comparisonTitle({ track, repDistanceMeters, previousDate }: RepComparison): string {
  const [, month, day] = previousDate.split('-').map(Number)
  const metres = repDistanceMeters ?? 0
  const isWholeKm = metres > 0 && metres % 1000 === 0
  const distance = isWholeKm ? `${metres / 1000} 公里` : `${Math.round(metres)} 米`
  return `对比 ${month}/${day} · ${track ? '同一条跑道' : '同一个地方'} ${distance}`
}
