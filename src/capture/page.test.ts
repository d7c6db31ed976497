/*
 * Checks how the limits on canvas size lower the sharpness of tall pictures, with and without
 * Apple's smaller limit on pixels.
 */
import { expect, test } from 'vitest'
import { pixelRatioFor } from './page'

// The longest side limits the year on both devices: 16,384 / 24,000 ≈ 0.68.
test.each([
  ['a poster', 600, 900, 2, 2],
  ['two months of training', 1120, 4800, 2, 1.76],
  ['a year', 1120, 24_000, 0.68, 0.68],
])(
  'the picture of %s has two pixels for each CSS pixel, or fewer if the device can’t draw so many',
  (_, width, height, elsewhere, onApple) => {
    expect(pixelRatioFor({ width, height }, false)).toBeCloseTo(elsewhere, 1)
    expect(pixelRatioFor({ width, height }, true)).toBeCloseTo(onApple, 1)
  },
)
