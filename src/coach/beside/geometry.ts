/** Where the coach and his panel may be on the screen, in CSS pixels. */

export interface Point {
  x: number
  y: number
}

export interface Bounds {
  top: number
  bottom: number
  left: number
  right: number
}

/** Kept free around the panel, and around the coach while he floats */
export const MARGIN = 12

/** The part of the safe area between the header and the tab bar or keyboard */
export function floatingViewportBounds(screen: {
  viewportWidth: number
  viewportHeight: number
  safeTop: number
  headerBottom: number
  safeBottom: number
  bottomBarTop?: number
  visualBottom?: number
}): Bounds {
  const height = Math.max(0, screen.viewportHeight)
  const top = Math.min(height, Math.max(0, screen.safeTop, screen.headerBottom))
  const lowest = height - Math.max(0, screen.safeBottom)
  // The area can't end above its top.
  const edges = [screen.bottomBarTop, screen.visualBottom].filter((edge) => edge !== undefined && edge > top)
  const bottom = Math.min(lowest, ...(edges as number[]))
  return { top, bottom: Math.max(top, bottom), left: 0, right: Math.max(0, screen.viewportWidth) }
}

/** If there isn't enough room, the upper or left limit counts. */
const clampWithin = (value: number, before: number, after: number, from: number, to: number) =>
  Math.max(from + before, Math.min(value, to - after))

/** `above`: how far he reaches above his centre */
export const clampBubblePosition = ({ x, y }: Point, bounds: Bounds, size: number, above: number): Point => ({
  x: clampWithin(x, size / 2 + MARGIN, size / 2 + MARGIN, bounds.left, bounds.right),
  y: clampWithin(y, above + MARGIN, size / 2 + MARGIN, bounds.top, bounds.bottom),
})

/** The panel's lower right corner: that of the coach, moved so that the whole panel can be seen */
export function floatingPanelCorner(
  centre: Point,
  width: number,
  height: number,
  bounds: Bounds,
  size: number,
) {
  const shown = Math.min(height, bounds.bottom - bounds.top - 2 * MARGIN)
  return {
    right: clampWithin(centre.x + size / 2, width, 0, bounds.left + MARGIN, bounds.right - MARGIN),
    bottom: clampWithin(centre.y + size / 2, shown, 0, bounds.top + MARGIN, bounds.bottom - MARGIN),
  }
}
