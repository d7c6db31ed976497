import type { TrainResultItem } from '@/lib/api/records'
import { readTrack, type ActivityTrack } from '../track'
import { normalizeSportType } from '../workout/sport'
import { fillSegmentCadence } from '../zones/cadence'
import { segmentationOf } from '../zones/segmentation'

/** A finished activity. What was recorded by the second stands in columns: nobody but its reader meets the samples. */
export interface Activity extends TrainResultItem {
  /** Null where nothing was recorded so; missing in a list's record, which knows nothing of it */
  track?: ActivityTrack | null
}

/** Reads the samples, once; a record that was read already stays as it is. */
export function inColumns(activity: Activity): Activity {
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
