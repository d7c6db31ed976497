import type { IntensityBucket } from '@/training/zones/intensity-distribution'
import type { IntensityClass } from '@/training/zones/anchors'

/** The intensity whose colour each part of an `IntensityMix` has */
export const BUCKET_INTENSITY: Readonly<Record<IntensityBucket, IntensityClass>> = {
  easy: 'aerobic',
  threshold: 'threshold',
  vo2: 'interval',
  high: 'sprint',
}
