import { useEventListener } from '@vueuse/core'
import { shallowRef, type Ref } from 'vue'
import { normalizeQuote } from './marks'

export interface SelectedQuote {
  quote: string
  /** On the screen */
  rect: DOMRect
}

/** Characters of the block before a place in it */
function charactersBefore(block: Element, node: Node, offset: number) {
  const range = document.createRange()
  range.selectNodeContents(block)
  range.setEnd(node, offset)
  return range.toString().length
}

/**
 * The words of the paragraphs that are selected, and nothing of what stands between them. `startOf` tells where a
 * paragraph's drawn words begin in the whole text.
 */
export function useSelectedQuote(
  body: Ref<HTMLElement | null>,
  text: () => string,
  startOf: (anchor: number) => number,
) {
  const selected = shallowRef<SelectedQuote | null>(null)

  function rangeHere(): Range | null {
    const selection = document.getSelection()
    if (!selection?.rangeCount || selection.isCollapsed) return null
    const range = selection.getRangeAt(0)
    return body.value?.contains(range.commonAncestorContainer) ? range : null
  }

  function quoteOf(range: Range): string {
    const blocks = [...body.value!.querySelectorAll<HTMLElement>('[data-reader-block]')].filter((block) =>
      range.intersectsNode(block),
    )
    const [first, last] = [blocks[0], blocks.at(-1)]
    if (!first || !last) return ''
    const { startContainer, startOffset, endContainer, endOffset } = range
    const from = first.contains(startContainer) ? charactersBefore(first, startContainer, startOffset) : 0
    const to = last.contains(endContainer)
      ? charactersBefore(last, endContainer, endOffset)
      : last.textContent.length
    return normalizeQuote(
      text().slice(startOf(Number(first.dataset.anchor)) + from, startOf(Number(last.dataset.anchor)) + to),
    )
  }

  function follow() {
    const range = rangeHere()
    const quote = range ? quoteOf(range) : ''
    selected.value = quote ? { quote, rect: range!.getBoundingClientRect() } : null
  }
  const followMoves = () => selected.value && follow()
  useEventListener(document, 'selectionchange', follow)
  useEventListener(window, 'scroll', followMoves, { capture: true, passive: true })
  useEventListener(window, 'resize', followMoves)

  return {
    selected,
    clear() {
      selected.value = null
      document.getSelection()?.removeAllRanges()
    },
  }
}
