/*
 * Joins the values that a logged set has into one line of text, in a fixed order with their units.
 */
import type { StrengthSet } from '@/lib/api/strength'

/** 60 kg · 6 次 · 休息 90 秒 · RPE 8 */
export function strengthSetText(set: StrengthSet): string {
  const { weightKg, reps, durationSec, distanceM, rounds, restSec, rpe } = set
  const parts: [value: number | null | undefined, before: string, after: string][] = [
    [weightKg, '', ' kg'],
    [reps, '', ' 次'],
    [durationSec, '', ' 秒'],
    [distanceM, '', ' 米'],
    [rounds, '', ' 轮'],
    [restSec, '休息 ', ' 秒'],
    [rpe, 'RPE ', ''],
  ]
  // Only null and undefined are left out, so a weight of 0 still reads "0 kg".
  return parts
    .flatMap(([value, before, after]) =>
      value === null || value === undefined ? [] : before + value + after,
    )
    .join(' · ')
}
