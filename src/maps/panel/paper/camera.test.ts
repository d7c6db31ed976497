/*
 * Checks that a fitted route stays clear of the covered parts and the padding.
 */
import { expect, test } from 'vitest'
import { cameraFor, toPixels, type Camera } from './camera'

test('a route fills what the controls at the top and the summary at the bottom leave of the map', () => {
  const camera: Camera = { x: 0, y: 0, zoom: 17, width: 390, height: 500 }
  const view = { routes: [0], bounds: [10, 20, 11, 60] as [number, number, number, number] }
  Object.assign(
    camera,
    cameraFor({ ...view, covered: { top: 20, bottom: 84 } }, camera, ([east, north]) => [east, 100 - north]),
  )
  const [, top] = toPixels(camera, 10, 40)
  const [, bottom] = toPixels(camera, 10, 80)
  // Height decides: 500 - 104 - 76 leaves 320 pixels for 40 units, so 8 per unit, with edges at 58
  // and 378.
  expect([top, bottom].map(Math.round)).toEqual([20 + 38, 500 - 84 - 38])
})
