/*
 * Checks the ruler of `paceScale` with closed, open, missing and very narrow bands.
 */
import { expect, test } from 'vitest'
import { paceScale } from './pace-scale'

test('the bar of a pace band with an open end reaches a little beyond the others, and a band without a pace has no bar', () => {
  const bars = paceScale([
    { slow: 320, fast: 300 },
    { slow: 250, fast: null },
    { slow: null, fast: null },
    { slow: 300, fast: 299 },
  ])
  // The ruler runs from 320 to 240, as the open end adds 10 seconds to 250. The last band would be
  // 1.25 wide and is widened to 2.
  expect(bars).toEqual([{ left: 0, width: 25 }, { left: 87.5, width: 12.5 }, null, { left: 25, width: 2 }])
})
