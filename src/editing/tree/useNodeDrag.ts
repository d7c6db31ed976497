/*
 * Moves rows of the task tree to other gaps, by pointer or in single steps. `hold` remembers the
 * pressed handle, `aim` starts the drag and then follows the pointer, and `end` carries out the
 * move and resets everything. `step` needs none of that state and moves at once. Gaps are read
 * from data attributes in the page and translated back into a group and an index, and `canMove`
 * has the last word on each.
 */
import { inject, nextTick, provide, ref, shallowRef, type InjectionKey, type Ref } from 'vue'
import { isGroup, type EditorNode } from './nodes'
import { canMove, findNode, findSlot, type Slot } from './structure'
import type { TaskTree } from './useTaskTree'

/**
 * Moves a row by its handle to any gap on the screen, by touch, mouse or arrow keys. During a drag, rows show only
 * their headings.
 */
function createNodeDrag({ root, move }: TaskTree, surface: Readonly<Ref<HTMLElement | null>>) {
  const dragged = shallowRef<EditorNode | null>(null)
  const target = shallowRef<Slot | null>(null)
  /** In px: `lowered` keeps the held handle in its position when the rows fold, `height` keeps the page's length. */
  const folded = ref({ lowered: 0, height: 0 })
  // Set from the press until the release, while `dragged` is set only once the pointer has moved
  // far enough.
  let held: { node: EditorNode; handle: HTMLElement; clientY: number } | null = null

  function slotOf(element: HTMLElement): Slot | null {
    const group = findNode(root.value, element.dataset.slotGroup!)
    return isGroup(group) ? { group, index: Number(element.dataset.slotIndex) } : null
  }
  /** From top to bottom */
  const slotElements = () => [...(surface.value?.querySelectorAll<HTMLElement>('[data-slot-group]') ?? [])]

  const handleOf = (node: EditorNode) =>
    surface.value?.querySelector<HTMLElement>(`[data-handle="${node.id}"]`)

  function hold(event: PointerEvent, node: EditorNode) {
    const handle = event.currentTarget as HTMLElement
    // With the capture, later pointer events still reach the handle when the pointer has left it
    // or the rows fold beneath it.
    handle.setPointerCapture(event.pointerId)
    held = { node, handle, clientY: event.clientY }
  }

  // Measures the handle before and after the rows fold, with `lowered` at 0 both times. If its top
  // was at 500 px and is at 200 px after the render, `lowered` becomes 300.
  async function fold({ node, handle }: NonNullable<typeof held>) {
    const { top } = handle.getBoundingClientRect()
    const height = surface.value!.offsetHeight
    folded.value = { lowered: 0, height }
    dragged.value = node
    await nextTick()
    // The drag may have ended during the wait. Without this check the values that `end` has just
    // reset would be overwritten.
    if (dragged.value) folded.value = { lowered: top - handle.getBoundingClientRect().top, height }
  }

  function aim({ clientY }: PointerEvent) {
    if (!held) return
    if (!dragged.value) {
      // Up to 4 px still count as a press. The movement that exceeds them only starts the folding;
      // the next one chooses a gap.
      if (Math.abs(clientY - held.clientY) > 4) void fold(held)
      return
    }
    const distanceTo = (element: HTMLElement) => {
      const { top, bottom } = element.getBoundingClientRect()
      return Math.abs((top + bottom) / 2 - clientY)
    }
    const [nearest] = slotElements().sort((a, b) => distanceTo(a) - distanceTo(b))
    const slot = nearest && slotOf(nearest)
    // If the nearest gap isn't allowed, there is no target, rather than the second nearest. A
    // release there moves nothing.
    target.value = slot && canMove(root.value!, dragged.value, slot) ? slot : null
    nearest?.scrollIntoView({ block: 'nearest' })
  }

  async function showMoved(node: EditorNode) {
    // The handle is looked up only after the render, because the move may have put the row
    // elsewhere in the page.
    await nextTick()
    const handle = handleOf(node)
    handle?.focus({ preventScroll: true })
    handle?.scrollIntoView({ block: 'nearest' })
  }

  function end() {
    // Both are read before the next line clears them. After a mere press `dragged` is null, so
    // neither move nor focus follows.
    const [node, slot] = [dragged.value, target.value]
    held = dragged.value = target.value = null
    folded.value = { lowered: 0, height: 0 }
    if (!node) return
    if (slot) move(node, slot)
    void showMoved(node)
  }
  function cancel() {
    // Without a target `end` leaves the row where it was, but still resets the drag and focuses
    // the handle.
    target.value = null
    end()
  }

  /** Moves a row to the next possible gap above or below, also into and out of groups. */
  function step(node: EditorNode, direction: 1 | -1) {
    const current = findSlot(root.value, node)
    if (!current) return
    const slots = slotElements().flatMap((element) => slotOf(element) ?? [])
    const own = slots.findIndex(
      ({ group, index }) => group.id === current.group.id && index === current.index,
    )
    // Both directions start next to the row and go outwards. Downwards the row's own two gaps come
    // up as well, but `canMove` refuses them, as it does gaps inside the row.
    const onTheWay = direction > 0 ? slots.slice(own) : slots.slice(0, own).reverse()
    const slot = onTheWay.find((other) => canMove(root.value!, node, other))
    if (!slot) return
    move(node, slot)
    void showMoved(node)
  }

  const isTarget = (group: EditorNode, index: number) =>
    target.value?.group.id === group.id && target.value.index === index

  return { dragged, folded, isTarget, hold, aim, end, cancel, step }
}

type NodeDrag = ReturnType<typeof createNodeDrag>
const nodeDragKey: InjectionKey<NodeDrag> = Symbol('node-drag')

export function provideNodeDrag(tree: TaskTree, surface: Readonly<Ref<HTMLElement | null>>): NodeDrag {
  const drag = createNodeDrag(tree, surface)
  provide(nodeDragKey, drag)
  return drag
}
/**
 * Needs a component further up that has called `provideNodeDrag`.
 */
export const useNodeDrag = () => inject(nodeDragKey)!
