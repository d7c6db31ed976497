import { SEGMENTS_KEY, trainingSegmentApi } from '@/lib/api/segments'
import { useRead } from '@/lib/requests/read'

/** The results of the last two weeks on segments: those of a team or, without one, of everybody */
export const useFeed = (teamId: () => number | null) =>
  useRead(
    () => [SEGMENTS_KEY, 'feed', teamId()],
    () => trainingSegmentApi.feed(teamId()),
  )
