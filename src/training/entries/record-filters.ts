/*
 * Narrows a mixed list of activities and plans to those that one filter keeps. Each row of a table
 * holds a filter's key, label and test; the key picks the row, and its test runs over the entries
 * without changing their order. The type of the keys comes from the table itself, so a new row
 * extends it.
 */
import type { IntensityClass } from '../zones/anchors'

/** The filters above the records */

/** What the filters read of an entry, finished or planned */
export interface FilterableEntry {
  kind: 'activity' | 'plan'
  activityType: string
  intensity: IntensityClass
  isRun?: boolean
  /** Done for a plan */
  planned?: boolean
}

const QUALITY_INTENSITIES = new Set<IntensityClass>(['threshold', 'critical', 'interval', 'speed', 'sprint'])

export const isQualityIntensity = (intensity: IntensityClass): boolean => QUALITY_INTENSITIES.has(intensity)

const isActivity = (entry: FilterableEntry) => entry.kind === 'activity'

export const RECORD_FILTERS = [
  { key: 'all', label: '全部', keeps: () => true },
  {
    key: 'run',
    label: '跑步',
    // An activity without the `isRun` flag is no run here, whatever its type says. A plan is
    // judged by its type.
    keeps: (entry: FilterableEntry) =>
      isActivity(entry) ? entry.isRun === true : entry.activityType === 'RUN',
  },
  { key: 'quality', label: '强度课', keeps: (entry: FilterableEntry) => isQualityIntensity(entry.intensity) },
  { key: 'planned', label: '待完成', keeps: (entry: FilterableEntry) => !isActivity(entry) },
  {
    key: 'unplanned',
    label: '计划外',
    // A missing `planned` counts as not planned.
    keeps: (entry: FilterableEntry) => isActivity(entry) && !entry.planned,
  },
] as const

export type RecordFilterKey = (typeof RECORD_FILTERS)[number]['key']

/** An unknown filter keeps everything. */
export function filterTrainingEntries<Entry extends FilterableEntry>(
  entries: readonly Entry[],
  key: RecordFilterKey | (string & {}),
): Entry[] {
  // The first row has to remain the one that keeps everything, because unknown keys fall back on
  // it.
  const filter = RECORD_FILTERS.find((candidate) => candidate.key === key) ?? RECORD_FILTERS[0]
  return entries.filter((entry) => filter.keeps(entry))
}
