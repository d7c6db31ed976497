import type { TrainResultItem } from '@/lib/api/records'
import { readTrack, type ActivityTrack } from '../track'
import { normalizeSportType } from '../workout/sport'
import { fillSegmentCadence } from '../zones/cadence'
import { segmentationOf } from '../zones/segmentation'

/** A finished activity, with its samples in the columns of `track` instead of `trainResult.data` */
export interface Activity extends TrainResultItem {
  /** Null without usable samples; missing in records from lists, which come without samples */
  track?: ActivityTrack | null
}

/** Turns the samples into columns; a record with columns stays as it is. */
export function withTrack(activity: Activity): Activity {
  const { trainResult, track } = activity
  if (track !== undefined) return activity
  const isRun = normalizeSportType(trainResult.activityType) === 'RUN'
  const stored = segmentationOf(trainResult)
  const segmentation = isRun ? fillSegmentCadence(stored, trainResult.data) : stored
  return {
    ...activity,
    trainResult: { ...trainResult, segmentation, data: null },
    track: readTrack(trainResult),
  }
}
