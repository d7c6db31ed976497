/** Where a slip stands that tells of a row: above it in the lower half of the screen, else below. Pixels. */

const WIDEST = 224
const MARGIN = 8
const GAP = 6
const FROM_HERE_ABOVE = 0.55

interface Size {
  width: number
  height: number
}

export function placeBeside({ left, top, bottom }: Pick<DOMRect, 'left' | 'top' | 'bottom'>, screen: Size) {
  const width = Math.min(WIDEST, screen.width - 2 * MARGIN)
  const start = Math.max(MARGIN, Math.min(left, screen.width - width - MARGIN))
  const isAbove = top > screen.height * FROM_HERE_ABOVE
  return {
    width: `${width}px`,
    left: `${start}px`,
    ...(isAbove ? { bottom: `${screen.height - top + GAP}px` } : { top: `${bottom + GAP}px` }),
  }
}
