/*
 * Checks with plain numbers where the coach's bubble and panel may be, and how the bubble flies
 * from edge to edge. No page is needed, because the functions get all measurements as arguments.
 */
import { expect, test } from 'vitest'
import { clampBubblePosition, floatingPanelCorner, floatingViewportBounds } from './geometry'
import { bubbleHopPoint, planBubbleHop } from './hop'

/**
 * Without a tab bar or keyboard, the free area ends at 844 − 34 = 810.
 */
const phone = { viewportWidth: 390, viewportHeight: 844, safeTop: 47, headerBottom: 91, safeBottom: 34 }

test.each([
  ['ends at the header and the tab bar', { ...phone, bottomBarTop: 761 }, [91, 761]],
  ['ends above the keyboard', { ...phone, bottomBarTop: 761, visualBottom: 500 }, [91, 500]],
  ['ignores a tab bar above the header', { ...phone, bottomBarTop: 80 }, [91, 810]],
  [
    'is the whole screen if nothing covers it',
    { ...phone, safeTop: 0, headerBottom: 0, safeBottom: 0 },
    [0, 844],
  ],
  ['is empty if everything is covered', { ...phone, safeTop: 900, visualBottom: 10 }, [844, 844]],
])('the part of the screen that is free for the coach %s', (_case, screen, [top, bottom]) => {
  expect(floatingViewportBounds(screen)).toEqual({ top, bottom, left: 0, right: 390 })
})

const bounds = { top: 91, bottom: 761, left: 0, right: 390 }

test('the coach’s bubble stays on the screen, even if its position comes from a larger one', () => {
  // Half of 72 and the margin of 12 make 48, so x ends at 390 − 48 = 342 and y at 761 − 48 = 713.
  // At the top, 91 + 54 + 12 = 157 is the limit.
  expect(clampBubblePosition({ x: 900, y: 900 }, bounds, 72, 54)).toEqual({ x: 342, y: 713 })
  expect(clampBubblePosition({ x: 0, y: 0 }, bounds, 72, 54)).toEqual({ x: 48, y: 157 })
})

test('the panel’s lower right corner is at the coach’s bubble, or elsewhere if the panel wouldn’t fit', () => {
  expect(floatingPanelCorner({ x: 342, y: 600 }, 330, 420, bounds, 72)).toEqual({ right: 378, bottom: 636 })
  expect(floatingPanelCorner({ x: 48, y: 157 }, 330, 420, bounds, 72)).toEqual({ right: 342, bottom: 523 })
  // Only 646 of the 2000 px count, the area without its margins, so the bottom has to be at 761 −
  // 12 = 749.
  expect(floatingPanelCorner({ x: 342, y: 600 }, 330, 2000, bounds, 72).bottom).toBe(749)
})

test('the coach’s bubble flies to the other edge, and clearly higher or lower', () => {
  // 0.1 gives 150 + 55 = 205, only 5 px from the start where 40 are required. As 200 is in the
  // upper half, the flight ends at `maxY`, 700.
  const hop = planBubbleHop({ x: 36, y: 200 }, 354, 150, 700, () => 0.1)
  expect(hop.to).toEqual({ x: 354, y: 205 + 495 })
  expect([bubbleHopPoint(hop, 0), bubbleHopPoint(hop, 1)]).toEqual([hop.from, hop.to])
})
