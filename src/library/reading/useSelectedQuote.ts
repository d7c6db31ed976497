import { useEventListener } from '@vueuse/core'
import { shallowRef, type Ref } from 'vue'
import { normalizeQuote } from './marks'

export interface SelectedQuote {
  quote: string
  /** On the screen */
  rect: DOMRect
}

/** How many characters of the block come before a point in it */
function charactersBefore(block: Element, node: Node, offset: number) {
  const range = document.createRange()
  range.selectNodeContents(block)
  range.setEnd(node, offset)
  return range.toString().length
}

/**
 * The selected words of a text, without the notes between its paragraphs. `startOf` gives the offset of a paragraph's
 * first rendered character in the whole text.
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

  /**
   * The selected part of a paragraph. It may be empty: a triple click also reaches the beginning of the next paragraph.
   */
  function partOf(block: HTMLElement, { startContainer, startOffset, endContainer, endOffset }: Range) {
    const { length } = block.textContent
    return {
      anchor: Number(block.dataset.anchor),
      from: block.contains(startContainer) ? charactersBefore(block, startContainer, startOffset) : 0,
      to: block.contains(endContainer) ? charactersBefore(block, endContainer, endOffset) : length,
    }
  }

  function quoteOf(range: Range): string {
    const taken = [...body.value!.querySelectorAll<HTMLElement>('[data-reader-block]')]
      .filter((block) => range.intersectsNode(block))
      .map((block) => partOf(block, range))
      .filter(({ from, to }) => to > from)
    const [first, last] = [taken[0], taken.at(-1)]
    if (!first || !last) return ''
    return normalizeQuote(text().slice(startOf(first.anchor) + first.from, startOf(last.anchor) + last.to))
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
