import { toast, type ToastOptions } from '@/lib/toast'
import { invalidateTraining, type TrainingChange } from '@/training/reading'

const idOf = (change: number) => `activity-change-${change}`
let newest = 0

/**
 * Tells the runner that a run was changed. The toast replaces the last one, whose undo no longer fits the changed run.
 */
export function toastChange(text: string, options: Pick<ToastOptions, 'action'> = {}) {
  toast.dismiss(idOf(newest))
  newest += 1
  toast.success(text, { id: idOf(newest), ...options })
}

/** After a failed change, reads the run again if the device is online: perhaps only the answer was lost. */
export const invalidateAfterFailure = (change: TrainingChange) =>
  navigator.onLine && void invalidateTraining(change)
