/*
 * Lets a runner leave a segment and tells useWrite how to check in the segment list whether that
 * has happened.
 */
import { SEGMENTS_KEY, trainingSegmentApi } from '@/lib/api/segments'
import { dataOf } from '@/lib/requests/envelope'
import { useWrite } from '@/lib/requests/write'

/** Takes the runner off a segment's board. */
export const useLeaveSegment = () =>
  useWrite(trainingSegmentApi.leave, {
    failed: '没退出成功，稍后再试',
    touches: () => [[SEGMENTS_KEY]],
    async isDone([segmentId]) {
      const segments = await dataOf(trainingSegmentApi.list())
      // A segment that is no longer listed counts as left.
      return !segments.some(({ id, joined }) => id === segmentId && joined)
    },
  })
