/*
 * Lists, one line per audience, who can see an injury and who may act on it. Teams are split by
 * whether all members or only the owner and admins see it.
 */
import type { InjurySharingTeam } from '@/lib/api/injuries'
import type { SectTermKey } from '@/teams/vocabulary'
import { isAdminsOnlySharing } from '../sharing/sharing-texts'

/** `summaryShared` is undefined while nobody knows. Without a team there is nobody who could see anything. */
export function injuryViewerTexts(
  teams: readonly InjurySharingTeam[],
  summaryShared: boolean | undefined,
  name: (key: SectTermKey) => string,
): string[] {
  const shared = teams.filter((team) => team.shared)
  const namesOf = (some: readonly InjurySharingTeam[]) => some.map(({ teamName }) => teamName).join('、')
  const whole = namesOf(shared.filter((team) => !isAdminsOnlySharing(team)))
  const adminsOnly = namesOf(shared.filter(isAdminsOnlySharing))
  const [teammate, owner, admin] = [name('teammate'), name('owner'), name('admin')]
  if (!teams.length) return ['仅自己可见']
  // A group without teams has an empty name list and drops out. An undefined `summaryShared`
  // matches neither comparison, so no line claims anything about it.
  return [
    whole && `${whole}：${teammate}可见；${owner}、${admin}可回复与改状态`,
    adminsOnly && `${adminsOnly}：仅${owner}、${admin}可见与回复`,
    summaryShared === true && `其他${teammate}仅见部位、训练状态与疼痛走势`,
    summaryShared === false && `已关闭身体状况共享，${teammate}不可见`,
  ].filter((text): text is string => Boolean(text))
}
