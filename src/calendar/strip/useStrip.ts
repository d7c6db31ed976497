import { nextTick, onBeforeUnmount, onMounted, ref, shallowRef, watch, type Ref } from 'vue'
import { whenIdle } from '@/lib/when-idle'
import { atRest, follow, type Drag, type Gesture } from './drag'
import { grow, holds, inReach, inSight, show, type Columns } from './near-columns'

/** How wide the columns are, gap included, and how far from the left edge the front one stands. */
export interface Layout {
  step: number
  lead: number
}

const SETTLE_MS = 240
const SETTLE = `transform ${SETTLE_MS}ms cubic-bezier(.22, .61, .36, 1)`
const LINE = 33
const PAGE = 600
/** After so long without a turn of the wheel, it has been let go. */
const WHEEL_REST = 120
/** Whoever turns week after week sees none of the columns beside them. */
const UNTOUCHED_MS = 600

/** Ties a strip of columns to the page. While it moves only its transform changes; nothing is drawn anew. */
export function useStrip(options: {
  viewport: Readonly<Ref<HTMLElement | null>>
  track: Readonly<Ref<HTMLElement | null>>
  count: () => number
  front: () => number
  last: () => number
  layoutFor: (width: number, rem: number) => Layout
  farthestFlick: number
  onFront: (front: number) => void
}) {
  const { viewport, track, count, front, last, layoutFor, farthestFlick, onFront } = options
  const layout = shallowRef<Layout>({ step: 0, lead: 0 })
  const columns = shallowRef<Columns>(inSight(front(), 1, count()))
  /** Read by nobody who draws */
  let drag: Drag = atRest(front(), layout.value)
  let width = 0

  // ---- Columns come when they are to be seen, and to a hand that nears the strip ----

  function around(position: number) {
    const { step, lead } = layout.value
    const leftmost = step ? Math.floor((position - lead) / step) : drag.front
    const visible = step ? Math.ceil(width / step) + 1 : 1
    return { sight: inSight(leftmost, visible, count()), reach: inReach(leftmost, visible, count()) }
  }
  /** No finger gets there, but a wheel may. */
  function fillSight() {
    const { sight, reach } = around(drag.position)
    if (!holds(columns.value, sight)) columns.value = show(columns.value, sight, reach)
  }
  /** A mouse comes near before it drags; a finger doesn't, so for fingers they wait. */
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
      columns.value = grow(columns.value, sight, reach)
      fillReach()
    })
  }

  // ---- What happens to the strip ----

  let timer: ReturnType<typeof setTimeout> | undefined
  function place() {
    const { style } = track.value!
    style.transition = drag.phase === 'settling' ? SETTLE : 'none'
    style.transform = `translate3d(${layout.value.lead - drag.position}px, 0, 0)`
  }
  const sayMoving = () =>
    viewport.value?.toggleAttribute('data-moving', drag.phase === 'dragged' || drag.phase === 'settling')
  function tell(gesture: Gesture) {
    if (!track.value) return
    const { phase } = drag
    drag = follow(drag, gesture, { step: layout.value.step, last: last(), farthestFlick })
    place()
    if (drag.phase === 'dragged') fillSight()
    if (drag.phase === phase) return
    sayMoving()
    clearTimeout(timer)
    if (drag.phase === 'settling') timer = setTimeout(() => tell({ kind: 'settled' }), SETTLE_MS)
    if (drag.phase !== 'rest') return
    if (drag.front !== front()) onFront(drag.front)
    fillLater()
  }
  /** Where it is at this moment, also on its way */
  const positionNow = () =>
    layout.value.lead - new DOMMatrixReadOnly(getComputedStyle(track.value!).transform).m41

  watch([front, count], async ([wanted]) => {
    if (wanted === drag.front) return
    const { sight, reach } = around(wanted * layout.value.step)
    if (!holds(reach, around(drag.position).sight)) return rest(wanted)
    columns.value = show(columns.value, sight, reach)
    await nextTick()
    tell({ kind: 'go', front: wanted })
  })
  function rest(at: number) {
    clearTimeout(timer)
    drag = atRest(at, layout.value)
    sayMoving()
    fillSight()
    fillLater()
    if (track.value) place()
  }

  // ---- Hands ----

  let pointer: number | null = null
  let wasDragged = false
  const on = {
    pointerenter: fillReach,
    pointerdown(event: PointerEvent) {
      if (!event.isPrimary || event.button || pointer !== null) return
      pointer = event.pointerId
      wasDragged = false
      tell({ kind: 'take', x: event.clientX, time: event.timeStamp, position: positionNow() })
    },
    pointermove(event: PointerEvent) {
      if (event.pointerId !== pointer) return
      tell({ kind: 'move', x: event.clientX, time: event.timeStamp })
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
    tell({ kind: 'let-go', time: event.timeStamp })
  }
  /** What a drag ends on was not pressed. */
  function onClickCapture(event: MouseEvent) {
    if (wasDragged) event.stopPropagation()
    wasDragged = false
  }

  let wheelX = 0
  let wheelTimer: ReturnType<typeof setTimeout> | undefined
  function onWheel(event: WheelEvent) {
    const unit = [1, LINE, PAGE][event.deltaMode] ?? 1
    const along = (event.shiftKey && !event.deltaX ? event.deltaY : event.deltaX) * unit
    const across = event.shiftKey ? 0 : event.deltaY * unit
    if (event.ctrlKey || Math.abs(along) <= Math.abs(across) || pointer !== null) return
    event.preventDefault()
    if (drag.phase !== 'dragged') {
      wheelX = 0
      tell({ kind: 'take', x: 0, time: event.timeStamp, position: positionNow(), isWheel: true })
    }
    wheelX -= along
    tell({ kind: 'move', x: wheelX, time: event.timeStamp })
    clearTimeout(wheelTimer)
    wheelTimer = setTimeout(() => tell({ kind: 'let-go', time: Infinity }), WHEEL_REST)
  }

  // ---- The screen ----

  const isMeasured = ref(false)
  /** Whole columns on the screen */
  const visible = ref(1)
  function measure() {
    const { clientWidth = 0 } = viewport.value ?? {}
    // A hidden view has no width; it comes back as it was.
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
