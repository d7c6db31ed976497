/*
 * Checks how a pace is matched to the runner's bands, how incomplete bands are completed, and how
 * the ruler divides its range into zones.
 */
import { expect, test } from 'vitest'
import { normalizeGoldBand, paceZoneRuler, zoneFromPaceBands, type CapabilityPaceBand } from './pace-zones'

/**
 * The bands are unsorted on purpose, one is identified by `zone` instead of `key`, and the last
 * has no paces and is ignored.
 */
const bands: CapabilityPaceBand[] = [
  { key: 'Z4', name: '临界', fast: 236, slow: 243 },
  { key: 'Z2', name: '有氧耐力', fast: 290, slow: 330 },
  { zone: 'Z3', fast: 250, slow: 280 },
  { key: 'Z7' },
]

test.each([
  [300, '有氧耐力'],
  [330.4, '有氧耐力'],
  [400, '有氧耐力'],
  [265, '阈值强度'],
  // Between two bands, and beyond the fastest one
  [285, '临界'],
  [200, '临界'],
])('a pace of %d s/km is in the zone %s, or in none if only one band has paces', (pace, label) => {
  expect(zoneFromPaceBands(pace, bands)?.label).toBe(label)
  // Only the `Z3` band still has paces after the slice, and at least two are needed.
  expect(zoneFromPaceBands(pace, bands.slice(2))).toBeNull()
})

// A missing slow end is 35 s after the fast one, and a missing or reversed fast end 30 s before
// the slow one, but not below 80.
test.each([
  [{ fast: 250 }, [250, 285]],
  [{ slow: 300 }, [270, 300]],
  [{ slow: 100 }, [80, 100]],
  [{ fast: 310, slow: 300 }, [270, 300]],
])('the band %o, incomplete or reversed, gets two valid ends', (band, ends) => {
  const { fast, slow } = normalizeGoldBand(band)!
  expect([fast, slow]).toEqual(ends)
})

test('the pace ruler of a race is completely covered by zones, the slowest first', () => {
  const paces = { csPace: 250, predPace: 262, targetPace: 252, paceBands: bands }
  const ruler = paceZoneRuler({ raceMeters: 10_000, ...paces })
  // The slowest mark is the aerobic edge at 290 and the fastest the critical edge at 236, each
  // with a margin of 8.
  expect([ruler.slow, ruler.fast]).toEqual([298, 228])
  expect(ruler.bands.map(({ label }) => label)).toEqual(['有氧耐力', '阈值强度', '临界', '最大摄氧量强度'])
  expect(ruler.bands.reduce((sum, { width }) => sum + width, 0)).toBeCloseTo(100)
  expect(paceZoneRuler({ raceMeters: 800, ...paces }).bands.map(({ key }) => key)).toEqual([
    'critical',
    'interval',
    'speed',
    'sprint',
  ])
})
