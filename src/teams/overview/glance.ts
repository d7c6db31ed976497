import { attentionScore, lastDataAt, visibleAttentionReasons } from '@/body/status/attention'
import type { MemberStatusEntry } from '@/lib/api/status'
import { isTired, staminaOf } from '../members/roster'

/** Groups a team's members by their condition. */

const WEEK_MS = 7 * 86_400_000

export interface MembersByCondition {
  /** They need attention, for example because of an injury; the most urgent first */
  care: MemberStatusEntry[]
  /** The last known training or check-in was over a week ago; the longest silence first */
  silent: MemberStatusEntry[]
  /** No training or check-in is known. */
  unknown: MemberStatusEntry[]
  /** The most tired first */
  tired: MemberStatusEntry[]
  /** Without a stamina score, for example because they don't share it */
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
