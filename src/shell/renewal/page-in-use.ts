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

let tasks = 0

/** Until the task has ended, the page counts as in use. */
export async function preventReloadDuring<T>(task: () => Promise<T>): Promise<T> {
  tasks += 1
  try {
    return await task()
  } finally {
    tasks -= 1
  }
}

/** True if the browser would ask before it closes the page, because of a running import for instance */
const asksToStay = () => !dispatchEvent(new Event('beforeunload', { cancelable: true }))

export const isPageInUse = () => tasks > 0 || isPageCovered() || hasUnsavedWords() || asksToStay()
