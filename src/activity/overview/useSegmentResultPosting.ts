/*
 * Sends a segment result to the team's discussion under a request id that `withRequestId` supplies
 * for the pair of team and segment, and confirms it with a toast.
 */
import { trainingSegmentApi, type SegmentMoment } from '@/lib/api/segments'
import { withRequestId } from '@/lib/requests/request-id'
import { useWrite } from '@/lib/requests/write'
import { toast } from '@/lib/toast'

/** Posts the runner's result on a segment to the team's discussion. */
export function useSegmentResultPosting() {
  const { write, isSending } = useWrite(trainingSegmentApi.tellTeam, { failed: '没发出去，稍后再试' })
  async function post({ boardTeamId, boardTeamName, segmentId }: SegmentMoment) {
    // A moment without a board team has no discussion to go to, so nothing is sent.
    if (boardTeamId == null) return
    const answer = await withRequestId(['segment', boardTeamId, segmentId], (id) =>
      write(boardTeamId, segmentId, id),
    )
    if (answer) toast.success(`已发到${boardTeamName ?? '队里'}讨论区`)
  }
  return { post, isPosting: isSending }
}
