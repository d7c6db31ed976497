/*
 * Checks the pure functions that repair, change and order a page's layout. They return new states
 * and leave their input alone, so all tests can share `initial`.
 */
import { expect, test } from 'vitest'
import {
  defaultLayoutState,
  hideLayoutBlock,
  insertLayoutBlock,
  isDefaultLayout,
  mobileLayoutOrder,
  normalizeLayoutState,
  shiftLayoutBlock,
  switchLayoutColumn,
  type LayoutDefinition,
} from './layout-state'

const definition: LayoutDefinition = {
  key: 'activityLayout',
  blocks: [
    { id: 'summary', label: '概要', column: 'main', fixed: true },
    { id: 'charts', label: '图表', column: 'main' },
    { id: 'effort', label: '强度', column: 'main' },
    { id: 'map', label: '地图', column: 'side' },
    { id: 'photos', label: '照片', column: 'side' },
  ],
  mobileOrder: ['map', 'summary'],
}
const initial = defaultLayoutState(definition)

// In the third row, `effort` is missing and goes after `summary`, the nearest block before it in
// the definition that is in the same column. `summary` can't be hidden because it is fixed. In the
// fourth, the number makes all of `main` invalid, so its blocks return in default order.
test.each([
  ['nothing stored', null, initial],
  ['a list instead of a layout', ['summary'], initial],
  [
    'unknown, repeated and misplaced ids',
    {
      main: ['gone', 'map', 'summary', 'map'],
      side: ['summary', 'charts'],
      hidden: ['summary', 'charts', 'gone'],
    },
    { main: ['map', 'summary', 'effort'], side: ['charts', 'photos'], hidden: ['charts'], options: {} },
  ],
  [
    'a list that contains a number, options that are no record',
    { main: ['effort', 7], side: ['photos', 'map'], options: { charts: { days: 7 }, map: 'x' } },
    { main: initial.main, side: ['photos', 'map'], hidden: [], options: { charts: { days: 7 } } },
  ],
])('a missing or invalid layout is repaired: %s', (_, stored, expected) => {
  expect(normalizeLayoutState(definition, stored)).toEqual(expected)
})

test('blocks can be moved up or to the other column, hidden and put back; the first one can’t move further up', () => {
  expect(shiftLayoutBlock(initial, 'effort', -1).main).toEqual(['summary', 'effort', 'charts'])
  // The index would be -1, which `splice` counts from the end; it is raised to 0.
  expect(shiftLayoutBlock(initial, 'summary', -1).main).toEqual(initial.main)
  expect(switchLayoutColumn(initial, 'effort').side).toEqual(['map', 'photos', 'effort'])
  const hidden = hideLayoutBlock(initial, 'charts')
  expect(hidden.hidden).toEqual(['charts'])
  // Inserting also takes the block off the hidden list.
  const back = insertLayoutBlock(hidden, 'charts', 'main', 1)
  expect(isDefaultLayout(definition, back)).toBe(true)
})

test('narrow screens have their own order, and blocks that this order doesn’t name come last', () => {
  expect(mobileLayoutOrder(definition)).toEqual(['map', 'summary', 'charts', 'effort', 'photos'])
})
