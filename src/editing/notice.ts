import { toast } from '@/lib/toast'

/** Whoever writes a whole week presses on at once: what was said of the last session makes room for the next. */

const ID = 'written'
let isShown = false

export function sayWritten(text: string, undo?: () => void) {
  isShown = true
  toast.success(text, { id: ID, action: undo && { label: '撤销', onClick: undo } })
}
export function makeRoom() {
  if (isShown) toast.dismiss(ID)
  isShown = false
}
