/*
 * Checks the path from a raw chart record to what is drawn: panels with their scales and averages,
 * fit lines, the weekly average, the opacity of dots and the written values. The charts go through
 * `readChart` first, so these tests depend on its parsing as well. Expected numbers are in the
 * unit that is drawn, which for speeds is seconds per kilometre.
 */
import { expect, test } from 'vitest'
import { readChart } from './chart'
import { formatAxisTick, formatMetricValue, metricFormat, type MetricFormat } from './formats'
import { fitLinesOf, panelsOf, pointOpacityOf, weekAverage } from './panels'

/**
 * Counts from 0 for the first of the month, so an index up to 30 gives a real date.
 */
const day = (index: number) => `2026-12-${String(index + 1).padStart(2, '0')}`
const daily = (values: (object | null)[], more: object = {}) =>
  readChart({ series: values.map((given, index) => ({ date: day(index), values: given })), ...more }, 0)

test('a day without a value is a gap in the line', () => {
  const chart = daily([{ avgBpm: 150 }, {}, { avgBpm: null }, { avgBpm: '' }, { avgBpm: '152' }], {
    yFields: ['avgBpm'],
  })
  // Days without a value keep their place on the x axis with null, so the line breaks there
  // instead of joining its neighbours. Numbers written as text are read as numbers.
  expect(panelsOf(chart)[0]!.series[0]!.points).toEqual([
    [0, 150],
    [1, null],
    [2, null],
    [3, null],
    [4, 152],
  ])
})

test('each unit has a panel of its own, and faster paces are drawn higher', () => {
  const values = [
    { avgPaceSecPerKm: 290, avgBpm: 150, maxBpm: 171 },
    { avgPaceSecPerKm: 320, avgBpm: 148 },
  ]
  const chart = daily(values, {
    yFields: ['avgPaceSecPerKm', 'avgBpm', 'maxBpm'],
    yAxisFormat: 'pace_sec_per_km',
  })
  const [paces, beats, ...others] = panelsOf(chart)
  // `low` is the value at the bottom edge. A slower pace is a larger number, so the scale runs
  // backwards.
  expect(paces!.scale.low).toBeGreaterThan(paces!.scale.high)
  expect(beats!.series.map(({ label }) => label)).toEqual(['平均心率', '最高心率'])
  expect(others).toEqual([])
})

test('speeds are drawn as paces, and standing still doesn’t flatten the line', () => {
  const speeds = [3.7, 3.6, 0, 0.1, 3.8].map((enhancedSpeed) => ({ enhancedSpeed }))
  const [panel] = panelsOf(daily(speeds, { yFields: ['enhancedSpeed'] }))
  // Standing still has no pace and gives NaN, which sets it apart from the null of a day without a
  // value.
  expect(panel!.series[0]!.points[2]![1]).toBeNaN()
  // 0.1 m/s would be 10,000 s per kilometre. The scale stays near the real running, where the
  // fastest value is 1000 / 3.8 = 263 s.
  expect(panel!.scale.low).toBeLessThan(700)
  expect(panel!.scale.high).toBeLessThan(265)
})

test('the limits of a speed axis are speeds, too: from 2.5 to 5 m/s is from 6:40 to 3:20', () => {
  const speeds = [3.7, 3.6, 3.8].map((enhancedSpeed) => ({ enhancedSpeed }))
  const scaleWith = (limits: object) =>
    panelsOf(daily(speeds, { yFields: ['enhancedSpeed'], axes: [{ id: 'speed', ...limits }] }))[0]!.scale
  // The limits swap sides when they are converted: the smallest speed, 1000 / 2.5 = 400 s, is at
  // the bottom and the largest, 1000 / 5 = 200 s, at the top.
  expect(scaleWith({ min: 2.5, max: 5 })).toMatchObject({ low: 400, high: 200 })
  // 0 m/s would be an endless pace.
  expect(scaleWith({ min: 0, max: 5 })).toMatchObject({ high: 200 })
  expect(scaleWith({ min: 0, max: 5 }).low).toBeLessThan(400)
})

test('the average pace of a run is calculated from its speeds, including the time that the runner stood still', () => {
  // 5 minutes at 4:10/km and 5 at 8:20/km are 1.8 km in 10 minutes.
  const speeds = [4, 4, 2, 2].map((enhancedSpeed) => ({ enhancedSpeed }))
  const meanOf = (values: object[]) =>
    panelsOf(daily(values, { yFields: ['enhancedSpeed'] }))[0]!.series[0]!.mean
  // The mean speed is 3 m/s, so 333 s. Averaging the paces 250, 250, 500 and 500 would give 375 s.
  // With the pause added, it is 12 / 5 = 2.4 m/s; with nothing but pauses there is no pace at all.
  expect(meanOf(speeds)).toBeCloseTo(1000 / 3, 5)
  expect(meanOf([...speeds, { enhancedSpeed: 0 }])).toBeCloseTo(1000 / 2.4, 5)
  expect(meanOf(speeds.map(() => ({ enhancedSpeed: 0 })))).toBeNull()
})

test('a fit line isn’t drawn if it is incomplete or reaches far beyond the points', () => {
  const line = (x1: number) => ({ kind: 'fit_line', x1, y1: 150, x2: 400, y2: 140 })
  const chart = readChart(
    {
      xField: 'paceSecPerKm',
      series: [300, 400].map((paceSecPerKm) => ({ values: { paceSecPerKm } })),
      annotations: [line(289), line(290), { ...line(300), y1: null }],
    },
    0,
  )
  // The points reach from 300 to 400. A line that starts 10 before them is kept, one that starts
  // 11 before them isn't, and the third lacks an end. The result refers to the annotation by its
  // position in the list.
  expect(fitLinesOf(chart).map(({ annotation }) => annotation)).toEqual([1])
})

test('the weekly average counts days without training as zero, and is only drawn for ten or more daily bars', () => {
  const ten = Array.from({ length: 10 }, (_, index) => ({ distanceKm: index % 2 ? 7 : null }))
  const more = { chartType: 'bar', yFields: ['distanceKm'] }
  // Days with an odd index have 7 km. The week up to day 8 holds three of them, 21 / 7 = 3, and
  // the week up to day 9 holds four, 28 / 7 = 4.
  expect(weekAverage(daily(ten, more))?.slice(-2)).toEqual([
    [8, 3],
    [9, 4],
  ])
  expect(weekAverage(daily(ten.slice(1), more))).toBeNull()
  expect(weekAverage(daily(ten, { ...more, chartType: 'line' }))).toBeNull()
})

test('newer dots are more opaque', () => {
  const chart = daily([{}, {}, {}])
  // Even steps from 0.28 to 1: the middle one is 0.28 + 0.72 / 2 = 0.64.
  expect(chart.points.map(pointOpacityOf(chart))).toEqual([0.28, 0.64, 1])
})

test.each<[string, string, MetricFormat]>([
  ['paceSecPerKm', '', 'pace_sec_per_km'],
  ['enhancedSpeed', 'km_per_hour', 'meters_per_second'],
  ['maxElevationMeters', '', 'meters'],
  ['own', 'bpm', 'bpm'],
  ['own', 'spm', 'number'],
])('the field %s with the axis format "%s" is shown in the format %s', (key, axis, format) => {
  expect(metricFormat(key, axis)).toBe(format)
})

test.each<[MetricFormat, number, string, string]>([
  ['pace_sec_per_km', 270.3, '4:30', '4:30/公里'],
  ['meters_per_second', 3.7, '4:30', '4:30/公里'],
  ['meters_per_second', 0, '', '—'],
  ['km', 9.96, '10.0', '9.96 公里'],
  ['km', 12.34, '12', '12.3 公里'],
  ['seconds', 59.6, '60', '1 分 0 秒'],
  ['number', 1.25, '1', '1.3'],
])('in the format %s, %d is written "%s" on the axis and "%s" in a text', (format, value, tick, text) => {
  expect([formatAxisTick(value, format), formatMetricValue(value, format)]).toEqual([tick, text])
})
