/** The box with a lap's figures is below the lap's row, or above it if the row is in the lower part of the screen. */

const WIDEST = 224
const MARGIN = 8
const GAP = 6
const FROM_HERE_ABOVE = 0.55

interface Size {
  width: number
  height: number
}

export function popupStyleBeside(
  { left, top, bottom }: Pick<DOMRect, 'left' | 'top' | 'bottom'>,
  screen: Size,
) {
  const width = Math.min(WIDEST, screen.width - 2 * MARGIN)
  const start = Math.max(MARGIN, Math.min(left, screen.width - width - MARGIN))
  const isAbove = top > screen.height * FROM_HERE_ABOVE
  return {
    width: `${width}px`,
    left: `${start}px`,
    ...(isAbove ? { bottom: `${screen.height - top + GAP}px` } : { top: `${bottom + GAP}px` }),
  }
}
