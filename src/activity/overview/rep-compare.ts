/*
 * Turns the comparison of two interval sessions into texts for the page and for the coach. The
 * title and the question both take date, place and distance from `factsOf`, so they name the
 * earlier session alike, and rep times in the question go through `formatRepTime`.
 */
import type { RepComparison } from '@/lib/api/segments'
import { formatClock } from '@/lib/durations'
import { slashDateWithYear } from '@/training/format'

/** Texts that compare an interval session with an earlier one */

const toTenths = (value: number) => Math.round(value * 10) / 10

/** 42.3 秒, 3:51 */
export const formatRepTime = (seconds: number): string => {
  // The rounded value picks the format, so that 59.96 doesn't become “60.0 秒”.
  const tenths = toTenths(seconds)
  return tenths < 60 ? `${tenths.toFixed(1)} 秒` : formatClock(seconds)
}

/**
 * In seconds; smaller differences count as level.
 */
const LIKE_S = 0.5

export function repTimeDelta(
  now: number,
  before: number,
): { text: string; tone: 'same' | 'faster' | 'slower' } {
  // Rounding comes before the comparison, so 0.46 becomes 0.5 and is shown. It also clears
  // remainders of the subtraction.
  const seconds = toTenths(now - before)
  if (Math.abs(seconds) < LIKE_S) return { text: '持平', tone: 'same' }
  const size = `${Math.abs(seconds)} 秒`
  return seconds < 0 ? { text: `−${size}`, tone: 'faster' } : { text: `+${size}`, tone: 'slower' }
}

function factsOf({ track, repDistanceMeters, previousDate }: RepComparison) {
  const metres = repDistanceMeters ?? 0
  // Zero is excluded because it, too, leaves no remainder when divided by 1000.
  const isWholeKm = metres > 0 && metres % 1000 === 0
  return {
    date: slashDateWithYear(previousDate),
    place: track ? '同一条跑道' : '同一个地方',
    distance: isWholeKm ? `${metres / 1000} 公里` : `${Math.round(metres)} 米`,
  }
}

/** 对比 11/25 · 同一条跑道 1 公里 */
export function comparisonTitle(comparison: RepComparison): string {
  const { date, place, distance } = factsOf(comparison)
  return `对比 ${date} · ${place} ${distance}`
}

/** The question to the coach */
export function comparisonQuestion(comparison: RepComparison): string {
  const { date, place, distance } = factsOf(comparison)
  // Leaves out the heart rate if it is null, undefined or 0.
  const timeOf = (seconds: number, heartRate: number | null | undefined) =>
    formatRepTime(seconds) + (heartRate ? ` 心率 ${heartRate}` : '')
  const pairs = comparison.pairs.map(
    ({ index, thisSeconds, thisHeartRate, previousSeconds, previousHeartRate }) =>
      `第 ${index} 组 这次 ${timeOf(thisSeconds, thisHeartRate)}，上次 ${timeOf(previousSeconds, previousHeartRate)}`,
  )
  return `这次间歇和 ${date} 那次在${place}、同样 ${distance} 的组逐组比：${pairs.join('；')}。这说明什么？下次这类课怎么跑？`
}
