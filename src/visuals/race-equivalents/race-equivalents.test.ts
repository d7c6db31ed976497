/*
 * Checks with one mixed record how races are sorted, how model times merge and how bar widths
 * follow pace, then the width when just one pace is known.
 */
import { expect, test } from 'vitest'
import { equivalentRaces } from './race-equivalents'

test('races are sorted by distance, each with a range if two models predict different times', () => {
  const races = equivalentRaces({
    input: { distance: '10公里', time: '45:00', pace: '4:30/km' },
    equivalents: [
      {
        distance: '全马',
        daniels: '3:27:10',
        riegel: '',
        danielsPace: '4:55/km',
        reliability: '上限，外推值',
      },
      { distance: '半马', daniels: '1:39:20', riegel: '1:39:05', reliability: '可靠' },
      { distance: '5 公里', daniels: '21:40', riegel: '21:40', danielsPace: '4:20/km' },
      { distance: '3公里', daniels: 'unknown' },
    ],
  })
  // Known paces run from 260 to 295 seconds, so 270 gives 35 + 65 × 10 / 35 ≈ 54. Races without a
  // pace get 0.
  expect(
    races.map(({ label, time, reliability, width }) => [label, time, reliability, Math.round(width)]),
  ).toEqual([
    ['3公里', '—', '', 0],
    ['5 公里', '21:40', '', 35],
    ['10公里', '45:00', '', 54],
    ['半马', '1:39:05–1:39:20', '可靠', 0],
    ['全马', '3:27:10', '仅作上限', 100],
  ])
  // With a single pace, fastest equals slowest, and the division by their difference is skipped.
  expect(equivalentRaces({ input: { distance: '5公里', time: '20:00', pace: '4:00' } })[0]?.width).toBe(100)
})
