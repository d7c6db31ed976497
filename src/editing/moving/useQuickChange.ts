import type { TrainSet } from '@/lib/api/records'
import { scheduleApi } from '@/lib/api/schedule'
import { useWrite } from '@/lib/requests/write'
import { runnerId } from '@/lib/session'
import type { DateKey } from '@/lib/time'
import { SCHEDULE_ERROR_TEXTS } from '@/training/changing/schedule-errors'
import { invalidateTraining } from '@/training/reading'
import { toastSaved } from '../saved-toast'
import { rereadSession } from '../plan-edit/latest'
import { hasPlannedWeights } from '../plan-edit/plan-form'

/** Changes a session in one press, based on how it is stored now. `apply` returns whether it worked. */
export function useQuickChange() {
  /** Another device may have moved the session meanwhile. */
  let storedDay: DateKey
  const { write, isSending } = useWrite(
    async (plan: TrainSet, change: (stored: TrainSet) => TrainSet) => {
      const stored = await rereadSession(plan)
      storedDay = stored.date.slice(0, 10)
      const changed = change(stored)
      // The service may refuse planned weights without this version.
      const version = hasPlannedWeights(changed.details?.trainTask) && { strengthPrescriptionVersion: 1 }
      return scheduleApi.updateTrainSet(plan.id, { ...changed, ...version }, runnerId.value)
    },
    // The session may have been changed on another device, so all training is read again.
    { failed: '修改失败，请重试', texts: SCHEDULE_ERROR_TEXTS, onFailed: () => invalidateTraining() },
  )
  async function apply(
    plan: TrainSet,
    change: (stored: TrainSet) => TrainSet,
    doneText: string,
    { days = [plan.date.slice(0, 10)], undo }: { days?: DateKey[]; undo?: () => void } = {},
  ): Promise<boolean> {
    if (!(await write(plan, change))) return false
    toastSaved(doneText, undo)
    void invalidateTraining({ days: [...days, storedDay] })
    return true
  }
  return { apply, isSending }
}
