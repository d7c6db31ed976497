import { useEventListener, useResizeObserver } from '@vueuse/core'
import type { Ref } from 'vue'

/**
 * Keeps the line that is being read at the same height while the page around it changes: a chapter loads above, the
 * letters grow, the phone is turned.
 */

/** Where the reading area begins on the screen, below the line with the chapter's title */
export const readingAreaTop = (page: Element) =>
  page.getBoundingClientRect().top + parseFloat(getComputedStyle(page).scrollPaddingTop)
/** How far below `readingAreaTop` a jump places a paragraph, in pixels */
const LANDING = 24

const PARAGRAPH = '[data-reader-block="page"]'
/** Paragraphs and scanned pages, without the coach's texts within an uploaded book */
export const TEXT_BLOCK = `:is(${PARAGRAPH}, [data-scan])`
const BLOCKS = `${TEXT_BLOCK}, [data-part-end]`

interface Held {
  block: Element
  /** The index of the character with which the line begins */
  character: number
  /** Where the line was on the screen */
  top: number
  /**
   * Where the line belongs. After a jump close to the end of the page, it only gets there when further text has loaded
   * below.
   */
  goal: number
}

/** The first index for which `holds` is true; `length` if there is none. A binary search. */
function firstWhere(length: number, holds: (index: number) => boolean): number {
  let [from, to] = [0, length]
  while (from < to) {
    const middle = (from + to) >> 1
    if (holds(middle)) to = middle
    else from = middle + 1
  }
  return from
}

/** The position of one character of a paragraph, or else that of the whole block */
function rectAt(block: Element, character: number): DOMRect {
  if (!block.matches(PARAGRAPH)) return block.getBoundingClientRect()
  const texts = document.createTreeWalker(block, NodeFilter.SHOW_TEXT)
  let remaining = character
  for (let node = texts.nextNode(); node; node = texts.nextNode()) {
    const { length } = node as Text
    if (remaining < length) {
      const range = document.createRange()
      range.setStart(node, remaining)
      range.setEnd(node, remaining + 1)
      return range.getBoundingClientRect()
    }
    remaining -= length
  }
  return block.getBoundingClientRect()
}

/** Where a paragraph begins after a jump, plus one pixel for rounding */
const placeLineOf = (page: Element) => readingAreaTop(page) + LANDING + 1

/** The first block that reaches below `placeLineOf`. After a jump, this is usually the paragraph that was jumped to. */
function blockAt(page: Element, kind: string): HTMLElement | undefined {
  const line = placeLineOf(page)
  const blocks = page.querySelectorAll<HTMLElement>(kind)
  return blocks[firstWhere(blocks.length, (at) => blocks[at]!.getBoundingClientRect().bottom > line)]
}

/** The first paragraph that reaches below `placeLineOf`, or else the last one on the page */
export function paragraphAtTop(page: Element): HTMLElement | undefined {
  return blockAt(page, TEXT_BLOCK) ?? [...page.querySelectorAll<HTMLElement>(TEXT_BLOCK)].at(-1)
}

function lineAt(page: Element): Held | null {
  const block = blockAt(page, BLOCKS)
  if (!block) return null
  const line = placeLineOf(page)
  const length = block.matches(PARAGRAPH) ? block.textContent.length : 0
  const character = firstWhere(length, (at) => rectAt(block, at).bottom > line) % (length || 1)
  const { top } = rectAt(block, character)
  return { block, character, top, goal: top }
}

export function useScrollAnchoring(
  page: Ref<HTMLElement | null>,
  text: Ref<HTMLElement | null>,
  moved: () => void,
) {
  let held: Held | null = null
  let known = { scrollTop: 0, scrollHeight: 0, clientWidth: 0 }
  const remember = ({ scrollTop, scrollHeight, clientWidth }: Element) => {
    known = { scrollTop, scrollHeight, clientWidth }
  }

  /**
   * How far the runner has scrolled. If the page became shorter or changed its width, the browser scrolled it, not the
   * runner.
   */
  function scrolledOn({ scrollTop, scrollHeight, clientWidth }: Element) {
    const isOwn = scrollHeight >= known.scrollHeight && clientWidth === known.clientWidth
    return isOwn ? scrollTop - known.scrollTop : 0
  }

  /**
   * If the runner has scrolled, the line that is now being read is held; otherwise the held line returns to its `goal`.
   */
  function settle(scrolled: number) {
    const element = page.value!
    if (held?.block.isConnected) {
      const wanted = scrolled ? held.top - scrolled : held.goal
      const shift = rectAt(held.block, held.character).top - wanted
      if (Math.abs(shift) >= 1) element.scrollTop += shift
    }
    if (scrolled || !held?.block.isConnected) held = lineAt(element)
    else held.top = rectAt(held.block, held.character).top
    remember(element)
    moved()
  }
  useEventListener(page, 'scroll', () => settle(scrolledOn(page.value!)), { passive: true })
  useResizeObserver([page, text], () => page.value && settle(0))

  /** Scrolls to a paragraph, or to the beginning of a part. */
  function goTo(block: Element) {
    const element = page.value!
    const isHead = block.matches('[data-part]')
    const distance = block.getBoundingClientRect().top - readingAreaTop(element) - (isHead ? 0 : LANDING)
    const goal = rectAt(block, 0).top - distance
    element.scrollTop += distance
    remember(element)
    held = { block, character: 0, top: rectAt(block, 0).top, goal }
    moved()
  }
  return { goTo }
}
