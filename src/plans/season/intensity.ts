import type { IntensityBucket } from '@/training/zones/intensity-distribution'
import type { IntensityClass } from '@/training/zones/anchors'

/** For each part of a plan's mix, the intensity in whose colour it is drawn */
export const BUCKET_INTENSITY: Readonly<Record<IntensityBucket, IntensityClass>> = {
  easy: 'aerobic',
  threshold: 'threshold',
  vo2: 'interval',
  high: 'sprint',
}
