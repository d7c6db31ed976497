/*
 * Checks how pace bands become texts and bars, and what is shown when no band can be used.
 */
import { expect, test } from 'vitest'
import { zoneRows } from './zones'

const rowsOf = (...paceBands: object[]) =>
  zoneRows({ paceBands }).map(({ pace, bar }) => [
    pace,
    bar && [bar.left, bar.left + bar.width].map(Math.round),
  ])

// The paces run from 260 to 360 with a margin of 10, so 360 lies at 10 / 120, or 8 %. The nameless
// band is dropped before it can stretch the scale.
test('each band is drawn from its slow to its fast pace, or to the end of the scale if one of them is missing', () => {
  expect(
    rowsOf(
      { name: '恢复强度', slow: 360 },
      { name: '有氧基础', slow: 360, fast: 300 },
      { name: '冲刺', fast: 260 },
      { fast: 100 },
    ),
  ).toEqual([
    ['慢于 6:00/公里', [0, 8]],
    ['6:00–5:00/公里', [8, 58]],
    ['快于 4:20/公里', [92, 100]],
  ])
  expect(rowsOf({ name: '阈值', fast: 300.2, slow: 299.8 })).toEqual([['5:00/公里', expect.any(Array)]])
})

// A band without a name doesn't count as the runner's own.
test('without the runner’s own paces the zones still say what they are good for', () => {
  const rows = zoneRows({ paceBands: [{ slow: 300 }] })
  expect(rows).toHaveLength(7)
  expect(rows[2]).toMatchObject({
    name: '阈值强度',
    use: '节奏跑、阈值课',
    color: '--intensity-threshold',
    pace: '',
  })
  expect(rows.some(({ bar }) => bar)).toBe(false)
})
