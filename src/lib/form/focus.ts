import { nextTick } from 'vue'

/** Lets the code that saved the form act on the result first, for example by uploading the photos that belong to it. */
export const afterResult = () => new Promise((resolve) => setTimeout(resolve))

/**
 * A form is `inert` while it is being saved, so nothing in it can have the focus. Meanwhile the dialog around it has
 * it; afterwards it returns to the field or button that had it before.
 */
export async function lendFocus(save: Promise<unknown>) {
  const { activeElement: focused } = document
  await nextTick()
  const locked = focused?.closest('[inert], :disabled')
  if (!(focused instanceof HTMLElement) || !locked) return
  const around = locked.parentElement?.closest<HTMLElement>('[tabindex="-1"]')
  around?.focus({ preventScroll: true })

  await save.catch(() => {})
  await afterResult()
  const giveBack = () => {
    // In a dialog that is just closing, the focus would bring up the phone's keyboard again.
    if (!focused.closest('[aria-modal][data-state=closed]')) focused.focus({ preventScroll: true })
  }
  const { activeElement: now, body } = document
  if (!now || now === around || now === body) giveBack()
  // A question that was asked during the save is just closing, and returns the focus to `around`.
  else if (now.closest('[role="alertdialog"]')) around?.addEventListener('focus', giveBack, { once: true })
}
