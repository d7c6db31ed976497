/*
 * Checks which columns stay in the page as a strip of 147 columns, 7 of them visible, is moved or
 * left at rest.
 */
import { expect, test } from 'vitest'
import { addNearbyColumns, addVisibleColumns, columnsOnScreen, columnsWithinDrag } from './near-columns'

test('visible columns are added at once, those around them a few at a time, and distant ones are removed', () => {
  // In sight are columns 70 to 76, within reach 63 to 83. The old range is far away and dropped;
  // the first call then adds three on the right, up to 79.
  const sight = columnsOnScreen(70, 7, 147)
  const reach = columnsWithinDrag(70, 7, 147)
  let columns = addNearbyColumns({ first: 10, last: 30 }, sight, reach)
  expect(columns).toEqual({ first: 70, last: 79 })
  for (let frame = 0; frame < 30; frame += 1) columns = addNearbyColumns(columns, sight, reach)
  expect(columns).toEqual({ first: 63, last: 83 })
  expect(addNearbyColumns(columns, columnsOnScreen(77, 7, 147), columnsWithinDrag(77, 7, 147))).toEqual({
    first: 70,
    last: 86,
  })
})

test('moving the strip adds the columns that come into view, and keeps the previous ones only if they are near', () => {
  const step = (from: number, to: number) =>
    addVisibleColumns(
      columnsOnScreen(from, 7, 147),
      columnsOnScreen(to, 7, 147),
      columnsWithinDrag(to, 7, 147),
    )
  // Columns 70 to 76 adjoin 63 to 69 and are still within reach, so they stay.
  expect(step(70, 63)).toEqual({ first: 63, last: 76 })
  expect(step(70, 140)).toEqual({ first: 140, last: 146 })
})
