import type { TrainResult } from '@/lib/api/records'

/** Devices write it as "Trail Running", trail-running or TRAIL_RUNNING. */
export const isTrailRun = ({ activitySubType }: Pick<TrainResult, 'activitySubType'>): boolean =>
  /^trail[\s_-]?running$/i.test(activitySubType?.trim() ?? '')
