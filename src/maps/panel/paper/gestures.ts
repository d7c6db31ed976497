/*
 * Turns mouse, touch, wheel and key events on one element into changes of a shared camera. Drags
 * and two-finger zooms change the camera at once and report it with a bare `onMove()`, while
 * releases in motion, wheel steps, double clicks and keys hand over a `Motion` that changes it as
 * time passes. Mouse and fingers use the same drag, which expects `take` before `move` and `letGo`
 * last. Gestures left to the page only call `onScroll` with a hint.
 */
import { clamp } from '@/lib/checks'
import { holdNativeRefreshBlock } from '@/lib/host/layers'
import { MIN_ZOOM, MAX_ZOOM, moveBy, zoomTo, type Camera } from './camera'
import { flyTo, slideToStop, zoomTowards, type Motion } from './motion'

export interface GestureTarget {
  element: HTMLElement
  camera: Camera
  /** The runner moved the map. `motion` is the part of the movement that is still to come. */
  onMove(motion?: Motion): void
  onPress(right: number, down: number): void
  /** The mouse position; null when the mouse has left */
  onPoint(place: readonly [right: number, down: number] | null): void
  /** The runner probably meant the map, but used a gesture for the page; `wayToDoIt` explains the right one. */
  onScroll(wayToDoIt: string): void
}

type Listen = <Type extends keyof HTMLElementEventMap>(
  type: Type,
  act: (event: HTMLElementEventMap[Type]) => void,
) => void

/** Lets the runner move and zoom the map. Returns a function that removes the listeners. */
export function listenToGestures(hands: GestureTarget): () => void {
  const { element } = hands
  // The browser keeps scrolling the page with one finger, but leaves pinching to the listeners
  // below.
  element.style.touchAction = 'pan-x pan-y'
  const listening = new AbortController()
  // Wheel and touchmove listeners must not be passive, or their `preventDefault` would have no
  // effect.
  const listen: Listen = (type, act) =>
    element.addEventListener(type, act, { signal: listening.signal, passive: type === 'touchstart' })
  const grip = createDrag(hands)
  followMouse(hands, listen, grip)
  const liftFingers = followFingers(hands, listen, grip)
  followWheel(hands, listen, listening.signal)
  followKeys(hands, listen)
  return () => {
    listening.abort()
    // After the abort no touchend arrives, so a block on refreshing that is still held has to be
    // released here.
    liftFingers()
  }
}

type Drag = ReturnType<typeof createDrag>

/** Dragging moves the map; if it is released in motion, it slides on. */
function createDrag({ camera, onMove }: GestureTarget) {
  let speed = { right: 0, down: 0 }
  let movedAt = 0
  return {
    take() {
      speed = { right: 0, down: 0 }
      movedAt = performance.now()
    },
    // The speed is a running average in which a step weighs more the longer it took, up to all of
    // it from 50 ms. From rest, 10 px in 25 ms is 0.4 px/ms with a share of 0.5, so the speed
    // becomes 0.2. The minimum of 1 ms avoids dividing by zero.
    move(right: number, down: number) {
      const elapsed = Math.max(1, performance.now() - movedAt)
      const share = Math.min(1, elapsed / 50)
      movedAt += elapsed
      speed.right += (right / elapsed - speed.right) * share
      speed.down += (down / elapsed - speed.down) * share
      moveBy(camera, right, down)
      onMove()
    },
    letGo() {
      // Holding still for 50 ms before the release, or moving slower than 0.15 px/ms, ends the
      // drag without a slide.
      const isInMotion = performance.now() - movedAt < 50 && Math.hypot(speed.right, speed.down) > 0.15
      if (isInMotion) onMove(slideToStop(camera, speed.right, speed.down))
    },
  }
}

/** Shorter movements of the mouse still count as a press. */
const PRESS_PX = 4

function followMouse({ element, onPress, onPoint }: GestureTarget, listen: Listen, grip: Drag) {
  let held: { x: number; y: number } | null = null
  let isDragged = false
  listen('pointerdown', (event) => {
    // Reset here and not on release, because the click follows pointerup and must still know
    // whether the map was dragged.
    isDragged = false
    if (event.pointerType === 'touch' || event.button !== 0) return
    held = { x: event.clientX, y: event.clientY }
    grip.take()
  })
  listen('pointermove', (event) => {
    if (!held) {
      if (event.pointerType !== 'touch') onPoint(placeIn(element, event))
      return
    }
    const [right, down] = [event.clientX - held.x, event.clientY - held.y]
    // `held` stays at the starting point until the threshold is reached, so slow movements add up:
    // 3 px right and 2 down (3.6) is still a press, 3 and 3 (4.2) starts a drag.
    if (!isDragged && Math.hypot(right, down) < PRESS_PX) return
    // Keeps the moves and the release coming when the mouse leaves the element during a drag.
    if (!isDragged) element.setPointerCapture(event.pointerId)
    isDragged = true
    held = { x: event.clientX, y: event.clientY }
    grip.move(right, down)
  })
  const release = () => {
    if (held && isDragged) grip.letGo()
    held = null
  }
  listen('pointerup', release)
  listen('pointercancel', release)
  listen('pointerleave', () => onPoint(null))
  listen('click', (event) => {
    if (!isDragged) onPress(...placeIn(element, event))
  })
}

function followFingers({ element, camera, onMove, onScroll }: GestureTarget, listen: Listen, grip: Drag) {
  /** The point between the two fingers, and their distance */
  let held: { x: number; y: number; spread: number } | null = null
  let firstTouch = { x: 0, y: 0, at: 0 }
  let letRefresh = () => {}

  const measure = ({ touches }: TouchEvent) => {
    // With one finger, the second is the same point, so the middle is the finger itself and the
    // spread is 0.
    const [first, second = first] = touches
    return {
      x: (first!.clientX + second!.clientX) / 2,
      y: (first!.clientY + second!.clientY) / 2,
      spread: Math.hypot(first!.clientX - second!.clientX, first!.clientY - second!.clientY),
    }
  }
  // Runs whenever a finger is added or one of several is lifted, and measures again so that the
  // map doesn't jump to the new middle. The previous block is released first, so that no more than
  // one is held.
  function take(event: TouchEvent) {
    letRefresh()
    held = event.touches.length > 1 ? measure(event) : null
    if (!held) return
    letRefresh = holdNativeRefreshBlock()
    grip.take()
  }
  function release(event: TouchEvent) {
    const wasHeld = held
    if (event.touches.length) return take(event)
    letRefresh()
    held = null
    if (wasHeld) grip.letGo()
  }

  listen('touchstart', (event) => {
    const [finger] = event.touches
    if (event.touches.length === 1)
      firstTouch = { x: finger!.clientX, y: finger!.clientY, at: event.timeStamp }
    take(event)
  })
  listen('touchmove', (event) => {
    const now = measure(event)
    if (!held) {
      const [right, down] = [Math.abs(now.x - firstTouch.x), Math.abs(now.y - firstTouch.y)]
      // An immediate vertical swipe is meant to scroll the page.
      const isMeantForMap = right > down || event.timeStamp - firstTouch.at > 300
      if (isMeantForMap && right + down > 12) onScroll('用两根手指移动地图')
      return
    }
    // Once the browser has started to scroll, touchmove can no longer be cancelled.
    if (event.cancelable) event.preventDefault()
    const [right, down] = placeIn(element, { clientX: now.x, clientY: now.y })
    // A spread of 0 would make the logarithm infinite or NaN. Fingers going from 100 to 200 px
    // apart add log2(2) = 1 zoom level.
    if (held.spread && now.spread) {
      zoomTo(camera, camera.zoom + Math.log2(now.spread / held.spread), right, down)
    }
    // Comes after the zoom, so that the `onMove` in `grip.move` reports both changes.
    grip.move(now.x - held.x, now.y - held.y)
    held = now
  })
  listen('touchend', release)
  listen('touchcancel', release)
  listen('dblclick', (event) => {
    onMove(zoomTowards(camera, Math.min(MAX_ZOOM, camera.zoom + 1), ...placeIn(element, event)))
  })
  // Looks up `letRefresh` when called, because each `take` may replace it.
  return () => letRefresh()
}

const ZOOM_KEY = /Mac/.test(navigator.platform) ? '⌘' : 'Ctrl'
/** A map that comes under the pointer while the page scrolls shows no hint until the wheel has paused for this long. */
const SCROLL_PAUSE_MS = 200

function followWheel(
  { element, camera, onMove, onScroll }: GestureTarget,
  listen: Listen,
  signal: AbortSignal,
) {
  let scrolledAt = -Infinity
  let wanted = { zoom: 0, until: 0 }
  window.addEventListener(
    'wheel',
    (event) => {
      const isOutside = !element.contains(event.target as Node)
      // Capturing on the window runs before the element's own listener, which recognises a
      // scrolling step by `scrolledAt` being equal to its time. Each such step extends the pause:
      // after one outside at 1000 ms, steps over the map at 1150 and 1300 still belong to the
      // page, one at 1600 doesn't.
      if (isOutside || event.timeStamp - scrolledAt < SCROLL_PAUSE_MS) scrolledAt = event.timeStamp
    },
    { signal, passive: true, capture: true },
  )
  listen('wheel', (event) => {
    if (!event.ctrlKey && !event.metaKey) {
      if (event.timeStamp !== scrolledAt) onScroll(`按住 ${ZOOM_KEY} 滚动，缩放地图`)
      return
    }
    event.preventDefault()
    const pixels = event.deltaY * (event.deltaMode === WheelEvent.DOM_DELTA_LINE ? 20 : 1)
    // Browsers report pinching on a touchpad as small wheel steps with the control key.
    const turn = -pixels * (Math.abs(pixels) < 40 ? 0.01 : 0.0025)
    // The camera lags behind the wheel, so quick steps add to the zoom last aimed for. Two steps
    // of -100 px from zoom 12 aim for 12.25 and then 12.5, wherever the camera is by then.
    const from = event.timeStamp < wanted.until ? wanted.zoom : camera.zoom
    const zoom = clamp(from + clamp(turn, -1, 1), MIN_ZOOM, MAX_ZOOM)
    wanted = { zoom, until: event.timeStamp + 200 }
    onMove(zoomTowards(camera, zoom, ...placeIn(element, event)))
  })
}

const KEY_STEP_PX = 100
const KEYS: Record<string, [right: number, down: number, zoom: number]> = {
  ArrowLeft: [-1, 0, 0],
  ArrowRight: [1, 0, 0],
  ArrowUp: [0, -1, 0],
  ArrowDown: [0, 1, 0],
  '+': [0, 0, 1],
  '=': [0, 0, 1],
  '-': [0, 0, -1],
}

function followKeys({ camera, onMove }: GestureTarget, listen: Listen) {
  listen('keydown', (event) => {
    const step = KEYS[event.key]
    // Shortcuts such as Ctrl and + stay with the browser. Shift is allowed, as many keyboards need
    // it for +.
    if (!step || event.ctrlKey || event.metaKey || event.altKey) return
    event.preventDefault()
    const [right, down, zoom] = step
    const target = { ...camera }
    // Negative because the arrows move the view: for ArrowRight the map shifts 100 px to the left.
    // Only the copy changes here; the flight moves the camera itself.
    moveBy(target, -right * KEY_STEP_PX, -down * KEY_STEP_PX)
    zoomTo(target, camera.zoom + zoom)
    onMove(flyTo(camera, target))
  })
}

/**
 * Measured for each event, because scrolling the page moves the element.
 */
function placeIn(element: HTMLElement, { clientX, clientY }: { clientX: number; clientY: number }) {
  const { left, top } = element.getBoundingClientRect()
  return [clientX - left, clientY - top] as const
}
