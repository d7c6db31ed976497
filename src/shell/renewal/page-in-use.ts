import { isPageCovered } from '@/lib/host/layers'

/** Tells whether the runner is in the middle of something. Check it before reloading the page. */

type Field = HTMLInputElement | HTMLTextAreaElement
const isField = (target: unknown): target is Field =>
  target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement

/** What was in the fields before the runner typed in them */
const textBefore = new WeakMap<Field, string>()

export function watchTextInput() {
  const remember = ({ target }: Event) => {
    if (isField(target) && !textBefore.has(target)) textBefore.set(target, target.value)
  }
  window.addEventListener('beforeinput', remember, { capture: true })
}

/**
 * Forms and composers store their text, so that it is there again after a reload. It only counts on the page that is on
 * the screen, and in a composer only while the runner is writing.
 */
const hasUnsavedWords = () =>
  [...document.querySelectorAll<Field>('input, textarea')].some(
    (field) =>
      textBefore.has(field) &&
      textBefore.get(field) !== field.value &&
      (field === document.activeElement || !field.closest('[data-composer]')),
  )

/** True if the browser would ask before it closes the page: see `keepPageWhile`. */
const asksToStay = () => !dispatchEvent(new Event('beforeunload', { cancelable: true }))

export const isPageInUse = () => isPageCovered() || hasUnsavedWords() || asksToStay()
