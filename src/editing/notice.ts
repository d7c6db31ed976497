import { toast } from '@/lib/toast'

/** Whoever writes a whole week presses on at once: what was said of the last session makes room for the next. */

const ID = 'written'
let isShown = false

export function sayWritten(text: string) {
  isShown = true
  toast.success(text, { id: ID })
}
export function makeRoom() {
  if (isShown) toast.dismiss(ID)
  isShown = false
}
