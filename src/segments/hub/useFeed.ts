import { SEGMENTS_KEY, trainingSegmentApi } from '@/lib/api/segments'
import { useRead } from '@/lib/requests/read'

/** What a team has run on its segments in the last two weeks; without a team, what everybody has */
export const useFeed = (teamId: () => number | null) =>
  useRead(
    () => [SEGMENTS_KEY, 'feed', teamId()],
    () => trainingSegmentApi.feed(teamId()),
  )
