import { onScopeDispose, ref, type Ref } from 'vue'

const OPENS_AFTER_MS = 250
const CLOSES_AFTER_MS = 200

/** Closes the popup that the mouse last opened, before it opens another one. */
let closeOther: (() => void) | null = null

/**
 * Opens a popup when the mouse points at its trigger, and closes it when the mouse leaves, unless a press keeps it
 * open. On touch screens only a press opens it.
 */
export function useOpenOnHover(open: Ref<boolean>, isWanted: () => boolean) {
  const isKept = ref(true)
  let timer: ReturnType<typeof setTimeout> | undefined
  const wait = () => clearTimeout(timer)
  const later = (ms: number, act: () => void) => {
    wait()
    timer = setTimeout(act, ms)
  }
  onScopeDispose(wait)

  function close() {
    open.value = false
  }
  function show() {
    if (closeOther !== close) closeOther?.()
    closeOther = close
    isKept.value = false
    open.value = true
  }
  const byMouse = (act: () => void) => (event: PointerEvent) =>
    isWanted() && event.pointerType === 'mouse' && act()
  const leave = byMouse(() => (open.value && isKept.value) || later(CLOSES_AFTER_MS, close))

  return {
    /** If true, the popup mustn't take the focus. */
    wasOpenedByHover: () => isWanted() && !isKept.value,
    ofTrigger: {
      // Not `pointerenter`: when a trigger appears under a resting mouse, nobody has pointed at it.
      onPointermove: byMouse(() => (open.value ? wait() : later(OPENS_AFTER_MS, show))),
      onPointerleave: leave,
      onClickCapture(event: MouseEvent) {
        wait()
        const isOpenUnpressed = open.value && !isKept.value
        isKept.value = true
        // Otherwise this press would close the popup that the mouse has opened.
        if (isOpenUnpressed) event.stopImmediatePropagation()
      },
    },
    ofPopup: {
      onPointerenter: wait,
      onPointerleave: leave,
      onFocusin: wait,
      onPointerdown: () => (isKept.value = true),
    },
  }
}
