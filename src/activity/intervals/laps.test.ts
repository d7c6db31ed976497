/*
 * Checks the figures behind the lap table without rendering it: which columns exist, their
 * extremes, the facts of one lap, the limit for notable climbing, and where the box with a lap's
 * details goes. Most of the column tests share three sample laps and vary the options.
 */
import { expect, test } from 'vitest'
import type { LapRecord } from '@/training/zones/segmentation'
import { columnExtremes, hasNotableElevation, lapColumns, lapFacts } from './lap-columns'
import { popupStyleBeside } from './place-beside'

const lap = (metres: number, seconds: number, changes: Partial<LapRecord> = {}): LapRecord => ({
  segmentationRevision: 'r1',
  segmentIds: [],
  totalDistanceMeters: metres,
  totalTimerTimeSeconds: seconds,
  ...changes,
})
/**
 * Only the first lap has a heart rate, and the two known cadences are equal, so neither column has
 * extremes. The last two laps have the same pace, 290 s/km, so the first of them counts as the
 * lowest.
 */
const laps = [
  lap(1000, 300, { avgHeartRate: 150, originalDistanceMeters: 1030 }),
  lap(1000, 290, { avgCadence: 90 }),
  lap(500, 145, { avgCadence: 90 }),
]
const sources = { laps, isRide: false, cadence: { label: '步频', unit: 'spm', multiplier: 2 } as const }

test('the lap table has a column for everything that was measured, with its highest and lowest value if they differ', () => {
  const columns = lapColumns({ ...sources, equivalentPaceOf: null })
  expect(columns.map((column) => [column.label, columnExtremes(column)])).toEqual([
    ['距离', { most: 0, least: 2 }],
    ['时间', { most: 0, least: 2 }],
    ['配速', { most: 0, least: 1 }],
    ['心率', null],
    ['步频', null],
  ])
  // The watch's own distance comes second, right after the corrected one; cadence is absent
  // because this lap has none.
  expect(lapFacts(laps[0]!, 0, columns).map(({ label, value }) => `${label} ${value}`)).toEqual([
    '距离 1.00',
    '手表原记 1.03',
    '时间 5:00',
    '配速 5:00',
    '心率 150',
  ])
})

test('a lap spent standing has no cadence, even if the watch went on recording one', () => {
  // No distance, so the recorded 94 is dropped, while the moving lap shows 90 × 2 = 180.
  const standing = lap(0, 90, { avgCadence: 94 })
  const columns = lapColumns({ ...sources, laps: [laps[1]!, standing], equivalentPaceOf: null })
  expect(columns.find(({ key }) => key === 'cadence')!.values).toEqual([180, null])
})

test('rides have a column for the speed, and the column for the grade-adjusted pace stays even if it is empty', () => {
  const ride = lapColumns({ ...sources, isRide: true, equivalentPaceOf: null })
  // The first lap takes 300 s/km, and 3600 / 300 = 12 km/h.
  expect(ride.find(({ key }) => key === 'speed')!.values[0]).toBeCloseTo(12)
  const hilly = lapColumns({ ...sources, equivalentPaceOf: () => null })
  expect(hilly.map(({ key }) => key)).toContain('equivalentPace')
})

// Over 10 km the limit is 100 m: 60 + 40 only reaches it, 61 + 40 passes it.
test.each([
  ['isn’t notable if it comes to one metre in a hundred', { up: 60, down: 40 }, false],
  ['is notable if it comes to more than one metre in a hundred', { up: 61, down: 40 }, true],
  ['isn’t notable if the descent is unknown', { up: 400, down: null }, false],
])('climbing and descending %s', (_, { up, down }, matters) => {
  const trainResult = {
    id: 1,
    userId: 1,
    date: '',
    totalElevationGainMeters: up,
    totalElevationLossMeters: down,
  }
  expect(hasNotableElevation({ trainResult, summary: { distance: 10 } })).toBe(matters)
})

// On a screen 800 high, rows whose top is below 440 get the box above them: 800 − 600 + 6 = 206
// from the bottom. In the second case the left edge moves from 300 to 375 − 224 − 8 = 143; in the
// third the width shrinks to 200 − 2 × 8 = 184.
test.each([
  [
    'above a row that is low on the screen',
    { left: 20, top: 600, bottom: 640 },
    { width: 375, height: 800 },
    { width: '224px', left: '20px', bottom: '206px' },
  ],
  [
    'below a row that is high on the screen, and further left if there is no room',
    { left: 300, top: 100, bottom: 140 },
    { width: 375, height: 800 },
    { width: '224px', left: '143px', top: '146px' },
  ],
  [
    'narrower on a tiny screen',
    { left: 0, top: 100, bottom: 140 },
    { width: 200, height: 800 },
    { width: '184px', left: '8px', top: '146px' },
  ],
])('the details of a lap are shown %s', (_, row, screen, position) => {
  expect(popupStyleBeside(row, screen)).toEqual(position)
})
