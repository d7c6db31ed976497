import { expect, test } from 'vitest'
import { windowDock } from './window-dock'

test.each([
  [1440, 16, 'docked', 448],
  [1024, 16, 'docked', 410],
  [960, 16, 'docked', 384],
  [959, 16, 'sheet', 384],
  [1140, 19, 'docked', 456],
  [1139, 19, 'sheet', 456],
])('a window of %i px with letters of %i px: %s, %i px', (width, rem, mode, dockWidthPx) => {
  expect(windowDock(width, rem)).toEqual({ mode, dockWidthPx })
})
