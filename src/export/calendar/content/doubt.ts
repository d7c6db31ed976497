/*
 * Sums a session's lap metres by intensity and returns a sentence of doubt when less than a
 * quarter of them fall in the intensities that its label stands for. A label without intensities
 * is doubted at once; a session without counted metres isn't doubted.
 */
import { sumOf } from '@/lib/checks'
import { domainIntensityLabel, domainsOf } from '@/training/entries/activity-entries'
import type { IntensityClass } from '@/training/zones/anchors'
import type { Lap } from './done'
import { ZONE_LABELS } from './words'

/** Checks a session's label against the intensity of its laps. */

const ENOUGH = 0.25

/** 分圈里 80% 是阈值强度，标签却是有氧基础; empty if there is no reason for doubt */
export function labelDoubt(purpose: string, laps: readonly Lap[]): string {
  const intensities = domainsOf(purpose).map(({ intensity }) => intensity)
  if (!intensities.length) return '系统没有判出强度'
  const metres = new Map<IntensityClass, number>()
  for (const lap of laps) {
    if (lap.label && !lap.isWalk && lap.metres)
      metres.set(lap.intensity, (metres.get(lap.intensity) ?? 0) + lap.metres)
  }
  const whole = sumOf([...metres.values()])
  const asLabelled = sumOf(intensities.map((intensity) => metres.get(intensity) ?? 0))
  if (!whole || asLabelled >= ENOUGH * whole) return ''
  // whole isn't 0 here, so the map has an entry and reduce needs no initial value.
  const [main, most] = [...metres].reduce((one, other) => (other[1] > one[1] ? other : one))
  const share = Math.round((100 * most) / whole)
  return `分圈里 ${share}% 是${ZONE_LABELS[main] || '别的区间'}，标签却是${domainIntensityLabel(purpose)}`
}
