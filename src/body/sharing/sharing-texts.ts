import type { InjurySharingTeam } from '@/lib/api/injuries'
import type { RawRecoverySharing } from '@/lib/api/preferences'
import type { SectTermKey } from '@/training/teams/vocabulary'

type NameOf = (key: SectTermKey) => string

/** Shared only with the captain and the admins. Runners can keep this, but no longer choose it. */
export const isAdminsOnlySharing = ({ shared, scope }: InjurySharingTeam): boolean =>
  shared && scope !== 'TEAM'

/** 周遥（队长）、小满 */
export const viewersText = ({ viewers }: InjurySharingTeam): string =>
  viewers?.map(({ name, role }) => (role === 'OWNER' ? `${name}（队长）` : name)).join('、') || '暂时没有人'

/** What the summary of the runner's body status tells every teammate */
export const SUMMARY_CONTENT = '打卡与备注、跑后感受、伤病摘要、体力、睡眠 / HRV / 静息心率'

/** What team mates see of an injury that isn't shared with them; empty if that isn't known */
function unsharedText(isSummaryShared: boolean | undefined, name: NameOf): string {
  if (isSummaryShared === undefined) return ''
  return isSummaryShared ? `${name('teammate')}仅见部位、天数、训练状态与疼痛` : '仅自己可见'
}

/** What one team sees of the runner's injuries: details, a summary or nothing; empty if that isn't known */
export function injuryAudience(
  team: InjurySharingTeam,
  isSummaryShared: boolean | undefined,
  name: NameOf,
): string {
  if (!team.shared) return unsharedText(isSummaryShared, name)
  const managers = team.viewers?.length ? viewersText(team) : `${name('owner')}、${name('admin')}`
  if (!isAdminsOnlySharing(team)) return `${name('teammate')}可见；${managers}可回复与改状态`
  const others = isSummaryShared ? `；其他${unsharedText(true, name)}` : ''
  return `仅${managers}可见与回复${others}`
}

/** One line for all teams that see the same; only 仅自己可见 if there is no team, or none sees anything. */
export function injuryAudiences(
  teams: readonly InjurySharingTeam[],
  isSummaryShared: boolean | undefined,
  name: NameOf,
): string[] {
  const seen = new Map<string, string[]>()
  for (const team of teams) {
    const text = injuryAudience(team, isSummaryShared, name)
    if (text) seen.set(text, [...(seen.get(text) ?? []), team.teamName])
  }
  const nobody = unsharedText(false, name)
  if (!teams.length || (seen.size === 1 && seen.has(nobody))) return [nobody]
  return [...seen].map(([text, names]) => `${names.join('、')}：${text}`)
}

/** A setting that couldn't be read is undefined. */
export interface HealthSharing {
  summary: boolean | undefined
  nights: RawRecoverySharing['teams'] | undefined
  injuries: InjurySharingTeam[] | undefined
}

export const UNKNOWN_SHARING = '同队能不能看暂时没读到，再试一次'

/** The first line says who sees the summary. If there is a second, it says which teams see more. */
export function audienceTexts({ summary, nights, injuries }: HealthSharing, name: NameOf): string[] {
  const teammate = name('teammate')
  const ofSummary =
    summary === undefined
      ? UNKNOWN_SHARING
      : summary
        ? `${teammate}看得到这页的摘要`
        : `你关了共享，${teammate}看不到这页`
  const adminsOf = `的${name('owner')}和${name('admin')}`
  // Without the summary nobody sees the nights.
  const ofNights = summary === false ? [] : nights?.filter(({ shared }) => shared)
  const ofInjuries = injuries?.filter(({ shared }) => shared)
  const viewers = [
    ['每一晚的数', ofNights?.map(({ teamName }) => teamName)],
    ['伤病详情', ofInjuries?.map((team) => team.teamName + (isAdminsOnlySharing(team) ? adminsOf : ''))],
  ] as const

  /** What each audience sees. Two equal audiences are named only once. */
  const seen = new Map<string, string[]>()
  for (const [what, teams] of viewers) {
    const who = teams ? teams.join('、') : '暂时没读到'
    if (who) seen.set(who, [...(seen.get(who) ?? []), what])
  }
  const more = [...seen].map(([who, what]) => `${what.join('、')}：${who}`)
  return [ofSummary, more.join(' · ')].filter(Boolean)
}
