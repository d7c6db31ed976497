/** The nearest ancestor that scrolls; null if the page itself does */
export function scrollerOf({ parentElement: parent }: HTMLElement): HTMLElement | null {
  if (!parent || parent === document.body) return null
  return /auto|scroll/.test(getComputedStyle(parent).overflowY) ? parent : scrollerOf(parent)
}
