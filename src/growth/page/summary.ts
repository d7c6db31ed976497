/*
 * Turns the answers about growth into numbers and short Chinese texts for the page. The functions
 * share no state and don't call each other. Where there is nothing to show, the result is null, 0
 * or an empty string, depending on the function; only the recovery text has a general sentence to
 * fall back on.
 */
import type { GrowthProgress, GrowthSnapshot } from '@/lib/api/growth'
import { clamp, positiveNumberOrNull } from '@/lib/checks'

/** How far the runner is on the way to the next level; null if there is none */
export function levelProgressOf({ nextLevelExp, currentLevelExp, spiritPower }: GrowthProgress) {
  // For a level from 63 to 77 and 65 points, 14 are required, 2 are earned and 12 remain.
  const required = nextLevelExp - currentLevelExp
  if (required <= 0) return null
  // The clamp keeps `remaining` between 0 and `required`, even if the points lie outside the
  // level.
  const earned = clamp(spiritPower - currentLevelExp, 0, required)
  return { required, earned, remaining: required - earned }
}

/** In percent */
export const shareOfCap = (points: number | undefined, cap: number | undefined) =>
  points && cap && cap > 0 ? clamp((points / cap) * 100, 0, 100) : 0

export const restingLabel = ({ resting, restingReason }: GrowthSnapshot) =>
  resting ? (restingReason === 'injury' ? '伤病休养' : '休养中') : ''

const COMEBACKS: Record<string, { title: string; text: (days: number) => string }> = {
  thaw: { title: '冰裂了', text: (days) => `断了 ${days} 天，接着练就好` },
  breakthrough: { title: '破冰而出', text: (days) => `断了 ${days} 天，这一练把冰壳撞开了` },
}

export function comebackNotice(comeback: GrowthSnapshot['comeback']) {
  // Rounded before the check, so 0.4 days off become 0 and give no notice.
  const days = positiveNumberOrNull(Math.round(comeback?.daysOff ?? 0))
  // A stage without an entry above gives undefined, and then there is no notice either.
  const words = COMEBACKS[comeback?.stage ?? '']
  return days && words ? { title: words.title, text: words.text(days) } : null
}

const RECOVERY_TEXTS: Record<string, string> = {
  injury_stopped: '停跑休养中，记录疼痛变化即可',
  injury_reduced: '减量观察中，按身体反馈控强度',
  checkin_hurt: '近期有伤，优先稳住状态',
}
export const recoveryText = (reason: string | null | undefined) =>
  RECOVERY_TEXTS[reason ?? ''] ?? '近期偏累，多留恢复日与睡眠'
