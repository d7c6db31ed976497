/*
 * Stacks the remaining planned amounts on the chart's columns as coloured blocks. Each column
 * gathers the planned days within its dates, adds them up by purpose, and piles the purposes up in
 * the order of `PURPOSE_KEYS`.
 */
import type { Block } from '@/charts/plot'
import type { PlannedRemainder } from '@/training/plan/planned-week'
import { PURPOSE_KEYS } from '@/training/load/training-days'
import { addToPurpose, type AmountsByPurpose } from '@/training/load/training-weeks'
import { intensityColor } from '@/training/zones/anchors'
import { bucketMetricValue, type Metric, type TrendBucket } from '../buckets'
import { blockOf } from './ink'

/** What is still planned, on top of what was done: a block for each intensity, in its colour */

const AMOUNTS = {
  load: 'load',
  composition: 'load',
  halves: null,
  distance: 'km',
  duration: 'minutes',
} as const

export const plannedBlocks = (
  buckets: readonly TrendBucket[],
  planned: PlannedRemainder['byDay'],
  metric: Metric,
): (Block & { color: string })[] => {
  const amount = AMOUNTS[metric]
  // Plans aren't divided into mornings and afternoons.
  if (!amount) return []
  return buckets.flatMap((bucket) => {
    const amounts: AmountsByPurpose = {}
    // Both ends count, and date keys compare correctly as strings.
    for (const [date, day] of planned)
      if (date >= bucket.dateFrom && date <= bucket.dateTo) addToPurpose(amounts, day.purpose, day[amount])
    // With 40 done, and 10 and 20 planned for two purposes, the blocks reach from 40 to 50 and
    // from 50 to 70. A column without a value starts at zero.
    let low = bucketMetricValue(bucket, metric) ?? 0
    return PURPOSE_KEYS.flatMap((purpose) => {
      const height = amounts[purpose]
      if (!height) return []
      const block = blockOf(bucket, low, low + height)
      low = block.high
      return { ...block, color: intensityColor(purpose) }
    })
  })
}
