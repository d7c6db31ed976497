import { attentionScore, lastDataAt, visibleAttentionReasons } from '@/body/status/attention'
import type { MemberStatusEntry } from '@/lib/api/status'
import { isTired, staminaOf } from '../members/roster'

/** Sorts a team's members by whether they need attention, and why. */

const WEEK_MS = 7 * 86_400_000

export interface MembersByCondition {
  /** Hurt or ill, or a recent run was broken off; the most urgent first */
  care: MemberStatusEntry[]
  /** Nothing was heard of them for a week; the longest silence first */
  silent: MemberStatusEntry[]
  /** Nothing was ever heard of them. */
  unknown: MemberStatusEntry[]
  /** The most tired first */
  tired: MemberStatusEntry[]
  /** Without a stamina score, because they have trained too little or don't share it */
  unscored: MemberStatusEntry[]
  fine: MemberStatusEntry[]
}

export function groupByCondition(
  statuses: Iterable<MemberStatusEntry>,
  now = Date.now(),
): MembersByCondition {
  const glance: MembersByCondition = { care: [], silent: [], unknown: [], tired: [], unscored: [], fine: [] }
  const groupOf = (status: MemberStatusEntry): keyof MembersByCondition => {
    if (visibleAttentionReasons(status, now).length) return 'care'
    if (!lastDataAt(status)) return 'unknown'
    if (now - lastDataAt(status) > WEEK_MS) return 'silent'
    if (staminaOf(status) === null) return 'unscored'
    return isTired(status) ? 'tired' : 'fine'
  }
  for (const status of statuses) glance[groupOf(status)].push(status)
  const scores = new Map(glance.care.map((status) => [status, attentionScore(status, now)]))
  glance.care.sort((one, other) => scores.get(other)! - scores.get(one)!)
  glance.silent.sort((one, other) => lastDataAt(one) - lastDataAt(other))
  glance.tired.sort((one, other) => one.stamina! - other.stamina!)
  return glance
}
