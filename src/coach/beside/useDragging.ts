/*
 * Turns pointer events on a handle into a position for the coach, and stores it when he is
 * dropped. A press becomes a drag once the pointer has moved far enough; from then on he follows
 * it at a fixed offset or, with a mouse and a closed panel, circles around it frame by frame.
 * Letting go decides whether he rests at an edge or hovers where he is. Whoever handles the click
 * afterwards has to ask `isClick`, which also resets its answer.
 */
import { onScopeDispose, ref, shallowRef, type Ref } from 'vue'
import { isNativeApp } from '@/lib/host/native'
import { prefersReducedMotion } from '@/lib/motion'
import { MARGIN, type Bounds, type Point } from './geometry'
import type { useAiFloatingStore } from './store'

const SLIGHT = 4
const ORBIT = 36
const ORBIT_MS = 1800

interface Press {
  pointer: number
  /** From the pointer to his centre */
  offset: Point
  start: Point
  hasMoved: boolean
  /** Whether he circles around the pointer while he is dragged */
  circles: boolean
}

/** Lets the runner drag the coach, or his panel by its title bar, to another position. */
export function useDragging({
  store,
  bounds,
  size,
  clamp,
  onPress,
  onDropped,
}: {
  store: ReturnType<typeof useAiFloatingStore>
  bounds: Readonly<Ref<Bounds>>
  size: number
  clamp: (point: Point) => Point
  onPress: () => void
  onDropped: () => void
}) {
  const dragged = shallowRef<Point | null>(null)
  const orbitFacing = ref<'left' | 'right' | null>(null)
  let press: Press | null = null
  let pointer: Point = { x: 0, y: 0 }
  let frame = 0
  /** The click that follows a drag opens nothing. */
  let swallowsClick = false

  function orbit(since: number) {
    // One turn takes ORBIT_MS. After 450 ms the angle is a quarter turn, so he is straight below
    // the pointer, because y grows downwards.
    const angle = ((performance.now() - since) / ORBIT_MS) * 2 * Math.PI
    const radius = prefersReducedMotion() ? 0 : ORBIT
    dragged.value = clamp({
      x: pointer.x + Math.cos(angle) * radius,
      y: pointer.y + size / 8 + Math.sin(angle) * radius,
    })
    // In the lower half of the circle he travels to the left, in the upper half to the right, so
    // he faces the way he moves.
    orbitFacing.value = Math.sin(angle) > 0 ? 'left' : 'right'
    frame = requestAnimationFrame(() => orbit(since))
  }

  function onPointerdown(event: PointerEvent) {
    const handle = event.currentTarget as HTMLElement
    const button = (event.target as Element).closest('button')
    // A second finger doesn't take over a running drag, and other buttons inside the handle, such
    // as those in a title bar, keep their own clicks.
    if (press || event.button !== 0 || (button && button !== handle)) return
    handle.setPointerCapture(event.pointerId)
    // His centre is measured from the lower right corner of the panel, if the handle is in one.
    // With size 72, a corner at (400, 700) and the pointer at (380, 690), the centre is (364, 664)
    // and the offset (-16, -26).
    const { right, bottom } = (handle.closest('[role="dialog"]') ?? handle).getBoundingClientRect()
    pointer = { x: event.clientX, y: event.clientY }
    press = {
      pointer: event.pointerId,
      offset: { x: right - size / 2 - pointer.x, y: bottom - size / 2 - pointer.y },
      start: pointer,
      hasMoved: false,
      circles: !isNativeApp() && store.collapsed && event.pointerType === 'mouse',
    }
    swallowsClick = false
    onPress()
  }

  function onPointermove({ pointerId, clientX: x, clientY: y }: PointerEvent) {
    if (press?.pointer !== pointerId) return
    pointer = { x, y }
    // Once true, it stays true, so a drag that returns to its start is still a drag. Moving by (3,
    // 3) is about 4.2 pixels and counts; (0, 4) doesn't.
    press.hasMoved ||= Math.hypot(x - press.start.x, y - press.start.y) > SLIGHT
    if (!press.hasMoved) return
    if (!press.circles) dragged.value = clamp({ x: x + press.offset.x, y: y + press.offset.y })
    else if (!frame) orbit(performance.now())
  }

  // Also runs when the pointer is cancelled or its capture is lost. The first of these events
  // clears `press`, so those that follow a drop return here.
  function onPointerup({ pointerId }: PointerEvent) {
    if (press?.pointer !== pointerId) return
    const { circles } = press
    // Read before stop(), which clears it. Null means that he was never dragged.
    const position = dragged.value
    stop()
    if (!position) return
    swallowsClick = store.collapsed
    const { left, right } = bounds.value
    // While he circles he may be up to ORBIT pixels beside the pointer, so the pointer tells
    // better which edge is meant.
    const x = circles ? pointer.x : position.x
    const edge = size / 2 + MARGIN
    const nearest = x < (left + right) / 2 ? left + edge : right - edge
    const isAtEdge = x <= left + edge || x >= right - edge
    const rests = store.collapsed && (isNativeApp() || isAtEdge)
    onDropped()
    store.put({ x: rests ? nearest : position.x, y: position.y }, { hovers: !rests && !isNativeApp() })
  }

  function stop() {
    cancelAnimationFrame(frame)
    // orbit() is only started while this is zero; a stale number would keep him from circling in
    // the next drag.
    frame = 0
    press = null
    dragged.value = null
    orbitFacing.value = null
  }
  onScopeDispose(stop)

  return {
    dragged,
    orbitFacing,
    isPressed: () => press !== null,
    isClick() {
      const isOne = !swallowsClick
      swallowsClick = false
      return isOne
    },
    /** Listeners for the element by which he or his panel is dragged */
    grip: {
      onPointerdown,
      onPointermove,
      onPointerup,
      onPointercancel: onPointerup,
      onLostpointercapture: onPointerup,
    },
  }
}
export type Grip = ReturnType<typeof useDragging>['grip']
