import type { TrainResultItem } from '@/lib/api/records'
import { positiveNumberOrNull } from '@/lib/checks'

/** How far an activity went: as the service reckons, as the runner typed it, or as the watch counted */
export function metresOf({ trainResult, summary }: TrainResultItem): number | null {
  const kilometres =
    positiveNumberOrNull(summary?.distance) ?? positiveNumberOrNull(trainResult.manualDistanceKm)
  return kilometres
    ? kilometres * 1000
    : positiveNumberOrNull(trainResult.nativeMetricsJson?.totalDistanceMeters)
}
