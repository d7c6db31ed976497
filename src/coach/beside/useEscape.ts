import { useEventListener } from '@vueuse/core'
import type { Ref } from 'vue'

const OTHERS = '[role="dialog"], [role="alertdialog"], [role="menu"], [role="listbox"]'

/** Escape closes a panel that leaves the page usable. If another layer is open, that one closes first. */
export function useEscape(
  panel: Readonly<Ref<HTMLElement | null>>,
  isOpen: Readonly<Ref<boolean>>,
  close: () => void,
) {
  function onEscape(event: KeyboardEvent) {
    if (event.key !== 'Escape' || !isOpen.value) return
    // Some layers stay in the document while they are closed.
    const isOver = [...document.querySelectorAll(OTHERS)].some(
      (layer) => layer !== panel.value && layer.getClientRects().length > 0,
    )
    if (!isOver) close()
  }
  useEventListener(window, 'keydown', onEscape, { capture: true })
}
