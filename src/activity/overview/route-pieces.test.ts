/*
 * Checks how a route is cut into coloured pieces, by kilometre and around a selection. `read`
 * reduces each piece to its colour and range, so weights aren't compared.
 */
import { expect, test } from 'vitest'
import { kilometrePieces, withSelection } from './route-pieces'

const pieces = [
  { span: { from: 0, to: 10 }, color: 'green', weight: 5 },
  { span: { from: 10, to: 20 }, color: 'red', weight: 8 },
  { span: { from: 20, to: 30 }, color: 'blue', weight: 5 },
]
const read = (all: { span: { from: number; to: number }; color?: string }[]) =>
  all.map(({ span, color }) => `${color} ${span.from}–${span.to}`)

// The selected piece comes last in the list. Selecting 12–18 cuts the red piece in three, and its
// ends 10–12 and 18–20 stay in place.
test.each([
  [{ from: 10, to: 20 }, ['green 0–10', 'blue 20–30', 'red 10–20']],
  [{ from: 12, to: 18 }, ['green 0–10', 'red 10–12', 'red 18–20', 'blue 20–30', 'red 12–18']],
  [{ from: 0, to: 30 }, ['red 0–30']],
])('the selected part of a route becomes one piece, and the rest keeps its colours', (selected, expected) => {
  expect(read(withSelection(pieces, selected))).toEqual(expected)
})

test('the route is drawn from the first sample to the last, including those outside all full kilometres', () => {
  const splits = [
    { km: 1, seconds: 300, fromIndex: 3, toIndex: 40 },
    { km: 2, seconds: 240, fromIndex: 40, toIndex: 75 },
  ]
  const profile = { lt2_pace_sec_per_km: 250 }
  // The first kilometre starts at sample 3, but its piece reaches back to 0. Samples 75–90 belong
  // to no split and get no colour.
  expect(read(kilometrePieces(splits, 90, profile))).toEqual([
    'var(--intensity-aerobic) 0–40',
    'var(--intensity-critical) 40–75',
    'undefined 75–90',
  ])
  expect(read(kilometrePieces([], 90, profile))).toEqual(['undefined 0–90'])
})
