import { toast } from '@/lib/toast'

/** Runners often plan one session after another, so the toast about one closes when the next is opened or saved. */

let id = 0
let isShown = false

export function toastSaved(text: string, undo?: () => void) {
  dismissSavedToast()
  // With the id of the toast whose 撤销 was just pressed, this one would disappear together with it.
  id += 1
  toast.success(text, { id: `saved-${id}`, action: undo && { label: '撤销', onClick: undo } })
  isShown = true
}
export function dismissSavedToast() {
  if (isShown) toast.dismiss(`saved-${id}`)
  isShown = false
}
