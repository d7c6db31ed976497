/** The choices in the profile, with their names */

interface Option {
  value: string
  label: string
}

export const THRESHOLD_SOURCES: readonly Option[] = [
  { value: '', label: '未说明 / 自己填写' },
  { value: 'garmin_estimated', label: '佳明估算' },
  { value: 'coros_estimated', label: '高驰估算' },
  { value: 'huawei_estimated', label: '华为运动健康估算' },
  { value: 'self_test', label: '自测（连续跑测试）' },
  { value: 'lab_test', label: '实验室或正式分级测试' },
  { value: 'athlete_stated', label: '聊天里自己报的' },
  { value: 'coach_estimated', label: 'Orv教练按训练记录估的' },
]

export const THRESHOLD_KINDS: readonly Option[] = [
  { value: 'unknown', label: '未说明（默认）' },
  { value: 'lt1', label: '有氧阈值 / 第一拐点' },
  { value: 'lt2', label: '高乳酸阈值 / 第二拐点' },
]

export const WATCH_BRANDS: readonly Option[] = [
  { value: '', label: '未填写' },
  { value: 'coros', label: '高驰 Coros' },
  { value: 'garmin', label: '佳明 Garmin' },
  { value: 'huawei', label: '华为运动健康' },
  { value: 'other_or_none', label: '其他/无' },
]

/** The brand of the runner's watch, guessed from the services that import training; empty without any */
export function watchBrandOf(providers: readonly string[]): string {
  const brands = providers.map((provider) => provider.toLowerCase())
  const known = WATCH_BRANDS.find(({ value }) => brands.includes(value))
  return known?.value ?? (brands.length ? 'other_or_none' : '')
}

export const LSD_TRAINING: readonly Option[] = [
  { value: '', label: '未填写' },
  { value: 'yes', label: '是' },
  { value: 'no', label: '否' },
]

export const LSD_STRATEGIES: readonly Option[] = [
  { value: 'steady_lsd', label: '纯 LSD' },
  { value: 'progressive', label: '渐进式' },
  { value: 'mixed_marathon_pace', label: '混合节奏' },
  { value: 'hilly', label: '大起伏跑/跑坡' },
]

export const labelOf = (options: readonly Option[], value: string) =>
  options.find((option) => option.value === value)?.label

/** Adds the value, or removes it if it was chosen. The list keeps the order in which its values were chosen. */
export const toggleValue = (chosen: readonly string[], value: string) =>
  chosen.includes(value) ? chosen.filter((one) => one !== value) : [...chosen, value]
