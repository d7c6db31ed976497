import { expect, test } from 'vitest'
import type { LoadSegment } from '@/lib/api/records'
import { energySystemSplit } from './energy-split'

const minutes = (zone: LoadSegment['zone'], count: number, more: LoadSegment = {}): LoadSegment => ({
  zone,
  durationS: count * 60,
  ...more,
})

test.each<[string, LoadSegment[], [number, number]]>([
  ['easy', [minutes('Z2', 30)], [95, 5]],
  ['half of it hard', [minutes('Z2', 30), minutes('Z5', 30)], [72.5, 27.5]],
  ['an activation is no sprint', [minutes('Z7', 10, { trainingClass: 'activation' })], [98, 2]],
  ['an unknown class', [minutes('Z5', 10, { trainingClass: 'unknown' })], [100, 0]],
  ['nothing known', [minutes(null, 10)], [0, 0]],
])('%s', (_, segments, [aerobicPct, anaerobicPct]) => {
  expect(energySystemSplit(segments)).toMatchObject({ aerobicPct, anaerobicPct })
})

test('the longest effort comes first, and time without a zone stays aside', () => {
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
