/*
 * Picks the running segments out of a list for choosing, and describes one segment in a short
 * line. Both exports compare `sourceTeamId` with the optional `teamId`, so a missing team simply
 * means that no segment counts as the team's own.
 */
import type { TrainingSegment } from '@/lib/api/segments'

/** The segments on which a session can take place */

/** Running segments by popularity, with the team's own first */
export function segmentsToRun(
  segments: readonly TrainingSegment[],
  teamId?: number | null,
): TrainingSegment[] {
  // Gives 0 for the team's own segments and 1 for others, so the difference sorts own ones first.
  // Without a team all get 1, and popularity alone decides.
  const isOthers = ({ sourceTeamId }: TrainingSegment) => Number(teamId == null || sourceTeamId !== teamId)
  // `filter` returns a new array, so the in-place `sort` leaves the caller's list untouched.
  return segments
    .filter(({ activityType }) => activityType === 'RUN')
    .sort((a, b) => isOthers(a) - isOthers(b) || b.participantCount - a.participantCount)
}

/**
 * `Number` drops a trailing zero: 5040 becomes "5.0" and then 5 公里.
 */
const distanceText = (metres: number) =>
  metres >= 1000 ? `${Number((metres / 1000).toFixed(1))} 公里` : `${Math.round(metres)} 米`

export const segmentNote = (segment: TrainingSegment, teamId?: number | null): string =>
  [
    distanceText(segment.distanceMeters),
    Number.isFinite(segment.participantCount) && `${segment.participantCount} 人跑过`,
    teamId != null && segment.sourceTeamId === teamId && '本队',
  ]
    .filter(Boolean)
    .join(' · ')
