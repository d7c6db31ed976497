/*
 * Builds activities and planned sessions with few defaults, which the caller's fields override.
 * Both fall on 2026-03-10, the day before `today`, unless another date is passed.
 */
import type { ActivitySummary, TrainResult, TrainResultItem, TrainSet } from '@/lib/api/records'

/** Sample records for tests */

export const today = '2026-03-11' // a Wednesday
export const runner = 21

export const activity = (
  id: number,
  record: Partial<TrainResult> = {},
  summary: ActivitySummary = {},
): TrainResultItem => ({
  trainResult: { id, userId: runner, date: '2026-03-10T06:30:00+08:00', activityType: 'RUN', ...record },
  summary,
})

export const plan = (id: number, more: Partial<TrainSet> = {}): TrainSet => ({
  id,
  date: '2026-03-10',
  details: {},
  ...more,
})
