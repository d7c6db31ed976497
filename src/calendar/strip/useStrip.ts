import { nextTick, onBeforeUnmount, onMounted, ref, shallowRef, watch, type Ref } from 'vue'
import { whenIdle } from '@/lib/when-idle'
import { applyGesture, restingDrag, type Drag, type Gesture } from './drag'
import {
  addNearbyColumns,
  addVisibleColumns,
  columnsOnScreen,
  columnsWithinDrag,
  containsColumns,
  type ColumnRange,
} from './near-columns'

/** The width of a column with its gap, and how far the front one is from the left edge */
export interface ColumnLayout {
  step: number
  lead: number
}

const SETTLE_MS = 240
const SETTLE = `transform ${SETTLE_MS}ms cubic-bezier(.22, .61, .36, 1)`
const LINE_PX = 33
const PAGE_PX = 600
/** After this time without a turn, the wheel counts as released. */
const WHEEL_REST_MS = 120
/** `fillLater` waits this long, so that no columns are added beside the screen while somebody pages quickly. */
const UNTOUCHED_MS = 600

/** Moves a strip of columns on the page, mostly by changing only its `transform`. */
export function useStrip(options: {
  viewport: Readonly<Ref<HTMLElement | null>>
  track: Readonly<Ref<HTMLElement | null>>
  count: () => number
  front: () => number
  last: () => number
  layoutFor: (width: number, rem: number) => ColumnLayout
  farthestFlick: number
  onFront: (front: number) => void
}) {
  const { viewport, track, count, front, last, layoutFor, farthestFlick, onFront } = options
  const layout = shallowRef<ColumnLayout>({ step: 0, lead: 0 })
  const columns = shallowRef<ColumnRange>(columnsOnScreen(front(), 1, count()))
  /** Not reactive, because no template reads it */
  let drag: Drag = restingDrag(front(), layout.value)
  let width = 0

  // ---- Adding columns when they can be seen, and before a drag reaches them ----

  function around(position: number) {
    const { step, lead } = layout.value
    const leftmost = step ? Math.floor((position - lead) / step) : drag.front
    const visible = step ? Math.ceil(width / step) + 1 : 1
    return {
      sight: columnsOnScreen(leftmost, visible, count()),
      reach: columnsWithinDrag(leftmost, visible, count()),
    }
  }
  /** Adds columns that should be on the screen but aren't in the page yet, such as after a long turn of the wheel. */
  function fillSight() {
    const { sight, reach } = around(drag.position)
    if (!containsColumns(columns.value, sight)) columns.value = addVisibleColumns(columns.value, sight, reach)
  }
  /**
   * A mouse hovers over the strip before it drags, so the columns beside the screen wait for that. A finger doesn't
   * hover, so for fingers they are added beforehand.
   */
  const hasFingers = globalThis.matchMedia?.('(any-pointer: coarse)').matches
  let quiet: ReturnType<typeof setTimeout> | undefined
  function fillLater() {
    if (!hasFingers && !viewport.value?.matches(':hover')) return
    clearTimeout(quiet)
    cancelAnimationFrame(frame)
    quiet = setTimeout(() => whenIdle(fillReach), UNTOUCHED_MS)
  }
  let frame = 0
  function fillReach() {
    clearTimeout(quiet)
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(() => {
      const { sight, reach } = around(drag.position)
      const { first, last } = columns.value
      if (drag.phase !== 'rest' || (first === reach.first && last === reach.last)) return
      columns.value = addNearbyColumns(columns.value, sight, reach)
      fillReach()
    })
  }

  // ---- Moving the strip ----

  let timer: ReturnType<typeof setTimeout> | undefined
  function applyPosition() {
    const { style } = track.value!
    style.transition = drag.phase === 'settling' ? SETTLE : 'none'
    style.transform = `translate3d(${layout.value.lead - drag.position}px, 0, 0)`
  }
  const markMoving = () =>
    viewport.value?.toggleAttribute('data-moving', drag.phase === 'dragged' || drag.phase === 'settling')
  function handle(gesture: Gesture) {
    if (!track.value) return
    const { phase } = drag
    drag = applyGesture(drag, gesture, { step: layout.value.step, last: last(), farthestFlick })
    applyPosition()
    if (drag.phase === 'dragged') fillSight()
    if (drag.phase === phase) return
    markMoving()
    clearTimeout(timer)
    if (drag.phase === 'settling') timer = setTimeout(() => handle({ kind: 'settled' }), SETTLE_MS)
    if (drag.phase !== 'rest') return
    if (drag.front !== front()) onFront(drag.front)
    fillLater()
  }
  /** Where the strip is on the screen, even during an animation */
  const positionNow = () =>
    layout.value.lead - new DOMMatrixReadOnly(getComputedStyle(track.value!).transform).m41

  watch([front, count], async ([wanted]) => {
    if (wanted === drag.front) return
    const { sight, reach } = around(wanted * layout.value.step)
    if (!containsColumns(reach, around(drag.position).sight)) return rest(wanted)
    columns.value = addVisibleColumns(columns.value, sight, reach)
    await nextTick()
    handle({ kind: 'go', front: wanted })
  })
  function rest(at: number) {
    clearTimeout(timer)
    drag = restingDrag(at, layout.value)
    markMoving()
    fillSight()
    fillLater()
    if (track.value) applyPosition()
  }

  // ---- Pointer and wheel ----

  let pointer: number | null = null
  let wasDragged = false
  const on = {
    pointerenter: fillReach,
    pointerdown(event: PointerEvent) {
      if (!event.isPrimary || event.button || pointer !== null) return
      pointer = event.pointerId
      wasDragged = false
      handle({ kind: 'take', x: event.clientX, time: event.timeStamp, position: positionNow() })
    },
    pointermove(event: PointerEvent) {
      if (event.pointerId !== pointer) return
      handle({ kind: 'move', x: event.clientX, time: event.timeStamp })
      if (drag.phase !== 'dragged' || wasDragged) return
      wasDragged = true
      viewport.value?.setPointerCapture(event.pointerId)
    },
    pointerup: letGo,
    pointercancel: letGo,
  }
  function letGo(event: PointerEvent) {
    if (event.pointerId !== pointer) return
    pointer = null
    handle({ kind: 'let-go', time: event.timeStamp })
  }
  /** The click at the end of a drag isn't meant for the element under it. */
  function onClickCapture(event: MouseEvent) {
    if (wasDragged) event.stopPropagation()
    wasDragged = false
  }

  let wheelX = 0
  let wheelTimer: ReturnType<typeof setTimeout> | undefined
  function onWheel(event: WheelEvent) {
    const unit = [1, LINE_PX, PAGE_PX][event.deltaMode] ?? 1
    const along = (event.shiftKey && !event.deltaX ? event.deltaY : event.deltaX) * unit
    const across = event.shiftKey ? 0 : event.deltaY * unit
    if (event.ctrlKey || Math.abs(along) <= Math.abs(across) || pointer !== null) return
    event.preventDefault()
    if (drag.phase !== 'dragged') {
      wheelX = 0
      handle({ kind: 'take', x: 0, time: event.timeStamp, position: positionNow(), isWheel: true })
    }
    wheelX -= along
    handle({ kind: 'move', x: wheelX, time: event.timeStamp })
    clearTimeout(wheelTimer)
    wheelTimer = setTimeout(() => handle({ kind: 'let-go', time: Infinity }), WHEEL_REST_MS)
  }

  // ---- Size ----

  const isMeasured = ref(false)
  /** How many columns fit on the screen, rounded */
  const visible = ref(1)
  function measure() {
    const { clientWidth = 0 } = viewport.value ?? {}
    // A hidden view has no width; its layout stays for when it is shown again.
    if (!clientWidth) return
    width = clientWidth
    layout.value = layoutFor(width, Number.parseFloat(getComputedStyle(document.documentElement).fontSize))
    visible.value = Math.max(1, Math.round(width / layout.value.step))
    isMeasured.value = true
    rest(front())
  }
  const sizes = typeof ResizeObserver === 'undefined' ? null : new ResizeObserver(measure)
  onMounted(() => {
    measure()
    sizes?.observe(viewport.value!)
    viewport.value!.addEventListener('wheel', onWheel, { passive: false })
  })
  onBeforeUnmount(() => {
    sizes?.disconnect()
    cancelAnimationFrame(frame)
    clearTimeout(timer)
    clearTimeout(quiet)
    clearTimeout(wheelTimer)
  })

  return {
    layout,
    visible,
    columns,
    isMeasured,
    hands: on,
    onClickCapture,
  }
}
