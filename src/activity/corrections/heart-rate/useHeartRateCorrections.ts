/*
 * Sends corrections of the heart rate to the service, then has the training data read again and
 * shows a toast with a possible next step. The undo button after a correction calls revert at
 * once, while askToRevert asks for confirmation first. After an automatic correction was reverted,
 * the toast offers to switch such corrections off.
 */
import { undoToastOptions } from '@/training/changing/entry-actions'
import { heartRateAutoCorrectionApi, settingsKey } from '@/lib/api/preferences'
import { scheduleApi } from '@/lib/api/schedule'
import { useWrite } from '@/lib/requests/write'
import { useConfirmDialog } from '@/lib/confirm'
import type { DateKey } from '@/lib/time'
import { toast } from '@/lib/toast'
import { invalidateTraining } from '@/training/reading'
import { invalidateAfterFailure, toastChange } from '../../change-toast'
import type { HeartRateWindow } from './corrected-heart-rate'
import { HEART_RATE_ERROR_TEXTS, HEART_RATE_FAILED, type HeartRateCorrectionMarker } from './texts'

/**
 * Applies a correction of the heart rate, or reverts it. Reverting restores the watch's own readings, so it also undoes
 * earlier corrections of the heart rate.
 */
export function useHeartRateCorrections(
  changed: () => { activityId: number; days: DateKey[] },
  wasCorrected = () => false,
) {
  const texts = { failed: HEART_RATE_FAILED, texts: HEART_RATE_ERROR_TEXTS }
  const { write: send, isSending } = useWrite(scheduleApi.applyHeartRateCorrection, {
    ...texts,
    needsRecord: true,
    onFailed: () => invalidateAfterFailure(changed()),
  })
  const { write: sendRevert } = useWrite(scheduleApi.revertHeartRateCorrection, texts)
  const { write: sendSetting } = useWrite(heartRateAutoCorrectionApi.update, {
    ...texts,
    touches: () => [settingsKey],
  })
  const { confirm } = useConfirmDialog()

  /** Without windows, it corrects what the service suspects. Resolves to true if that succeeded. */
  async function apply(windows?: HeartRateWindow[]): Promise<boolean> {
    // Read before waiting, and kept for the undo button: by the time of the answer or the click,
    // changed() may name another activity.
    const what = changed()
    // Only a first correction can be undone from the toast, because reverting a later one would
    // remove the earlier ones with it.
    const isFirst = !wasCorrected()
    const answer = await send(what.activityId, windows && { windows })
    if (!answer) return false
    // Not awaited, so the toast and the result don't wait for the data.
    void invalidateTraining(what)
    const undo = isFirst ? () => revert(answer.data.id, false, what) : undefined
    toastChange('心率已修正（保留原读数）', undoToastOptions(undo))
    return true
  }

  async function revert(correctionId: number, wasAutomatic: boolean, what = changed()) {
    // Uses the activity passed in, which for an undo is the one that was corrected, not
    // necessarily the current one.
    if (!(await sendRevert(correctionId))) return invalidateAfterFailure(what)
    void invalidateTraining(what)
    toastChange(
      '已撤销，恢复原心率',
      wasAutomatic ? { action: { label: '以后不再自动', onClick: switchOff } } : undefined,
    )
  }
  async function switchOff() {
    if (await sendSetting(false)) toast.success('已关闭自动心率修正')
  }

  async function askToRevert({ correctionId, createdBy }: HeartRateCorrectionMarker) {
    const wasAutomatic = createdBy === 'AUTO'
    const isWanted = await confirm({
      title: wasAutomatic ? '撤销自动修正？' : '撤销心率修正？',
      description: `将恢复手表原始读数，均/最高心率同步还原${wasAutomatic ? '（导入时自动判定）' : ''}。`,
      confirmText: '撤销',
    })
    if (isWanted) await revert(correctionId, wasAutomatic)
  }

  // isSending covers only applying, not reverting or changing the setting.
  return { isSending, apply, askToRevert }
}
