/*
 * Saves the role that a user picks for a segment, refreshes the training data and offers an undo
 * in the toast. Each save is tied to a revision of the segmentation: `saveRole` compares it with
 * the current snapshot, then sends it along with the role. The activity and the snapshot are
 * passed as functions, so that each call reads their present values.
 */
import { undoToastOptions } from '@/training/changing/entry-actions'
import { businessCodeOf } from '@/lib/requests/envelope'
import type { TrainResultItem } from '@/lib/api/records'
import { responseOf } from '@/lib/requests/request-error'
import { scheduleApi } from '@/lib/api/schedule'
import { useWrite } from '@/lib/requests/write'
import { toast } from '@/lib/toast'
import { dayOfActivity, invalidateTraining } from '@/training/reading'
import { segmentationOf, type ActivitySegmentation, type SegmentRole } from '@/training/zones/segmentation'
import { toastChange } from '../change-toast'
import { isSegmentRole } from './roles'

const STALE = 'segment-role-stale'
const STALE_TEXT = '分段已有更新，请刷新后重新选择角色'

/**
 * An outdated revision may be reported by business code or by status 409 alone, so both count.
 */
const isStale = (failure: unknown) => businessCodeOf(failure) === STALE || responseOf(failure).status === 409

/** Corrects the role that the service recognised for a segment. */
export function useSegmentRole(activity: () => TrainResultItem, snapshot: () => ActivitySegmentation | null) {
  const { write, isSending: isSaving } = useWrite(scheduleApi.updateTrainSegmentRole, {
    failed: '分段角色保存失败',
    texts: { [STALE]: STALE_TEXT, 409: STALE_TEXT },
    onFailed: (failure, activityId) => isStale(failure) && invalidateTraining({ activityId }),
  })

  /** Null restores the role that the service recognised. */
  async function saveRole(segmentId: string, revision: string, role: SegmentRole | null, isUndo = false) {
    const segment = snapshot()?.segments?.find((one) => one.segmentId === segmentId)
    if (snapshot()?.revision !== revision || !segment?.roleKey) {
      toast.error('分段已更新，请重选角色')
      return
    }
    // Taken before the write, because undo has to put this back. It is null unless the user had
    // already set a known role, so undoing a first correction restores the recognised role.
    const previous = segment.roleOrigin === 'USER' && isSegmentRole(segment.role) ? segment.role : null
    const { id } = activity().trainResult
    const answer = await write(id, { segmentId, segmentationRevision: revision, role })
    if (!answer) return

    const record = answer.data
    // An answer without a summary is incomplete, so the activity is read again.
    void invalidateTraining(
      record?.summary ? { record } : { activityId: id, days: [dayOfActivity(activity())] },
    )
    const next = segmentationOf(record?.trainResult)?.revision
    // The write changes the revision, so undo has to send the one from the answer. Without it no
    // undo is offered, nor after an undo.
    const undo = next && !isUndo ? () => saveRole(segmentId, next, previous, true) : undefined
    const done = role ? '分段角色已更新' : '已恢复自动识别'
    toastChange(isUndo ? '已撤销角色修改' : done, undoToastOptions(undo))
  }

  return { isSaving, saveRole }
}
