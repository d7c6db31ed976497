import type { IntensityBucket } from '@/training/zones/intensity-distribution'
import type { IntensityClass } from '@/training/zones/anchors'

/** The intensity in whose colour each part of a plan's mix is drawn */
export const BUCKET_INTENSITY: Readonly<Record<IntensityBucket, IntensityClass>> = {
  easy: 'aerobic',
  threshold: 'threshold',
  vo2: 'interval',
  high: 'sprint',
}
