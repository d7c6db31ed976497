/*
 * Checks where the coach changes between column and sheet, without and with an open panel.
 */
import { expect, test } from 'vitest'
import { panelDock, windowDock } from './window-dock'

// At 960 px, 40% is 384, which leaves exactly 36 × 16 = 576 for the page; at 959 only 575 are
// left.
test.each([
  [1440, 16, 'docked', 448],
  [1024, 16, 'docked', 410],
  [960, 16, 'docked', 384],
  [959, 16, 'sheet', 384],
  [1140, 19, 'docked', 456],
  [1139, 19, 'sheet', 456],
])(
  'in a window of %i px with a font size of %i px the coach’s mode is “%s”, and his docked column would be %i px wide',
  (width, rem, mode, dockWidthPx) => {
    expect(windowDock(width, rem)).toEqual({ mode, dockWidthPx })
  },
)

// 1440 − 480 leaves 960, capped at 40 × 16 = 640.
test.each([
  [1024, 480, 16, 'docked', 544],
  [1440, 480, 16, 'docked', 640],
  [860, 480, 16, 'sheet', 380],
  [1280, 0, 16, 'sheet', 640],
])(
  'in a window of %i px with an open panel of %i px and a font size of %i px the coach’s mode is “%s”, and his docked column would be %i px wide',
  (width, panel, rem, mode, dockWidthPx) => {
    expect(panelDock(width, panel, rem)).toEqual({ mode, dockWidthPx })
  },
)
