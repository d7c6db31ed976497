import { trainingSegmentApi, type SegmentMoment } from '@/lib/api/segments'
import { randomUuidV4 } from '@/lib/random-uuid'
import { useWrite } from '@/lib/requests/write'
import { toast } from '@/lib/toast'

/** Tells the team how it went on a segment */
export function useMomentPosting() {
  /** A second try, after an answer that never came, is the same message. */
  let requestId = randomUuidV4()
  const { write, isSending } = useWrite(trainingSegmentApi.tellTeam, { failed: '没发出去，稍后再试' })
  async function post({ boardTeamId, boardTeamName, segmentId }: SegmentMoment) {
    if (boardTeamId == null || !(await write(boardTeamId, segmentId, requestId))) return
    requestId = randomUuidV4()
    toast.success(`已发到${boardTeamName ?? '队里'}讨论区`)
  }
  return { post, isPosting: isSending }
}
