import { isPageCovered } from '@/lib/host/layers'

/** Tells whether the runner is in the middle of something. Check it before reloading the page. */

type Field = HTMLInputElement | HTMLTextAreaElement
const isField = (target: unknown): target is Field =>
  target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement

/** The fields that the runner has typed in, with the text before that. Removed fields no longer count. */
let written: { field: WeakRef<Field>; before: string }[] = []

/** Vue keeps hidden `KeepAlive` views in a detached `div` without attributes. */
function isStillThere(field: Field): boolean {
  const top = field.getRootNode()
  return top === document || (top instanceof HTMLDivElement && top.attributes.length === 0)
}

function forgetGoneFields() {
  written = written.filter(({ field }) => {
    const held = field.deref()
    return held && isStillThere(held)
  })
}

export function watchTextInput() {
  const remember = ({ target }: Event) => {
    if (!isField(target) || written.some(({ field }) => field.deref() === target)) return
    forgetGoneFields()
    written.push({ field: new WeakRef(target), before: target.value })
  }
  window.addEventListener('beforeinput', remember, { capture: true })
}

function hasUnsavedWords(): boolean {
  forgetGoneFields()
  return written.some(({ field, before }) => field.deref()?.value !== before)
}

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
