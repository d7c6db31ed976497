/*
 * Builds the rows of a runner's attributes and sorts them into a fitness group and a habit group.
 * Values come in by key, `growthAttributeRows` puts them in the order of `GROWTH_ATTRIBUTES`, and
 * `groupGrowthAttributes` lays the service's details over them. An unknown value stays null
 * throughout, so that it differs from a real 0.
 */
import type { GrowthAttributeDetails } from '@/lib/api/growth'

/** A runner's attributes, each from 0 to 100: two of fitness, two of condition and habits. */
export const GROWTH_ATTRIBUTES = [
  {
    key: 'neili',
    themed: '内力',
    plain: '近期耐力',
    axis: 'fitness',
    hint: '90 天最长单次与 12 周跑量稳定度',
  },
  { key: 'shenfa', themed: '身法', plain: '速度', axis: 'fitness', hint: '有效窗口历史最佳速度' },
  {
    key: 'tipo',
    themed: '体魄',
    plain: '恢复状态',
    axis: 'habit',
    hint: '睡眠、静息心率与 HRV（各需连续两周以上）',
  },
  {
    key: 'wuxing',
    themed: '悟性',
    plain: '记录习惯',
    axis: 'habit',
    hint: '近 30 天的复盘、笔记与反馈',
  },
] as const
type AttributeKey = (typeof GROWTH_ATTRIBUTES)[number]['key']
type Values = Partial<Record<AttributeKey, number | null>>

const FITNESS_WEIGHTS = { neili: 0.6, shenfa: 0.4 }

/** The weighted mean of the known values; null if there are none */
export function growthFitnessComposite(
  neili: number | null | undefined,
  shenfa: number | null | undefined,
  weights = FITNESS_WEIGHTS,
): number | null {
  // Only null and undefined are dropped; a value of 0 is known and lowers the mean.
  const known = [
    { value: neili, weight: weights.neili },
    { value: shenfa, weight: weights.shenfa },
  ].flatMap(({ value, weight }) => (value == null ? [] : [{ value, weight }]))
  const total = known.reduce((sum, { weight }) => sum + weight, 0)
  // Dividing by the weights in use keeps the scale: 80 alone gives 48 / 0.6 = 80. If these weights
  // add up to 0, the result is null, not a division by zero.
  return total ? Math.round(known.reduce((sum, { value, weight }) => sum + value * weight, 0) / total) : null
}

export const growthAttributeRows = (values: Values, labels: Partial<Record<AttributeKey, string>> = {}) =>
  GROWTH_ATTRIBUTES.map(({ key, plain, hint }) => ({
    key,
    hint,
    label: labels[key] ?? plain,
    value: values[key] ?? null,
  }))

export function groupGrowthAttributes(values: Values, details: GrowthAttributeDetails | null) {
  const weights = {
    neili: details?.fitnessNeiliWeight ?? FITNESS_WEIGHTS.neili,
    shenfa: details?.fitnessShenfaWeight ?? FITNESS_WEIGHTS.shenfa,
  }
  // `index` also fits `GROWTH_ATTRIBUTES`, because the rows are mapped from it in the same order.
  // Each field falls back on its own, so a detail may carry a label without a score.
  const rows = growthAttributeRows(values).map((row, index) => {
    const detail = details?.attrs?.find(({ key }) => key === row.key)
    return {
      ...row,
      label: detail?.label ?? row.label,
      value: detail?.score ?? row.value,
      axis: detail?.axis ?? GROWTH_ATTRIBUTES[index]!.axis,
      gap: detail?.gap ?? null,
      progress: detail?.progress ?? [],
    }
  })
  // The service's own score comes first. The fallback uses `values`, not the scores in `attrs`,
  // with the same weights that the note shows.
  const fitness = details?.fitnessScore ?? growthFitnessComposite(values.neili, values.shenfa, weights)
  const made = `（耐力 ×${weights.neili} + 速度 ×${weights.shenfa}）`
  // An attribute whose axis is neither `fitness` nor `habit` appears in no group.
  const itemsOf = (axis: string) => rows.filter((row) => row.axis === axis)
  return [
    {
      axis: 'fitness',
      title: '体能',
      note: `${fitness === null ? '综合体能待出分' : `综合体能 ${fitness}`}${made}`,
      items: itemsOf('fitness'),
    },
    { axis: 'habit', title: '状态 / 习惯', note: '不计入综合体能', items: itemsOf('habit') },
  ]
}
