/*
 * Checks `oklchToRgb` with black, white, other notations and texts that it refuses.
 */
import { expect, test } from 'vitest'
import { oklchToRgb } from './color'

// A chroma of 50% is 50 × 0.004 = 0.2, hence the equal pair.
test.each([
  ['oklch(1 0 0)', [255, 255, 255]],
  ['oklch(0 0 0)', [0, 0, 0]],
  [' OKLCH(62.8% 0.2577 29.23deg / 50%) ', [255, 0, 0]],
  ['oklch(0.5 50% 20)', oklchToRgb('oklch(0.5 0.2 20)')],
  ['red', null],
  ['oklch(0.5 -0.1 20)', null],
])('oklchToRgb converts "%s" to %o', (text, rgb) => {
  expect(oklchToRgb(text)).toEqual(rgb)
})
