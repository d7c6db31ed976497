import { isPageCovered } from '@/lib/host/layers'

/** Loading the page anew must take nothing out of the runner's hands: whoever wants to asks here first. */

type Field = HTMLInputElement | HTMLTextAreaElement
const isField = (target: unknown): target is Field =>
  target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement

/** Where the runner has written, and what stood there before. A field that is gone takes its words along. */
let written: { field: WeakRef<Field>; before: string }[] = []

/** A view that is kept while another is shown waits in a bare box off the page. */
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

export function watchWriting() {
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

/** For what must come to its end on this page, such as a link that is being followed. */
export async function uninterrupted<T>(task: () => Promise<T>): Promise<T> {
  tasks += 1
  try {
    return await task()
  } finally {
    tasks -= 1
  }
}

/** Some work asks the browser to hold the runner back. */
const asksToStay = () => !dispatchEvent(new Event('beforeunload', { cancelable: true }))

export const isPageInUse = () => tasks > 0 || isPageCovered() || hasUnsavedWords() || asksToStay()
