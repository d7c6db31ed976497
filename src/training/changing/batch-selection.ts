import { mondayOf, type DateKey } from '@/lib/time'
import { isActivityEntry, type TrainingEntry } from '../entries/entries'

/** Which planned sessions may be deleted together. */

export const BATCH_SELECTION_LIMIT = 200

/** Why an entry can't be chosen; empty if it can */
export function batchSelectBlockReason(entry: TrainingEntry): string {
  if (isActivityEntry(entry)) return '只能选计划'
  // Deleting an upcoming race also deletes its goal, so races are only deleted one at a time.
  if (entry.raw?.details?.raceGoalId) return '比赛要单独删除'
  return entry.source === 'team' ? '团队课由群主管理，不可删除' : ''
}

export const isBatchSelectablePlan = (entry: TrainingEntry): boolean => !batchSelectBlockReason(entry)

export const selectablePlanIds = (entries: readonly TrainingEntry[]): number[] => [
  ...new Set(entries.filter(isBatchSelectablePlan).map(({ id }) => id)),
]

export const weekSelectablePlanIds = (entries: readonly TrainingEntry[], monday: DateKey): number[] =>
  selectablePlanIds(entries.filter(({ date }) => mondayOf(date) === monday))

export const addToBatchSelection = (selected: readonly number[], ids: readonly number[]): number[] =>
  [...new Set([...selected, ...ids])].slice(0, BATCH_SELECTION_LIMIT)

export const bulkDeleteDescription = (count: number): string =>
  `删除所选 ${count} 节个人计划，删除后不能恢复；已关联训练记录会保留。`
