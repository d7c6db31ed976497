/*
 * Computes everything the week chart draws, in pixels and finished texts, and leaves the drawing
 * to its caller. The weeks and the rest planned for this week first set a rounded scale, and that
 * scale then places grid lines, stacked bars and marks alike. Weeks run from the oldest to this
 * one, which must be last, and the list must not be empty. Kilometres and minutes take the same
 * path; the metric only chooses the amounts, the axis steps and the wording.
 */
import { linearScale, roundScale, WHOLE_STEPS } from '@/charts/plot/scale'
import type { IntensityClass } from '@/training/zones/anchors'
import { PURPOSE_KEYS } from '@/training/load/training-days'
import type { AmountsByPurpose, WeekAmounts, WeekBucket } from '@/training/load/training-weeks'

/** The week chart: its geometry in pixels, and its texts. */

export type WeekMetric = 'km' | 'minutes'

const LEFT = 40
const RIGHT_MARGIN = 8
/**
 * Pixels grow downwards, so the top of the scale has the smaller number. Zero sits at `BOTTOM`.
 */
const TOP = 70
const BOTTOM = 274
const NARROW_SLOT = 44

export interface WeekBarPart {
  purpose: IntensityClass
  /**
   * The upper edge; the part extends downwards from here by `height`.
   */
  y: number
  height: number
}

export interface WeekBar {
  x: number
  width: number
  blocks: WeekBarPart[]
  /** What is still planned, on top of `blocks` */
  planned: WeekBarPart[]
  /** The text above the bar; empty for 0 */
  value: string
  /**
   * Six pixels above what is done, without regard to the planned part.
   */
  valueY: number
  /** The text under the bar; if columns are narrow, only every fourth has one */
  label: string
}

export interface WeekMark {
  /**
   * The index in the list of weeks, not the number of weeks ago.
   */
  week: number
  y: number
  text: string
}

/**
 * Minutes step by whole hours, so that the axis can divide a tick by 60: 120 becomes 2h.
 */
const STEPS: Record<WeekMetric, number[]> = {
  km: WHOLE_STEPS,
  minutes: WHOLE_STEPS.map((hours) => hours * 60),
}

/**
 * Rounds before splitting, so 59.6 minutes become 1 小时 and not 60 分. 260 gives 4 小时 20 分.
 */
function hoursAndMinutes(minutes: number): string {
  const [hours, rest] = [Math.floor(Math.round(minutes) / 60), Math.round(minutes) % 60]
  if (!hours) return `${rest} 分`
  return `${hours} 小时${rest ? ` ${rest} 分` : ''}`
}

/** 52.6 公里, or 4 小时 20 分 */
export const weekValueText = (value: number, metric: WeekMetric): string =>
  metric === 'km' ? `${value.toFixed(value >= 100 ? 0 : 1)} 公里` : hoursAndMinutes(value)

function shortValue(value: number, metric: WeekMetric, isNarrow: boolean): string {
  if (!value) return ''
  if (metric === 'minutes') return (value / 60).toFixed(isNarrow ? 0 : 1)
  return value.toFixed(isNarrow || value >= 100 ? 0 : 1)
}

export const weeksAgoText = (weeks: number): string => (weeks ? `${weeks}周前` : '本周')

/**
 * The width of one column with its gaps: (320 − 8 − 40) / 12 is about 22.7.
 */
const slotOf = (width: number, weeks: number) => (width - RIGHT_MARGIN - LEFT) / weeks

/** Whether a week's column has room for whole numbers only */
export const areWeekColumnsNarrow = (weeks: number, width: number): boolean =>
  slotOf(width, weeks) < NARROW_SLOT

export function weekChart(
  weeks: readonly WeekBucket[],
  /** What is still planned for this week, the last of `weeks` */
  remaining: WeekAmounts,
  metric: WeekMetric,
  width: number,
) {
  const slot = slotOf(width, weeks.length)
  const isNarrow = areWeekColumnsNarrow(weeks.length, width)
  const values = weeks.map((week) => week[metric])
  // Includes the planned rest, or this week's stacked bar could run off the top. The 1 keeps a
  // usable scale when nothing was trained.
  const highest = Math.max(1, ...values, values.at(-1)! + remaining[metric])
  const scale = roundScale(0, highest, STEPS[metric])
  const yOf = linearScale(0, scale.high, BOTTOM, TOP)

  const sharesOf = ({ kmBy, minBy }: WeekAmounts) => (metric === 'km' ? kmBy : minBy)
  function blocksOf(shares: AmountsByPurpose, from: number): WeekBarPart[] {
    // The running total under the next part. `blocksOf` starts it at 0 for what is done and at
    // this week's total for what is planned, which puts the plan on top.
    let below = from
    // The key order decides the stacking, so every bar has its intensities in the same sequence.
    return PURPOSE_KEYS.flatMap((purpose) => {
      const share = shares[purpose]
      if (!share) return []
      const bottom = yOf(below)
      below += share
      const y = yOf(below)
      // One pixel is left free between parts, and a tiny share still gets half a pixel.
      return { purpose, y, height: Math.max(0.5, bottom - y - 1) }
    })
  }

  // The bar takes the middle 60% of its column. Only this week, with `weeksAgo` 0, gets a planned
  // part.
  function barOf(week: WeekBucket, index: number): WeekBar {
    const weeksAgo = weeks.length - 1 - index
    return {
      x: LEFT + (index + 0.2) * slot,
      width: slot * 0.6,
      blocks: blocksOf(sharesOf(week), 0),
      planned: weeksAgo ? [] : blocksOf(sharesOf(remaining), week[metric]),
      value: shortValue(week[metric], metric, isNarrow),
      valueY: yOf(week[metric]) - 6,
      label: isNarrow && weeksAgo % 4 ? '' : weeksAgoText(weeksAgo),
    }
  }

  // If several weeks share the value, the first and so oldest one is marked.
  const markOf = (word: string, value: number): WeekMark => ({
    week: values.indexOf(value),
    y: yOf(value),
    text: `${word} ${weekValueText(value, metric)}`,
  })
  const trained = values.filter((value) => value > 0)
  // Without training this is -Infinity and `least` is Infinity, so neither mark appears. Equal
  // values give only the highest mark.
  const most = Math.max(...trained)
  /** Without this week, which isn't over */
  const least = Math.min(...values.slice(0, -1).filter((value) => value > 0))

  return {
    left: LEFT,
    right: width - RIGHT_MARGIN,
    top: TOP,
    bottom: BOTTOM,
    slot,
    grid: scale.ticks.map((value) => ({
      y: yOf(value),
      text: metric === 'km' ? `${value}` : `${value / 60}h`,
    })),
    bars: weeks.map(barOf),
    marks: [
      ...(trained.length ? [markOf('最多', most)] : []),
      ...(least < most ? [markOf('最少', least)] : []),
    ],
  }
}
