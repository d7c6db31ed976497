/*
 * Checks how kilometre times are grouped into bars, and which pace, height and intensity the bars
 * get.
 */
import { expect, test } from 'vitest'
import { kmPaceBars } from './km-bars'

const splitsOf = (count: number, paceOf: (km: number) => number = () => 300) =>
  Array.from({ length: count }, (_, index) => ({
    km: index + 1,
    seconds: paceOf(index + 1),
    fromIndex: index,
    toIndex: index + 1,
  }))

// A bar stands for a twentieth of the kilometres, rounded up: 21 km give 2 per bar, so ten pairs
// and a last bar for kilometre 21 alone.
test.each([
  [20, 20, '第 20 公里'],
  [21, 11, '第 21 公里'],
  [45, 15, '第 43–45 公里'],
])('%d kilometres are shown as %d bars', (kms, bars, lastRange) => {
  const all = kmPaceBars(splitsOf(kms), null)
  expect(all).toHaveLength(bars)
  expect(all.at(-1)).toMatchObject({ range: lastRange, height: 100, isFastest: true })
})

test('a bar for several kilometres shows their mean pace', () => {
  // Kilometres 1 and 2 take 290 and 300 s, which gives the mean of 295; all later pairs are at
  // 330.
  const bars = kmPaceBars(
    splitsOf(22, (km) => (km <= 2 ? 280 + km * 10 : 330)),
    { lt2_pace_sec_per_km: 250 },
  )
  expect(bars[0]).toMatchObject({ pace: 295, paceText: "4'55", height: 100, intensity: 'aerobic' })
  expect(bars[1]).toMatchObject({ pace: 330, height: 30, isFastest: false, intensity: 'recovery' })
  expect(kmPaceBars([], null)).toEqual([])
})

test('a kilometre at walking pace counts as easy, not as unknown', () => {
  const [bar] = kmPaceBars(
    splitsOf(1, () => 700),
    { lt2_pace_sec_per_km: 250 },
  )
  expect(bar).toMatchObject({ intensity: 'recovery', zoneName: '恢复强度' })
})
