import { onBeforeUnmount, onDeactivated } from 'vue'
import { holdNativeRefreshBlock } from './layers'

/**
 * Calls `acquire` when a finger or a pen touches an element. When the touch ends, calls the function that `acquire`
 * returned. Bind the touch listeners passively, and those for the end also to `touchcancel` and `pointercancel`. For
 * fingers only touch events count, because the pointer events of a swipe end early.
 */
export function deferWhileTouching(acquire: () => () => void) {
  let letGo: (() => void) | null = null
  let isTouched = false
  let isPenDown = false

  function release() {
    isTouched = false
    isPenDown = false
    const held = letGo
    letGo = null
    held?.()
  }
  function update() {
    if (isTouched || isPenDown) letGo ??= acquire()
    else release()
  }

  return {
    onTouchStart() {
      isTouched = true
      update()
    },
    onTouchEnd() {
      isTouched = false
      update()
    },
    onPointerDown(event: PointerEvent) {
      if (event.pointerType !== 'pen') return
      isPenDown = true
      update()
    },
    onPointerUp(event?: PointerEvent) {
      if (event && event.pointerType !== 'pen') return
      isPenDown = false
      update()
    },
    release,
  }
}

/** For strips that scroll sideways: a swipe along them never starts the native app's pull-to-refresh. */
export function useNativeRefreshTouchGuard() {
  const guard = deferWhileTouching(holdNativeRefreshBlock)
  onDeactivated(guard.release)
  onBeforeUnmount(guard.release)
  return guard
}
