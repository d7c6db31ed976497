/*
 * Checks one gap rule against every whole lane width in a range of 1100 pixels, collecting the
 * failures so that they are all reported.
 */
import { expect, test } from 'vitest'
import { gapWithPeek } from './lane-gap'

test.each([
  ['phone', 108.75, 300],
  ['phone with large type', 137.75, 340],
  ['tablet', 123.75, 560],
  ['tablet with large type', 156.75, 560],
])('on every %s, a tile of %s px is partly visible at the edge', (_, tile, narrowest) => {
  const tooLittle = Array.from({ length: 1100 }, (_, index) => narrowest + index).filter((lane) => {
    const seen = lane % (tile + gapWithPeek(lane, tile))
    return seen < 0.1 * tile || seen > 0.9 * tile
  })
  expect(tooLittle).toEqual([])
})
