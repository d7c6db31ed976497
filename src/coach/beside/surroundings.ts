import type { Bounds } from './geometry'

/** Texts, controls and pictures in a part of the screen, and the lines that are drawn there or nearby */
export interface Surroundings {
  taken: Bounds[]
  lines: { y: number; left: number; right: number }[]
}

const FIGURE = 'svg, canvas, img, video, input, textarea'
const PRESSED = 'button, a, label, summary'
/** Kept free around texts */
const CLEARANCE = { across: 8, along: 4 }
/** How far children may extend beyond their parents without being missed */
const STANDS_OUT = 40
/** Left out at the upper and lower ends of buttons, because most are rounded there */
const ROUNDING = 2
/** Empty elements that are taller than this count as backgrounds. */
const TALLEST_DRAWING = 200

const overlap = (one: Bounds, other: Bounds, by = 0) =>
  one.left < other.right + by &&
  one.right > other.left - by &&
  one.top < other.bottom + by &&
  one.bottom > other.top - by

const common = (one: Bounds, other: Bounds): Bounds => ({
  left: Math.max(one.left, other.left),
  right: Math.min(one.right, other.right),
  top: Math.max(one.top, other.top),
  bottom: Math.min(one.bottom, other.bottom),
})

/**
 * Walks through the page once and skips what is far from `part`. Asking the browser what is at one point after another
 * would take many times as long. The coach himself doesn't count.
 */
export function surroundingsIn(part: Bounds): Surroundings {
  const taken: Bounds[] = []
  const lines: Surroundings['lines'] = []
  const range = document.createRange()

  function take(box: Bounds, seen: Bounds) {
    const shown = common(box, seen)
    if (shown.left < shown.right && shown.top < shown.bottom) taken.push(shown)
  }
  function takeWords(node: Node, seen: Bounds) {
    range.selectNodeContents(node)
    for (const word of range.getClientRects()) {
      const { left, right, top, bottom } = common(word, seen)
      // Texts that are only for screen readers are a pixel in size.
      if (right - left <= 1 || bottom - top <= 1) continue
      const { across, along } = CLEARANCE
      taken.push({ left: left - across, right: right + across, top: top - along, bottom: bottom + along })
    }
  }

  function visit(element: Element, seen: Bounds) {
    const box = element.getBoundingClientRect()
    const hasBox = box.width > 0 || box.height > 0
    if (hasBox && !overlap(box, part, STANDS_OUT)) return
    const style = getComputedStyle(element)
    if (style.display === 'none' || element.matches('[data-coach-bubble]')) return

    const counts = style.pointerEvents !== 'none' && style.visibility === 'visible'
    if (element.matches(FIGURE)) return counts && take(box, seen)
    // A wide row can still be pressed beside him.
    if (counts && element.matches(PRESSED) && box.width < innerWidth / 2) {
      const [top, bottom] = [box.top + ROUNDING, box.bottom - ROUNDING]
      return take({ top, bottom, left: box.left, right: box.right }, seen)
    }
    const isDrawing = !element.childElementCount && !element.textContent?.trim()
    if (isDrawing) return counts && box.height < TALLEST_DRAWING && take(box, seen)

    const { left, right } = box
    if (style.borderTopWidth !== '0px') lines.push({ y: box.top, left, right })
    if (style.borderBottomWidth !== '0px') lines.push({ y: box.bottom, left, right })
    const inside = hasBox && style.overflowX !== 'visible' ? common(box, seen) : seen
    for (const node of element.childNodes) {
      if (node instanceof Element) visit(node, inside)
      else if (counts && node.nodeType === Node.TEXT_NODE && node.nodeValue?.trim()) takeWords(node, inside)
    }
  }
  visit(document.body, { top: 0, left: 0, right: innerWidth, bottom: innerHeight })
  return { taken: taken.filter((box) => overlap(box, part)), lines }
}
