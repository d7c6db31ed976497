import { computed, ref, watch } from 'vue'

/** Rows slide aside under a thumb and show their buttons, one row at a time. */

const TOUCH_ONLY = '(hover: none) and (pointer: coarse)'
const SLOP_PX = 8
const FLICK_PX_PER_MS = 0.4
/** The browser sends a touch's click within this time after the touch has ended. */
const CLICK_DELAY_MS = 400

interface Touch {
  row: string
  x: number
  y: number
  at: number
  /** The row's offset when the touch began */
  offset: number
  direction: 'undecided' | 'horizontal' | 'vertical'
}

/** Bind the listeners to the list. They never call `preventDefault`, so they can be passive. */
export function useRowSwipe(
  rowAt: (target: EventTarget | null) => string | undefined,
  trayWidth: () => number,
) {
  /** The row that was moved last */
  const row = ref<string>()
  /** From 0 down to minus the tray's width */
  const offset = ref(0)
  const isDragging = ref(false)
  const isOpen = computed(() => offset.value < 0 && !isDragging.value)
  let touch: Touch | null = null
  let swipedAt = -Infinity

  function settle(opens: boolean) {
    isDragging.value = false
    offset.value = opens ? -trayWidth() : 0
  }
  const close = () => settle(false)

  function onTouchStart({ touches, target, timeStamp }: TouchEvent) {
    swipedAt = -Infinity
    touch = null
    const [finger] = touches
    const touched = rowAt(target)
    if (!finger || touches.length > 1 || !touched || !matchMedia(TOUCH_ONLY).matches) return
    touch = {
      row: touched,
      x: finger.clientX,
      y: finger.clientY,
      at: timeStamp,
      offset: touched === row.value ? offset.value : 0,
      direction: 'undecided',
    }
  }

  function onTouchMove({ touches }: TouchEvent) {
    const [finger] = touches
    if (!touch || !finger || touches.length > 1 || touch.direction === 'vertical') return
    const x = finger.clientX - touch.x
    const y = finger.clientY - touch.y
    if (touch.direction === 'undecided') {
      if (Math.abs(x) < SLOP_PX && Math.abs(y) < SLOP_PX) return
      touch.direction = Math.abs(y) > Math.abs(x) ? 'vertical' : 'horizontal'
      if (touch.direction === 'vertical') return
      row.value = touch.row
      isDragging.value = true
    }
    offset.value = Math.min(0, Math.max(-trayWidth(), touch.offset + x))
  }

  /** Also for a touch that was cancelled */
  function onTouchEnd({ timeStamp }: TouchEvent) {
    const ended = touch
    touch = null
    if (ended?.direction !== 'horizontal') return
    swipedAt = performance.now()
    const speed = (offset.value - ended.offset) / Math.max(1, timeStamp - ended.at)
    const isFlick = Math.abs(speed) > FLICK_PX_PER_MS
    settle(isFlick ? speed < 0 : offset.value < -trayWidth() / 2)
  }

  /** Call it before a press does anything. True if the press only ended a swipe, or closed an open row. */
  function takesPress(): boolean {
    const isSwipe = performance.now() - swipedAt < CLICK_DELAY_MS
    const isTaken = isSwipe || isOpen.value
    swipedAt = -Infinity
    if (!isSwipe) close()
    return isTaken
  }

  watch(isOpen, (open, _, onCleanup) => {
    if (!open) return
    const listening = new AbortController()
    const options = { capture: true, passive: true, signal: listening.signal }
    const closeFromOutside = ({ target }: Event) => rowAt(target) !== row.value && close()
    document.addEventListener('touchstart', closeFromOutside, options)
    document.addEventListener('scroll', close, options)
    onCleanup(() => listening.abort())
  })

  return { row, offset, isDragging, isOpen, close, takesPress, onTouchStart, onTouchMove, onTouchEnd }
}
