import { SEGMENTS_KEY, trainingSegmentApi } from '@/lib/api/segments'
import { useRead } from '@/lib/requests/read'

/** The latest records, personal bests and first results on segments: a team's, or everybody's if no team is given */
export const useSegmentFeed = (teamId: () => number | null) =>
  useRead(
    () => [SEGMENTS_KEY, 'feed', teamId()],
    () => trainingSegmentApi.feed(teamId()),
  )
