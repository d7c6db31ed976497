/*
 * Builds the small texts that go with a segment's name: a badge for its kind, its length and
 * place, and a remark on how it was measured.
 */
import type { TrainingSegment } from '@/lib/api/segments'
import { formatMetres } from '@/lib/durations'
import { segmentDisplayName } from '@/training/segment-name'
import { hillGradeText, isFlatSegment, isHillSegment, isTrackSegment, measuredLengthText } from './texts'

/** Texts below a segment's name. They leave out its kind or place if the name contains it. */

export function kindBadge(segment: TrainingSegment): string | null {
  const name = segmentDisplayName(segment)
  // The checks run from track to hill to flat, and the first that fits decides, even when it gives
  // null because the name already says it.
  if (isTrackSegment(segment)) return name.includes('跑道') ? null : '标准跑道'
  if (isHillSegment(segment)) return name.includes('坡') ? null : '坡'
  if (!isFlatSegment(segment) || name.includes('平路')) return null
  return segment.closed ? '平路环线' : '平路'
}

export function lengthAndPlaceText(segment: TrainingSegment): string {
  const { distanceMeters, placeName } = segment
  const length = isFlatSegment(segment) ? `${Math.round(distanceMeters)} 米` : formatMetres(distanceMeters)
  return placeName && !segmentDisplayName(segment).includes(placeName) ? `${length} · ${placeName}` : length
}

export function measuredText(segment: TrainingSegment): string {
  if (isFlatSegment(segment)) return measuredLengthText(segment)
  // A hill without a grade text gives an empty string, as does a segment that is neither flat nor
  // a hill.
  const grade = isHillSegment(segment) && hillGradeText(segment)
  return grade ? `${grade} · 只算上坡` : ''
}

/** How automatic names begin; teams are invited to replace them */
const MADE_UP = ['环线', '起点至终点', '标准跑道', '平路', '坡 · ']
export const isAutoNamed = ({ name }: TrainingSegment) => MADE_UP.some((start) => name.startsWith(start))
