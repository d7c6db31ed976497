import type { LapCorrectionMode } from '@/lib/api/corrections'
import type { ErrorTexts } from '@/lib/requests/errors'

/** Shown if the laps have changed since they were read */
export const LAPS_CHANGED_TEXT = '分段已更新，请刷新重选'

const COMMON: ErrorTexts = {
  'lap-correction-stale': LAPS_CHANGED_TEXT,
  'distance-correction-mode-conflict': '请先重置当前校正再切换',
  'total-distance-no-baseline': '无原始距离可校正',
  'total-distance-unacknowledged': '请先勾选确认真实总距离',
  'lap-correction-warnings-unacknowledged': '偏差超 5% 的分段未确认',
  '*': '校正失败，稍后重试',
}

/** Why a correction of the total distance or of laps was refused */
export const LAP_ERROR_TEXTS: Record<LapCorrectionMode, ErrorTexts> = {
  TOTAL: {
    ...COMMON,
    'lap-correction-invalid-spec': '总距离须为 100–1000000 m',
    'lap-correction-nothing-to-correct': '总距离未变化',
  },
  SEGMENTS: {
    ...COMMON,
    'lap-correction-invalid-spec': '单段偏差超 ±10%，请核对距离或恢复原样',
    'lap-correction-nothing-to-correct': '所选分段无需修改',
  },
}
