/*
 * Chooses the wording of the best-time prompt from the state of the runner's threshold and from
 * how many runs were searched.
 */
import type { PaceAnchorPrompt } from '@/lib/api/profile'
import type { ThresholdState } from '@/training/zones/anchors'

/** Texts about recorded best times that the profile doesn't have yet */

const WEAK_ANCHORS: Record<string, string> = {
  no_steady_aerobic: '档案尚未补充个人成绩参照',
  stale_reference: '近期计时参照偏旧，可确认过往全力跑',
}

export function anchorHeadline(state: ThresholdState | null): string {
  if (!state?.hasAnchor) return '当前配速基准尚未建立'
  // A missing or unlisted gap type gets the general text.
  return WEAK_ANCHORS[state.evidenceGapType ?? ''] ?? '当前把握带偏宽，可确认过往全力跑'
}

export const anchorIntroduction = (state: ThresholdState | null): string =>
  state?.hasAnchor
    ? '以下为历史记录中检出的候选成绩，确认写入档案后可收窄把握带'
    : '以下为历史记录中检出的候选成绩，确认后将写入档案作为配速基准参照'

export function nothingFoundText({ scannedActivityCount = 0, windowDays = 0 }: PaceAnchorPrompt): string {
  if (scannedActivityCount <= 0) return '暂无跑步记录，如有个人成绩可在下方补充'
  // 90 days become 3 months; fewer than 15 round to 0, and the period is then left out.
  const months = Math.round(windowDays / 30)
  const since = months > 0 ? ` ${months} 个月` : ''
  return `近${since} ${scannedActivityCount} 次跑步未检出可直接确认的候选记录，如有个人成绩可在下方补充`
}
