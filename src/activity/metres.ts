import type { TrainResultItem } from '@/lib/api/records'
import { positiveNumberOrNull } from '@/lib/checks'

/** An activity's distance: as the service computed it, else as the runner typed it, else as the watch counted it */
export function metresOf({ trainResult, summary }: TrainResultItem): number | null {
  const kilometres =
    positiveNumberOrNull(summary?.distance) ?? positiveNumberOrNull(trainResult.manualDistanceKm)
  return kilometres
    ? kilometres * 1000
    : positiveNumberOrNull(trainResult.nativeMetricsJson?.totalDistanceMeters)
}
