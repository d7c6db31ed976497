/*
 * Feeds segments given in minutes through the split and checks the percentages and the totals per
 * intensity.
 */
import { expect, test } from 'vitest'
import type { LoadSegment } from '@/lib/api/records'
import { energySystemSplit } from './energy-split'

const minutes = (zone: LoadSegment['zone'], count: number, more: LoadSegment = {}): LoadSegment => ({
  zone,
  durationS: count * 60,
  ...more,
})

// Half Z2 and half Z5 gives (30 × 0.05 + 30 × 0.5) / 60 = 0.275, so 27.5 per cent. A segment
// classed as unknown is still classified time, with share 0, while one without a zone leaves
// nothing to divide by.
test.each<[string, LoadSegment[], [number, number]]>([
  ['an easy run', [minutes('Z2', 30)], [95, 5]],
  ['a run of which half was hard', [minutes('Z2', 30), minutes('Z5', 30)], [72.5, 27.5]],
  ['an activation, which is no sprint', [minutes('Z7', 10, { trainingClass: 'activation' })], [98, 2]],
  ['a segment of unknown class', [minutes('Z5', 10, { trainingClass: 'unknown' })], [100, 0]],
  ['a segment without a zone', [minutes(null, 10)], [0, 0]],
])('the aerobic and anaerobic shares of %s', (_, segments, [aerobicPct, anaerobicPct]) => {
  expect(energySystemSplit(segments)).toMatchObject({ aerobicPct, anaerobicPct })
})

// The two Z1 segments merge to 14 minutes and so overtake Z4; Z6 with no time is left out.
test('the intensity with the most time comes first, and time without a zone is counted separately', () => {
  const split = energySystemSplit([
    minutes('Z1', 5),
    minutes('Z4', 12),
    minutes(undefined, 3),
    minutes('Z1', 9),
    minutes('Z6', 0),
  ])
  expect(split.byDomain).toEqual([
    { intensity: 'recovery', durationS: 840, anaerobicShare: 0.02 },
    { intensity: 'critical', durationS: 720, anaerobicShare: 0.25 },
  ])
  expect(split).toMatchObject({ classifiedDurationS: 1560, unknownDurationS: 180 })
})
