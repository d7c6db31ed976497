/*
 * Checks the chart of weeks and the figures beside it on hand-made weeks, without a page or a
 * service. The helpers build weeks from a distance alone, and every test passes the planned rest
 * separately, as both functions expect. The last week in a list counts as this week.
 */
import { describe, expect, it } from 'vitest'
import { weekChart } from './week-chart'
import { weekFigures } from './week-figures'
import type { WeekBucket } from '@/training/load/training-weeks'

/**
 * Five minutes for each kilometre, all aerobic, so 52 km is 260 minutes or 4 小时 20 分. All weeks
 * may share the same dates, because the chart labels them by position. `more` overrides single
 * fields.
 */
const week = (km: number, more: Partial<WeekBucket> = {}): WeekBucket => ({
  start: '2026-12-21',
  end: '2026-12-27',
  km,
  minutes: km * 5,
  load: 0,
  daysTrained: 0,
  kmBy: { aerobic: km },
  minBy: { aerobic: km * 5 },
  ratio: null,
  hasUnknown: false,
  knownDays: 7,
  ...more,
})
const nothing = { km: 0, minutes: 0, load: 0, daysTrained: 0, kmBy: {}, minBy: {} }
const weeksOf = (...kms: number[]) => kms.map((km) => week(km))

describe('the chart of weeks', () => {
  // The rows cover the edges: without training the axis still reaches 1 and nothing is marked;
  // 120.4 loses its decimal from 100 upwards; two equal weeks get one mark, since the lowest must
  // be below the highest.
  it.each([
    { kms: Array(12).fill(0), metric: 'km', axis: ['0', '1'], marks: [] },
    {
      kms: [40, 52.6, 52.6],
      metric: 'km',
      axis: ['0', '20', '40', '60'],
      marks: ['最多 52.6 公里', '最少 40.0 公里'],
    },
    { kms: [0, 120.4], metric: 'km', axis: ['0', '50', '100', '150'], marks: ['最多 120 公里'] },
    {
      kms: [11, 52],
      metric: 'minutes',
      axis: ['0h', '2h', '4h', '6h'],
      marks: ['最多 4 小时 20 分', '最少 55 分'],
    },
    { kms: [30, 30], metric: 'km', axis: ['0', '10', '20', '30'], marks: ['最多 30.0 公里'] },
  ] as const)(
    'has round numbers on its axis, and marks the highest and the lowest week with training: $kms in $metric',
    ({ kms, metric, axis, marks }) => {
      const chart = weekChart(weeksOf(...kms), nothing, metric, 700)
      expect(chart.grid.map(({ text }) => text)).toEqual(axis)
      expect(chart.marks.map(({ text }) => text)).toEqual(marks)
    },
  )

  // Twelve columns at 320 pixels are about 22.7 wide and count as narrow, at 700 about 54.3. When
  // narrow, only weeks 8, 4 and 0 back keep a label, and 52.6 is shortened to 53.
  it('has fewer and shorter labels if it is narrow', () => {
    const labels = (width: number) =>
      weekChart(weeksOf(...Array(12).fill(52.6)), nothing, 'km', width).bars.map(
        ({ label, value }) => label && `${label} ${value}`,
      )
    expect(labels(320).filter(Boolean)).toEqual(['8周前 53', '4周前 53', '本周 53'])
    expect(labels(700).slice(-2)).toEqual(['1周前 52.6', '本周 52.6'])
  })

  // The input names the interval part first, yet the aerobic part must come out first. On a scale
  // up to 100, 75 km ends at 274 − 0.75 × 204 = 121, and one pixel is taken off each height as a
  // gap.
  it('stacks the intensities, the easiest at the bottom', () => {
    const [bar] = weekChart([week(100, { kmBy: { interval: 25, aerobic: 75 } })], nothing, 'km', 320).bars
    expect(bar!.blocks).toEqual([
      { purpose: 'aerobic', y: 121, height: 152 },
      { purpose: 'interval', y: 70, height: 50 },
    ])
  })

  it('stacks what is still planned on top of this week’s bar, and never marks this week as the lowest', () => {
    const rest = { ...nothing, km: 30, kmBy: { threshold: 10, aerobic: 20 } }
    const { bars, marks } = weekChart(weeksOf(50, 20), rest, 'km', 700)
    expect(bars.map(({ planned }) => planned.map(({ purpose }) => purpose))).toEqual([
      [],
      ['aerobic', 'threshold'],
    ])
    // 20 km done and 30 km planned reach as high as the 50 km of the week before. The comparison
    // is approximate because the parts are added up as floating-point numbers.
    expect(bars[1]!.planned.at(-1)!.y).toBeCloseTo(bars[0]!.blocks[0]!.y)
    expect(marks.map(({ text }) => text)).toEqual(['最多 50.0 公里'])
  })
})

// The third week has no known days, so it is left out of both mean and course: (30 + 50) / 2 = 40
// over 2 weeks.
it('the figures compare this week with the known weeks before it, and show a dash until a day of this week is summed up', () => {
  const before = [week(30), week(50), week(0, { knownDays: 0 })]
  const distance = (thisWeek: WeekBucket) => weekFigures([...before, thisWeek], nothing)[0]
  expect(distance(week(20.44))).toMatchObject({ value: '20.4', mean: '2 周均 40.0', course: [30, 50, 20.44] })
  // 20 km done plus 25 km planned give 45, which also replaces this week's point in the course.
  expect(weekFigures([...before, week(20)], { ...nothing, km: 25 })[0]).toMatchObject({
    planned: '45.0',
    course: [30, 50, 45],
  })
  expect(distance(week(0, { knownDays: 0 }))).toMatchObject({
    value: '–',
    mean: '2 周均 40.0',
    course: [30, 50],
  })
})
