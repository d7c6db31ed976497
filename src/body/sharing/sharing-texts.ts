import type { InjurySharingTeam } from '@/lib/api/injuries'
import type { RawRecoverySharing } from '@/lib/api/preferences'
import type { SectTermKey } from '@/teams/vocabulary'

type NameOf = (key: SectTermKey) => string

/** Only the captain and the admins see it: a choice of earlier days. */
export const isAdminsOnlySharing = ({ shared, scope }: InjurySharingTeam): boolean =>
  shared && scope !== 'TEAM'

/** 周遥（队长）、小满 */
export const viewersText = ({ viewers }: InjurySharingTeam): string =>
  viewers?.map(({ name, role }) => (role === 'OWNER' ? `${name}（队长）` : name)).join('、') || '暂时没有人'

export function injurySharingText(team: InjurySharingTeam, name: NameOf): string {
  if (isAdminsOnlySharing(team)) return `只给${name('owner')}和${name('admin')}（以前选的）`
  if (team.shared) return `${name('teammate')}能看，${name('owner')}和${name('admin')}还能回你、改状态`
  return team.scope === 'NONE' ? '只你自己看' : '还没开'
}

/** What couldn't be read is undefined. */
export interface Sharing {
  summary: boolean | undefined
  nights: RawRecoverySharing['teams'] | undefined
  injuries: InjurySharingTeam[] | undefined
}

export const UNKNOWN_SHARING = '同队能不能看暂时没读到，再试一次'

/** Who sees the summary, and below it which teams see more. */
export function audienceTexts({ summary, nights, injuries }: Sharing, name: NameOf): string[] {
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

  /** What the same teams see stands together. */
  const seen = new Map<string, string[]>()
  for (const [what, teams] of viewers) {
    const who = teams ? teams.join('、') : '暂时没读到'
    if (who) seen.set(who, [...(seen.get(who) ?? []), what])
  }
  const more = [...seen].map(([who, what]) => `${what.join('、')}：${who}`)
  return [ofSummary, more.join(' · ')].filter(Boolean)
}
