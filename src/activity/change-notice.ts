import { toast, type ToastOptions } from '@/lib/toast'
import { invalidateTraining, type TrainingChange } from '@/training/reading'

const idOf = (change: number) => `activity-change-${change}`
let newest = 0

/** Says what was set right of a run. Only the newest change can be taken back here: the run is another one since. */
export function tellChange(text: string, way: Pick<ToastOptions, 'action'> = {}) {
  toast.dismiss(idOf(newest))
  newest += 1
  toast.success(text, { id: idOf(newest), ...way })
}

/** The answer to a change may have been lost, and the run is another one all the same. */
export const lookAgain = (change: TrainingChange) => navigator.onLine && void invalidateTraining(change)
