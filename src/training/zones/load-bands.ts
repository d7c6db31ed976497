import type { LoadsByBand } from '@/lib/api/schedule'
import { positiveNumberOrNull, sumOf } from '@/lib/checks'
import type { IntensityClass } from './anchors'

/** The five intensities into which the service divides training load, from easy to hard */
export const LOAD_BANDS = [
  { key: 'aerobic', label: '有氧基础', field: 'aerobicBaseLoad', ratioKey: 'aerobic_base_load' },
  { key: 'threshold', label: '阈值', field: 'thresholdLoad', ratioKey: 'threshold_load' },
  { key: 'interval', label: '最大摄氧量强度', field: 'severeDomainLoad', ratioKey: 'severe_domain_load' },
  { key: 'speed', label: '重复跑', field: 'speedActivationLoad', ratioKey: 'speed_activation_load' },
  {
    key: 'sprint',
    label: '冲刺或激活',
    field: 'sprintNeuromuscularLoad',
    ratioKey: 'sprint_neuromuscular_load',
  },
] as const satisfies readonly {
  key: IntensityClass
  label: string
  field: keyof LoadsByBand
  ratioKey: string
}[]

export type LoadBand = (typeof LOAD_BANDS)[number]['key']

/** In the order of `LOAD_BANDS`; null if no band has any load */
export function bandLoadsOf(loads: LoadsByBand): number[] | null {
  const bands = LOAD_BANDS.map(({ field }) => positiveNumberOrNull(loads[field]) ?? 0)
  return sumOf(bands) > 0 ? bands : null
}

const MAX_BANDS = 3

/** An activity's main intensities, up to three, from easy to hard. Their shares add up to 1. */
export function intensityMix(loads: LoadsByBand | null | undefined): { key: LoadBand; share: number }[] {
  const bands = LOAD_BANDS.flatMap(({ key, field }) => {
    const load = positiveNumberOrNull(loads?.[field])
    return load ? { key, load } : []
  })
  const kept = [...bands].sort((a, b) => b.load - a.load).slice(0, MAX_BANDS)
  const total = sumOf(kept.map(({ load }) => load))
  return bands.filter((band) => kept.includes(band)).map(({ key, load }) => ({ key, share: load / total }))
}
