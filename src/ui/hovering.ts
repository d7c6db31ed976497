import { onScopeDispose, ref, type Ref } from 'vue'

const OPENS_AFTER_MS = 250
const CLOSES_AFTER_MS = 200

/** Under the mouse one slip is enough. */
let closeOther: (() => void) | null = null

/** A slip that opens under the mouse and goes with it, unless a press keeps it. Under a thumb there is only the press. */
export function useHovering(open: Ref<boolean>, isWanted: () => boolean) {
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
    /** Nobody pressed anything: what has the focus keeps it. */
    isPassing: () => isWanted() && !isKept.value,
    ofTrigger: {
      // Where something comes to lie under a mouse that rests, nobody has pointed at it.
      onPointermove: byMouse(() => (open.value ? wait() : later(OPENS_AFTER_MS, show))),
      onPointerleave: leave,
      onClickCapture(event: MouseEvent) {
        wait()
        const isPassing = open.value && !isKept.value
        isKept.value = true
        // The press would close what the mouse has opened.
        if (isPassing) event.stopImmediatePropagation()
      },
    },
    ofSlip: {
      onPointerenter: wait,
      onPointerleave: leave,
      onFocusin: wait,
      onPointerdown: () => (isKept.value = true),
    },
  }
}
