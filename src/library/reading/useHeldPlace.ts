import { useEventListener, useResizeObserver } from '@vueuse/core'
import type { Ref } from 'vue'

/**
 * Holds the line that is being read where it stands, whatever becomes of the page around it: a chapter arrives above,
 * the letters grow, the phone is turned.
 */

/** Where reading begins, on the screen: below the running head */
export const readingLineOf = (page: Element) =>
  page.getBoundingClientRect().top + parseFloat(getComputedStyle(page).scrollPaddingTop)
/** So far below it stands a paragraph that is gone to. */
const LANDING = 24

const PARAGRAPH = '[data-reader-block="page"]'
/** What belongs to the text itself: other texts may lie folded between. */
export const TEXT_BLOCK = `:is(${PARAGRAPH}, [data-scan])`
const BLOCKS = `${TEXT_BLOCK}, [data-part-end]`

interface Held {
  block: Element
  /** The character with which its line begins */
  character: number
  /** Where the line stood */
  top: number
  /** Where it belongs: what is gone to near the end of the page waits for more below it. */
  goal: number
}

/** The first place from 0 on where the test holds; `length` where it never does */
function firstWhere(length: number, holds: (place: number) => boolean): number {
  let [from, to] = [0, length]
  while (from < to) {
    const middle = (from + to) >> 1
    if (holds(middle)) to = middle
    else from = middle + 1
  }
  return from
}

/** Of one character of a paragraph; of all of what isn't one */
function rectAt(block: Element, character: number): DOMRect {
  if (!block.matches(PARAGRAPH)) return block.getBoundingClientRect()
  const texts = document.createTreeWalker(block, NodeFilter.SHOW_TEXT)
  let left = character
  for (let node = texts.nextNode(); node; node = texts.nextNode()) {
    const { length } = node as Text
    if (left < length) {
      const range = document.createRange()
      range.setStart(node, left)
      range.setEnd(node, left + 1)
      return range.getBoundingClientRect()
    }
    left -= length
  }
  return block.getBoundingClientRect()
}

/** Where a paragraph that is gone to begins; the pixel is for what browsers round. */
const placeLineOf = (page: Element) => readingLineOf(page) + LANDING + 1

/** The first of such blocks that isn't above that line: what is gone to is also what is read. */
function blockAt(page: Element, kind: string): HTMLElement | undefined {
  const line = placeLineOf(page)
  const blocks = page.querySelectorAll<HTMLElement>(kind)
  return blocks[firstWhere(blocks.length, (at) => blocks[at]!.getBoundingClientRect().bottom > line)]
}

/** Where the book opens again: after what closes a chapter, the next one begins. */
export function textAt(page: Element): HTMLElement | undefined {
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

export function useHeldPlace(
  page: Ref<HTMLElement | null>,
  text: Ref<HTMLElement | null>,
  moved: () => void,
) {
  let held: Held | null = null
  let known = { scrollTop: 0, scrollHeight: 0, clientWidth: 0 }
  const remember = ({ scrollTop, scrollHeight, clientWidth }: Element) => {
    known = { scrollTop, scrollHeight, clientWidth }
  }

  /** What the runner has scrolled since. A page that became shorter or wider scrolls by itself. */
  function scrolledOn({ scrollTop, scrollHeight, clientWidth }: Element) {
    const isOwn = scrollHeight >= known.scrollHeight && clientWidth === known.clientWidth
    return isOwn ? scrollTop - known.scrollTop : 0
  }

  /** The runner's own scrolling moves the line; anything else is put right. */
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

  /** Brings a paragraph under the reading line, or the head of a part to the top. */
  function goTo(block: Element) {
    const element = page.value!
    const isHead = block.matches('[data-part]')
    const way = block.getBoundingClientRect().top - readingLineOf(element) - (isHead ? 0 : LANDING)
    const goal = rectAt(block, 0).top - way
    element.scrollTop += way
    remember(element)
    held = { block, character: 0, top: rectAt(block, 0).top, goal }
    moved()
  }
  return { goTo }
}
