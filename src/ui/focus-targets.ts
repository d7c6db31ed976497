/** Where the focus returns after each layer, by its panel: what was opened from a closed layer returns it there, too. */
const targetsByPanel = new WeakMap<Element, readonly Element[]>()
export const setFocusTargets = (panel: Element, targets: readonly Element[]) =>
  void targetsByPanel.set(panel, targets)

function targetsFrom(opener: Element | null | undefined): Element[] {
  const around = opener?.parentElement?.closest('[tabindex="-1"]')
  return opener ? [opener, ...(targetsByPanel.get(opener) ?? []), ...targetsFrom(around)] : []
}

/**
 * What has the focus, then its focusable ancestors, and what had opened the layers that contain it. After a layer or page
 * that is opened now, the first one that still exists gets the focus back.
 */
export function focusTargets(): Element[] {
  const focused = document.activeElement
  const menu = focused?.closest('[role="menu"]')
  // The menu closes after a choice, so the focus returns to the button that opened it.
  return targetsFrom(menu ? document.querySelector(`[aria-controls="${menu.id}"]`) : focused)
}

/**
 * For `@open-auto-focus` of a popup. Reka UI moves the focus to its first control. If there is none, it tries an element
 * around the popup that can't have the focus, so the popup itself gets it, and screen readers read it.
 */
export function focusPopup({ target }: Event) {
  const around = target as Element
  queueMicrotask(() => {
    if (around.contains(document.activeElement)) return
    around.querySelector<HTMLElement>('[tabindex="-1"]')?.focus({ preventScroll: true })
  })
}
