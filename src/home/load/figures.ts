import type { LoadTrendDay } from '@/lib/api/schedule'
import { finiteNumberOrNull, sumOf } from '@/lib/checks'
import { formatDecimal2, formatRoundedInteger } from '@/training/format'
import { usualLoadOf } from '@/training/load/training-days'
import { distance, quantityText, type Quantity } from '@/training/quantities'
import { LOAD_BANDS, type LoadBand } from '@/training/zones/load-bands'
import { bucketMetricValue, type Granularity, type Metric, type TrendBucket } from './buckets'
import type { halvesOf } from './half-days'

/** The figures of the chart and their texts. */

// ---- One column ----

export function quantityOf(value: number, metric: Metric): Quantity {
  if (metric === 'distance') return distance(value, 1)
  if (metric === 'duration') return { value: (value / 60).toFixed(1), unit: '小时' }
  return { value: formatRoundedInteger(value), unit: '' }
}

/** Why a column is empty; no text if there was training, or if the column lies in the future */
export function absenceText({
  dayCount,
  loadedDays,
  restDays,
  unknownDays,
  granularity,
}: TrendBucket): string {
  if (!dayCount || loadedDays) return ''
  if (!restDays || unknownDays) return '没有数据'
  return granularity === 'day' ? '休息' : '无训练记录'
}

export function metricText(bucket: TrendBucket, metric: Metric): string {
  const value = bucketMetricValue(bucket, metric)
  return value === null ? absenceText(bucket) : quantityText(quantityOf(value, metric))
}

// ---- The recent load in relation to the baseline ----

/** In percent above the baseline, negative below it */
const deltaOf = (ratio: number) => Math.round((ratio - 1) * 100)
const EVEN = 5

export function ratioDeltaText(ratio: number | null): string {
  if (ratio === null) return ''
  const delta = deltaOf(ratio)
  if (Math.abs(delta) <= EVEN) return '与基线持平'
  return delta > 0 ? `比基线高 ${delta}%` : `比基线低 ${-delta}%`
}

/** 近期比基线高 12%: one intensity on the last day of these columns, today at the latest; empty if unknown */
export function bandDeltaText(buckets: readonly TrendBucket[], wanted: LoadBand): string {
  const ratios = buckets.filter(({ last }) => last).at(-1)?.last?.axisRatios
  const { ratioKey } = LOAD_BANDS.find(({ key }) => key === wanted)!
  const text = ratioDeltaText(finiteNumberOrNull(ratios?.[ratioKey]))
  return text && `近期${text}`
}

export function ratioBadge(ratio: number | null): string {
  if (ratio === null) return ''
  const delta = deltaOf(ratio)
  if (Math.abs(delta) <= EVEN) return '持平'
  return delta > 0 ? '偏高' : '偏低'
}

const UNAVAILABLE = new Map([
  ['warming_up', '基线建立中'],
  ['insufficient_coverage', '近期数据不全，暂无比值'],
  ['baseline_too_low', '基线负荷过低，暂无比值'],
  ['no_data', '暂无数据'],
])
export function ratioUnavailableText(reason: string | null | undefined, daysRemaining = 0): string {
  if (reason === 'warming_up' && daysRemaining > 0) return `基线还需 ${daysRemaining} 天记录`
  return UNAVAILABLE.get(reason ?? '') ?? '暂不可用'
}

// ---- The figures over the chart ----

export interface WindowStat {
  label: string
  /** The glossary explains the label. */
  isTerm?: boolean
  value: string
  hint: string
  badge?: string
  /** The hint is a warning. */
  caveat?: boolean
  /** The line or column of the chart for which this is the legend */
  drawn?: 'recent' | 'baseline' | 'morning' | 'afternoon'
}

/** The recent load on a day, the usual one, and their ratio */
export function loadStats(day: LoadTrendDay | null, daysRemaining: number): WindowStat[] {
  const ratio = finiteNumberOrNull(day?.loadRatio)
  return [
    {
      label: '近期负荷',
      isTerm: true,
      value: formatRoundedInteger(day?.acuteDailyLoad7d),
      hint: '7 日均',
      drawn: 'recent',
    },
    {
      label: '基线负荷',
      isTerm: true,
      value: formatRoundedInteger(day && usualLoadOf(day)),
      hint: '长期基线',
      drawn: 'baseline',
    },
    {
      label: '负荷比',
      isTerm: true,
      value: formatDecimal2(ratio),
      badge: ratioBadge(ratio),
      hint: ratioDeltaText(ratio) || ratioUnavailableText(day?.ratioUnavailableReason, daysRemaining),
    },
  ]
}

export const halfStats = ({ morning, afternoon }: ReturnType<typeof halvesOf>): WindowStat[] =>
  [
    { label: '上午', hint: '零线上方', drawn: 'morning' as const, ...morning },
    { label: '下午及晚上', hint: '零线下方', drawn: 'afternoon' as const, ...afternoon },
  ].map(({ load, isPartial, ...stat }) => ({
    ...stat,
    value: load === null ? '未知' : load.toLocaleString('zh-CN', { maximumFractionDigits: 2 }),
    badge: load !== null && isPartial ? '部分未知' : '',
  }))

const AMOUNTS = {
  distance: { total: '总里程', unit: 'km', per: 1 },
  duration: { total: '总时长', unit: '小时', per: 60 },
}

/** For the columns in sight: the total, the average week or month, and the days with a run */
export function amountStats(
  metric: 'distance' | 'duration',
  buckets: readonly TrendBucket[],
  granularity: Granularity,
): WindowStat[] {
  const { total, unit, per } = AMOUNTS[metric]
  const amount = sumOf(buckets.map((bucket) => bucketMetricValue(bucket, metric) ?? 0)) / per
  const isMonthly = granularity === 'month'
  const sumDays = (count: 'dayCount' | 'runDays' | 'unknownDays') =>
    sumOf(buckets.map((bucket) => bucket[count]))
  const periods = isMonthly ? buckets.length : sumDays('dayCount') / 7
  const unknownDays = sumDays('unknownDays')
  const write = (value: number) => String(Number(value.toFixed(1)))
  return [
    { label: total, value: write(amount), hint: unit },
    {
      label: isMonthly ? '月均' : '周均',
      value: write(amount / Math.max(1, periods)),
      hint: `${unit} / ${isMonthly ? '月' : '周'}`,
    },
    {
      label: '跑步天数',
      value: String(sumDays('runDays')),
      hint: unknownDays ? `另有 ${unknownDays} 天无数据` : '窗口内',
      caveat: unknownDays > 0,
    },
  ]
}

/** The share of each intensity in the load, in the order of `LOAD_BANDS`; null if there is no load by intensity */
export function bandShares(buckets: readonly TrendBucket[]): number[] | null {
  const sums = LOAD_BANDS.map((_, band) => sumOf(buckets.map(({ bands }) => bands?.[band] ?? 0)))
  const total = sumOf(sums)
  return total > 0 ? sums.map((sum) => sum / total) : null
}

/** <1%, 42% */
export function shareText(share: number): string {
  const percent = Math.min(1, share) * 100
  return percent > 0 && percent < 1 ? '<1%' : `${Math.round(percent)}%`
}
