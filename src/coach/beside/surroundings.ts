import type { Bounds } from './geometry'

/** What is read or pressed in a part of the screen, and the lines that are drawn there */
export interface Surroundings {
  taken: Bounds[]
  /** Each with the height at which it lies */
  lines: { y: number; left: number; right: number }[]
}

const FIGURE = 'svg, canvas, img, video, input, textarea'
const PRESSED = 'button, a, label, summary'
/** Around words */
const CLEARANCE = { across: 8, along: 4 }
/** So far a thing may stand out of what holds it. */
const STANDS_OUT = 40
/** At their upper and lower ends most buttons are hardly there. */
const ROUNDING = 2
/** Larger ones without a word are ground. */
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
 * Goes through the page once, past everything that lies elsewhere: to ask the browser what is to be seen at one place
 * after another costs many times as much. The coach himself is in nobody's way.
 */
export function lookAround(part: Bounds): Surroundings {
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
      // Words for screen readers alone stand on a pixel.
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

    const canBeMet = style.pointerEvents !== 'none' && style.visibility === 'visible'
    if (element.matches(FIGURE)) return canBeMet && take(box, seen)
    // A row that is pressed as a whole can be pressed beside him.
    if (canBeMet && element.matches(PRESSED) && box.width < innerWidth / 2) {
      const [top, bottom] = [box.top + ROUNDING, box.bottom - ROUNDING]
      return take({ top, bottom, left: box.left, right: box.right }, seen)
    }
    const isDrawing = !element.childElementCount && !element.textContent?.trim()
    if (isDrawing) return canBeMet && box.height < TALLEST_DRAWING && take(box, seen)

    const { left, right } = box
    if (style.borderTopWidth !== '0px') lines.push({ y: box.top, left, right })
    if (style.borderBottomWidth !== '0px') lines.push({ y: box.bottom, left, right })
    const inside = hasBox && style.overflowX !== 'visible' ? common(box, seen) : seen
    for (const node of element.childNodes) {
      if (node instanceof Element) visit(node, inside)
      else if (canBeMet && node.nodeType === Node.TEXT_NODE && node.nodeValue?.trim()) takeWords(node, inside)
    }
  }
  visit(document.body, { top: 0, left: 0, right: innerWidth, bottom: innerHeight })
  return { taken: taken.filter((box) => overlap(box, part)), lines }
}
