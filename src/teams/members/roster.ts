/*
 * Turns a team's members and their statuses into the lists of the roster and the texts of its
 * rows. `rosterOf` filters the members, gives each one found a single urgency, sorts by it from
 * high to low and then splits off the dormant ones. The text functions work on one member or
 * status at a time and have their own result for what is unknown. Nothing is kept between calls,
 * and the time can be passed in, so the same input gives the same roster.
 */
import { attentionScore, isOnlyStale, lastDataAt, visibleAttentionReasons } from '@/body/status/attention'
import type { MemberStatusEntry } from '@/lib/api/status'
import type { TrainingGroups } from '@/lib/api/training-groups'
import { clamp } from '@/lib/checks'
import { momentMillis } from '@/lib/time'
import { PAIN_TREND_LABELS } from '@/training/body/feedback'
import { worstInjury } from '@/training/body/injury'
import type { NamedMember } from '@/training/teams/own-teams'

/** The order of a team's roster, and the texts in its rows */

export type RosterSort = 'attention' | 'recent' | 'stamina'
/** Everybody, those who need attention (`care`), those without a training group (`none`), or one group by its id */
export type RosterFilter = 'all' | 'care' | 'none' | number

export interface RosterOptions {
  search: string
  filter: RosterFilter
  sort: RosterSort
  /** Nobody is folded away while members are being selected. */
  isChoosing: boolean
}

export type StatusByUser = ReadonlyMap<number, MemberStatusEntry>

/**
 * The runner's urgency and, negated, that of members without a status. It is far beyond a time in
 * milliseconds or a stamina score, so both keep their ends of the list in those orders.
 */
const FIRST = Number.MAX_SAFE_INTEGER

/**
 * A higher number means further up, whichever order is chosen.
 */
const urgencyBy: Record<RosterSort, (status: MemberStatusEntry, now: number) => number> = {
  attention: attentionScore,
  // The `|| 0` also catches NaN, which would make the comparisons of the sort inconsistent.
  recent: ({ lastActivityAt }) => momentMillis(lastActivityAt) || 0,
  // Turned round so that the most tired come first: a stamina of 30 gives 70, one of 90 gives 10.
  // An unknown stamina gives -1, just below the 0 of somebody fully rested.
  stamina: ({ stamina }) => (typeof stamina === 'number' ? 100 - stamina : -1),
}

/**
 * `words` must already be in lower case. Empty words match any name that is set, but never a
 * missing one.
 */
const holds = (text: string | null | undefined, words: string) => Boolean(text?.toLowerCase().includes(words))

export function rosterOf(
  members: readonly NamedMember[],
  {
    statuses,
    groups,
    ownId,
    now = Date.now(),
  }: { statuses: StatusByUser; groups?: TrainingGroups; ownId: number | null; now?: number },
  { search, filter, sort, isChoosing }: RosterOptions,
) {
  const words = search.trim().toLowerCase()
  // The runner gets no exception here and can be filtered out like anybody else. Where the status
  // or the groups aren't known, every filter but `all` leaves the member out.
  const isIn = (userId: number) => {
    const status = statuses.get(userId)
    if (filter === 'all') return true
    if (filter === 'care') return Boolean(status && visibleAttentionReasons(status, now).length)
    if (filter === 'none') return Boolean(groups?.ungroupedUserIds.includes(userId))
    return Boolean(groups?.groups.find(({ id }) => id === filter)?.userIds.includes(userId))
  }
  const found = members.filter(
    ({ userId, ...names }) =>
      isIn(userId) &&
      [names.shownName, names.username, names.groupNickname, names.accountName].some((name) =>
        holds(name, words),
      ),
  )
  const urgencyOf = ({ userId }: NamedMember) => {
    if (userId === ownId) return FIRST
    const status = statuses.get(userId)
    return status ? urgencyBy[sort](status, now) : -FIRST
  }
  // Worked out once per member, not anew in each comparison.
  const urgencies = new Map(found.map((member) => [member, urgencyOf(member)]))
  // Sorts a copy because `sort` works in place and `found` is returned in its original order.
  // Members with equal urgency keep that order.
  const sorted = [...found].sort((one, other) => urgencies.get(other)! - urgencies.get(one)!)
  // Needs data that are merely old. Somebody without a status, or with one that has never had
  // data, stays among the awake, as does the runner.
  const isDormant = ({ userId }: NamedMember) => {
    const status = statuses.get(userId)
    return (
      !isChoosing && userId !== ownId && Boolean(status && lastDataAt(status) && isOnlyStale(status, now))
    )
  }
  return {
    found,
    awake: sorted.filter((member) => !isDormant(member)),
    /** Others whose last training or check-in was over two weeks ago, if nothing else about them needs attention */
    dormant: sorted.filter(isDormant),
  }
}

// ---- The texts of a row ----

export const staminaOf = ({ stamina }: MemberStatusEntry): number | null =>
  typeof stamina === 'number' ? clamp(Math.round(stamina), 0, 100) : null

const LOW_STAMINA = 45
/**
 * Compares the rounded value: 44.4 becomes 44 and is tired, 44.6 becomes 45 and isn't. An unknown
 * stamina never counts as tired.
 */
export const isTired = (status: MemberStatusEntry): boolean => {
  const stamina = staminaOf(status)
  return stamina !== null && stamina < LOW_STAMINA
}

export function weekText(status: MemberStatusEntry | undefined): string {
  // The dash means that nothing is known, unlike a known week without runs.
  if (!status) return '—'
  return status.weekRuns ? `${status.weekRuns} 次 · ${Math.round(status.weekKm * 10) / 10} 公里` : '没跑'
}

/** The worst injury, else why the member needs attention, else another name of theirs */
export function memberDetailText(
  member: NamedMember,
  status: MemberStatusEntry | undefined,
  now = Date.now(),
): string {
  const injury = worstInjury(status?.injuries ?? [])
  if (injury) {
    const { bodySite, painScore, trend } = injury
    const pain = typeof painScore === 'number' ? `疼痛 ${painScore} 分` : ''
    // Empty parts are dropped first, so that no separator is left over when the pain score or
    // trend is missing.
    return [bodySite, pain, trend ? PAIN_TREND_LABELS[trend] : ''].filter(Boolean).join(' · ')
  }
  const reasons = status ? visibleAttentionReasons(status, now).join(' · ') : ''
  if (reasons) return reasons
  const { shownName, username, groupNickname, accountName } = member
  // A remark such as 老高（周三） hides the username 高明, so the row gives it here.
  if (shownName !== username) return `昵称 ${username}`
  return groupNickname && accountName !== groupNickname ? `账号昵称 ${accountName}` : ''
}
