/*
 * Follows up on a saved correction with a refresh and a toast, and takes corrections back. Undo in
 * the toast and a confirmed reset share the same steps: write first, then refresh the training
 * data, whether or not the write succeeded.
 */
import type { LapCorrectionRecord } from '@/lib/api/corrections'
import { undoToastOptions } from '@/training/changing/entry-actions'
import { scheduleApi } from '@/lib/api/schedule'
import { useWrite } from '@/lib/requests/write'
import { useConfirmDialog } from '@/lib/confirm'
import type { DateKey } from '@/lib/time'
import { invalidateTraining } from '@/training/reading'
import { invalidateAfterFailure, toastChange } from '../../change-toast'

function savedText({ spec, preview }: LapCorrectionRecord): string {
  if (spec?.totalDistanceMeters) return '已校正总距离'
  const groups = preview?.groups?.length
  return groups ? `已保存 ${groups} 组` : `已校正 ${preview?.correctableLapCount ?? 0} 段`
}

/**
 * Shows that a correction of laps or the total distance was saved, or resets it. A reset also undoes all earlier
 * corrections of them.
 */
export function useLapCorrections(
  changed: () => { activityId: number; days: DateKey[] },
  wasCorrected: () => boolean,
) {
  const { confirm } = useConfirmDialog()
  const { write } = useWrite(scheduleApi.revertLapCorrection, {
    failed: '撤销失败，稍后重试',
  })

  async function revert(correctionId: number, what = changed()): Promise<boolean> {
    if (!(await write(correctionId))) {
      invalidateAfterFailure(what)
      return false
    }
    void invalidateTraining(what)
    toastChange('已撤销，恢复原记录')
    return true
  }
  // False if the runner declines as well as if the request fails.
  async function reset(correctionId: number): Promise<boolean> {
    const isWanted = await confirm({
      title: '重置为原始分段？',
      description: '将恢复原始分段、总距离与曲线，心率修正保留。',
      confirmText: '重置全部分段',
    })
    return isWanted && revert(correctionId)
  }
  function showSaved(correction: LapCorrectionRecord) {
    // Read once and kept for the undo, which may be clicked when `changed` already returns
    // something else.
    const what = changed()
    // Reverting also removes earlier corrections, so undo is offered only if there were none;
    // otherwise it would take back more than this change.
    const undo = wasCorrected() ? undefined : () => revert(correction.id, what)
    void invalidateTraining(what)
    toastChange(savedText(correction), undoToastOptions(undo))
  }
  return { reset, showSaved }
}
