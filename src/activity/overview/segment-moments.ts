/*
 * Turns one run's result on a segment into short Chinese texts: the segment's name, how the time
 * compares with the runner's previous best, and the place on the ranking board. Each text depends
 * on its argument alone.
 */
import type { SegmentMoment } from '@/lib/api/segments'
import { formatMetres } from '@/lib/durations'
import { segmentNameWithUnits } from '@/training/segment-name'
import { formatMarginMillis, nameHasDistance } from '@/segments/segment/texts'

/** Texts about a run's results on the segments that it covered */

export const segmentMomentName = ({ segmentName, distanceMeters }: SegmentMoment) =>
  distanceMeters && !nameHasDistance(segmentName)
    ? `${segmentNameWithUnits(segmentName)} · ${formatMetres(distanceMeters)}`
    : segmentNameWithUnits(segmentName)

export function segmentMomentVerdict({ previousBestMillis, elapsedMillis }: SegmentMoment): string {
  if (previousBestMillis == null) return '第一次跑完'
  // Positive when this run was faster: a previous best of 300000 and 295000 now give 5000. The
  // slower case flips the sign, so the margin is formatted as a positive number.
  const gain = previousBestMillis - elapsedMillis
  if (!gain) return '平个人最好'
  return gain > 0 ? `比以前最好快了 ${formatMarginMillis(gain)}` : `比最好慢 ${formatMarginMillis(-gain)}`
}

export function segmentMomentRankText({ joined, rank, boardSize, boardTeamName }: SegmentMoment): string {
  if (!joined) return '未加入排行，成绩仅自己可见。'
  // A joined runner without a rank gets an empty text.
  return rank == null ? '' : `${boardTeamName ?? '全部'}排行第 ${rank} / ${boardSize}`
}
