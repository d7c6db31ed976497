/*
 * Measures the rendered blocks and recomputes the sheets whenever the container's size or the list
 * of blocks changes.
 */
import { useResizeObserver } from '@vueuse/core'
import { nextTick, shallowRef, watch, type Ref } from 'vue'
import { layoutSharePages, type ShareDocBlock, type SharePages } from './document'

/** Distributes the blocks over the sheets, by the heights that they have in `flow`. */
export function useSheets(flow: Ref<HTMLElement | null>, blocks: () => readonly ShareDocBlock[]) {
  const sheets = shallowRef<SharePages>({ pages: [], fit: new Map() })
  function layOut() {
    const boxes = new Map(
      [...(flow.value?.querySelectorAll<HTMLElement>('[data-block]') ?? [])].map((box) => [
        box.dataset.block,
        box.offsetHeight,
      ]),
    )
    // With nothing rendered, the previous layout is kept.
    if (!boxes.size) return
    sheets.value = layoutSharePages(
      blocks().flatMap(({ id, kind }) => (boxes.has(id) ? { id, kind, height: boxes.get(id)! } : [])),
    )
  }
  useResizeObserver(flow, layOut)
  // New blocks have no height until Vue has updated the DOM, so measuring waits for the next tick.
  watch(blocks, () => void nextTick(layOut))
  return sheets
}
