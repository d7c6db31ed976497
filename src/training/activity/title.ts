import type { TrainResult, TrainResultItem } from '@/lib/api/records'
import { activityEntryFromRecord } from '@/training/entries/activity-entries'
import { normalizeSportType, sportLabel } from '@/training/workout/sport'

/** 越野跑, 跑步机, 田径场; null if the activity names no known kind of run */
function runKind({ activityType, activitySubType: kind }: TrainResult): string | null {
  if (!kind || normalizeSportType(activityType) !== 'RUN') return null
  const label = sportLabel(kind)
  return label === kind ? null : label.replace(/(.)跑步$/, '$1')
}

/** 田径场 · 8 × 400 米 */
export function activityTitle(activity: TrainResultItem): string {
  const { name, activityLabel } = activityEntryFromRecord(activity)
  const kind = runKind(activity.trainResult) ?? activityLabel
  return name.includes(kind) ? name : `${kind} · ${name}`
}
