/*
 * Checks the exact text of a small CSV table, from its header to the last row.
 */
import { expect, test } from 'vitest'
import { csvOf } from './table.ts'

test('an exported table has numbers with up to six decimal places, and an empty cell for each missing value', () => {
  const columns = [
    ['at', '时间'],
    ['value', '数值'],
    ['more', '更多'],
  ] as const
  const values = [0, 7, 10, 1234, 0.5, 9.999999, 12.04, 117.420001, -30.86, -0.000001, null]
  const table = csvOf(
    columns,
    values.map((value) => ({ at: '2026-12-25T00:00:00.000Z', value })),
  )
  // No row has a `more` field, so every line ends with a comma, and the null value gives two in a
  // row.
  expect(new TextDecoder().decode(table).split('\n')).toEqual([
    '时间,数值,更多',
    ...values.map(
      (value) => `2026-12-25T00:00:00.000Z,${value === -0.000001 ? '-0.000001' : (value ?? '')},`,
    ),
  ])
})
