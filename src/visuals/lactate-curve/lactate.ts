import type { Point } from '@/charts/plot'
import { paceText, paceWithoutUnit } from '@/training/quantities'
import { numberIn, recordsIn, textIn } from '../frame/record'

/** A model of the lactate in the blood by intensity, from slow (0) to fast (1), with the runner's own threshold */

/** mmol per litre */
export const lactateAt = (intensity: number) => 0.9 + 0.8 * intensity + 0.1086 * Math.exp(4.645 * intensity)

/** The intensity at which lactate begins to rise */
export const AEROBIC_THRESHOLD = 0.42
/** The intensity above which lactate rises steeply */
export const LACTATE_THRESHOLD = 0.68
export const SCALE = { low: 0, high: 12, ticks: [] }

export const ZONES = [
  { name: '有氧基础', intensity: 'aerobic', from: 0, to: AEROBIC_THRESHOLD },
  { name: '阈值强度', intensity: 'threshold', from: AEROBIC_THRESHOLD, to: LACTATE_THRESHOLD },
  { name: '最大摄氧量', intensity: 'interval', from: LACTATE_THRESHOLD, to: 1 },
]

const STEPS = 60
export const curveBetween = (from: number, to: number) =>
  Array.from({ length: STEPS + 1 }, (_, step): Point => {
    const intensity = from + (step / STEPS) * (to - from)
    return [intensity, lactateAt(intensity)]
  })

/** The runner's own threshold; null if neither its pace nor its heart rate is known */
export function thresholdIn(markers: readonly unknown[]) {
  const marker = recordsIn(markers).find(({ key }) => key === 'lt2') ?? {}
  const [pace, heartRate] = [numberIn(marker.paceSecPerKm), numberIn(marker.heartRate)]
  const clock = paceWithoutUnit(pace)
  const text = [paceText(pace), heartRate !== undefined && `心率 ${heartRate}`].filter(Boolean).join(' · ')
  return text ? { clock, text, source: textIn(marker.source) || '训练档案' } : null
}
