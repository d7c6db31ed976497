/*
 * Turns the repetitions of an interval workout into the options of a bar chart in which a faster
 * repetition has a higher bar. Paces become speeds first, and the hidden value axis is fitted
 * closely around them, while the tooltip and the bar labels go back to the pace itself. Bars are
 * matched by their index in `bars`, but the chosen one by its `ordinal`.
 */
import { barGradient, chartAnimation, type ChartInk, type ChartOption } from '@/charts'
import { formatClock } from '@/lib/durations'
import type { IntensityClass } from '@/training/zones/anchors'
import { positiveNumberOrNull } from '@/lib/checks'
import { boundsOf, type Bounds } from './axis-range'

/** One repetition of an interval workout */
export interface RepPaceBar {
  /** From 1 */
  ordinal: number
  paceSecPerKm: number | null
  distanceM: number
  durationS: number
  avgHeartRate: number | null
  zoneLabel: string
  intensity: IntensityClass
  /** The laps of the watch that it is made of */
  lapCount: number
}

/**
 * Metres per second: a pace of 240 s/km gives 1000 / 240 ≈ 4.17. Null passes through, so a
 * repetition without a usable pace has no speed.
 */
const speedOf = ({ paceSecPerKm }: RepPaceBar): number | null => {
  const pace = positiveNumberOrNull(paceSecPerKm)
  return pace && 1000 / pace
}

/** Close around the speeds, so that small differences stand out and the slowest bar still stands. */
export function repSpeedBounds(bars: readonly RepPaceBar[]): Bounds {
  // The empty array makes `flatMap` drop a repetition without a speed.
  const speeds = bars.flatMap((bar) => speedOf(bar) ?? [])
  const { min, max } = speeds.length ? boundsOf(speeds) : { min: 1, max: 1 }
  // At least 3 % of the top speed, or equal repetitions would leave hardly any range to draw in.
  // For 240 and 250 s/km, the speeds 4.17 and 4.00 give a span of 0.167 and a margin of 0.058, so
  // the axis runs from 3.94 to 4.20.
  const span = Math.max(max - min, max * 0.03)
  const margin = span * 0.35
  return { min: Math.max(0, max - span - margin), max: max + margin / 2 }
}

const STEPPED_BACK = 0.45

const distanceText = (metres: number) =>
  metres >= 1000 ? `${(metres / 1000).toFixed(2)} 公里` : `${Math.round(metres)} m`

export const repLines = (bar: RepPaceBar): string[] => [
  `第 ${bar.ordinal} 组 · ${bar.zoneLabel}`,
  ...(speedOf(bar) ? [`配速 ${formatClock(bar.paceSecPerKm)}/公里`] : []),
  ...(bar.distanceM > 0 ? [`距离 ${distanceText(bar.distanceM)}`] : []),
  ...(bar.durationS > 0 ? [`用时 ${formatClock(bar.durationS)}`] : []),
  ...(bar.avgHeartRate ? [`平均心率 ${Math.round(bar.avgHeartRate)} bpm`] : []),
  ...(bar.lapCount > 1 ? [`由 ${bar.lapCount} 个设备圈拼成`] : []),
]

/** Of more than fit beside each other, only the fastest, the slowest and the chosen one are named. */
const MOST_LABELS = 12

export function repPaceOption(
  bars: readonly RepPaceBar[],
  ink: ChartInk,
  chosen: number | null = null,
): ChartOption {
  // NaN holds the place of a missing speed, so that positions here equal the `dataIndex` of the
  // bars. Of equal extremes, `indexOf` finds the first.
  const speeds = bars.map((bar) => speedOf(bar) ?? NaN)
  const { min, max } = boundsOf(speeds)
  const extremes = [speeds.indexOf(min), speeds.indexOf(max)]
  const label = { color: ink.color('--muted-foreground'), fontSize: ink.rem(0.8) }
  return {
    ...chartAnimation(),
    grid: { left: 2, right: 2, top: 8, bottom: 2, outerBoundsMode: 'same' },
    xAxis: {
      type: 'category',
      data: bars.map(({ ordinal }) => String(ordinal)),
      axisLine: { show: false },
      axisTick: { show: false },
      axisLabel: label,
    },
    yAxis: { type: 'value', show: false, ...repSpeedBounds(bars) },
    tooltip: {
      trigger: 'axis',
      axisPointer: { type: 'shadow' },
      // There is one series, so the first point is enough, whether a single point or an array
      // arrives.
      formatter: (points) => repLines(bars[[points].flat()[0]!.dataIndex]!).join('\n'),
    },
    series: {
      type: 'bar',
      barMaxWidth: 44,
      data: bars.map((bar) => ({
        value: speedOf(bar) ?? '-',
        itemStyle: {
          color: barGradient(ink.color(`--intensity-${bar.intensity}`) || '#91918c'),
          opacity: chosen === null || chosen === bar.ordinal ? 1 : STEPPED_BACK,
        },
      })),
      itemStyle: { borderColor: ink.color('--card'), borderWidth: 2, borderRadius: [7, 7, 0, 0] },
      label: {
        ...label,
        show: true,
        position: 'top',
        formatter: ({ dataIndex }) => {
          const { ordinal, paceSecPerKm } = bars[dataIndex]!
          const isNamed = bars.length <= MOST_LABELS || extremes.includes(dataIndex) || ordinal === chosen
          return isNamed ? formatClock(positiveNumberOrNull(paceSecPerKm)) : ''
        },
      },
      emphasis: {
        focus: 'series',
        itemStyle: { shadowBlur: 12, shadowColor: 'rgba(15,23,42,0.28)', shadowOffsetY: 2 },
      },
      blur: { itemStyle: { opacity: STEPPED_BACK } },
    },
  }
}
