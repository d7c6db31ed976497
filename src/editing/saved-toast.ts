import { toast } from '@/lib/toast'

/** Runners often plan one session after another, so the toast about one closes when the next is opened. */

const ID = 'written'
let isShown = false

export function toastSaved(text: string, undo?: () => void) {
  isShown = true
  toast.success(text, { id: ID, action: undo && { label: '撤销', onClick: undo } })
}
export function dismissSavedToast() {
  if (isShown) toast.dismiss(ID)
  isShown = false
}
