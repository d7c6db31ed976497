import { isUnderReview } from '@/lib/host/review'
import type { TrainResultItem } from '@/lib/api/records'
import { normalizeSportType } from '@/training/workout/sport'
import { metresOf } from './metres'
import type { ActivityModel } from './model/useActivityModel'

export type ActivityTab = 'overview' | 'stats' | 'intervals' | 'status'

/** Only for runs that have a distance */
export const canCorrectDistance = (activity: TrainResultItem): boolean =>
  normalizeSportType(activity.trainResult.activityType) === 'RUN' && metresOf(activity) !== null

/** The tab for laps or intervals is left out if it would have nothing to show or correct. */
export function activityTabs(
  { laps, roleSnapshot, sessionStructure }: ActivityModel,
  isCorrectable: boolean,
): { key: ActivityTab; label: string }[] {
  const hasIntervals = isCorrectable || laps.value.length > 0 || roleSnapshot.value !== null
  return [
    { key: 'overview', label: '概述' },
    { key: 'stats', label: '统计' },
    ...(hasIntervals
      ? [{ key: 'intervals', label: sessionStructure.value.structured ? '间歇训练' : '分段' } as const]
      : []),
    ...(isUnderReview() ? [] : [{ key: 'status', label: '状态' } as const]),
  ]
}
