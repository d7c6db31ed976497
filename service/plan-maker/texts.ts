/*
 * Rounds numbers and turns paces and distances into the words that runners read.
 */
import { paceClockText } from '../../src/training/quantities.ts'
import { storedPaceText } from '../../src/training/workout/coach-words.ts'
import type { PaceLimits } from './records.ts'

/**
 * `toFixed` removes floating-point remainders: 3 × 0.1 would otherwise give 0.30000000000000004.
 */
export const roundTo = (value: number, step: number) => Number((Math.round(value / step) * step).toFixed(2))
export const paceLimitsText = (range?: PaceLimits) =>
  range ? `${paceClockText(range.fast)}–${paceClockText(range.slow)}` : '自己的体感'
export const paceRangeRecord = ({ fast, slow }: PaceLimits) => storedPaceText(fast, slow)
export const kmText = (km: number) => (km < 1 ? `${Math.round(km * 1000)} 米` : `${roundTo(km, 0.1)} 公里`)
