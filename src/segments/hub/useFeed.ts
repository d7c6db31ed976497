import { SEGMENTS_KEY, trainingSegmentApi } from '@/lib/api/segments'
import { useRead } from '@/lib/requests/read'

/** Recent achievements on segments, in a team or, without one, in general */
export const useFeed = (teamId: () => number | null) =>
  useRead(
    () => [SEGMENTS_KEY, 'feed', teamId()],
    () => trainingSegmentApi.feed(teamId()),
  )
