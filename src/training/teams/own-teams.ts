import type { MaybeRefOrGetter } from 'vue'
import { ownTeamsKey, teamApi, teamKey, type TeamPrivilege } from '@/lib/api/team'
import { onNews } from '@/lib/news'
import { changed, readNow, useRead } from '@/lib/requests/read'
import { runnerId } from '@/lib/session'

/** The runner's teams and who belongs to them, for every room that speaks of them */

const readTeams = () => teamApi.getUserTeams(runnerId.value!)

export const useOwnTeams = ({ when = true }: { when?: MaybeRefOrGetter<boolean> } = {}) =>
  useRead(ownTeamsKey, readTeams, { when })
export const readOwnTeams = () => readNow(ownTeamsKey, readTeams)

export const membersKey = (teamId: number) => teamKey(teamId, 'members')
export const useTeamMembers = (teamId: () => number, when: MaybeRefOrGetter<boolean> = true) =>
  useRead(
    () => membersKey(teamId()),
    () => teamApi.getTeamMembers(teamId()),
    { when },
  )

onNews('teams', () => changed(...ownTeamsKey))

/** The words of the three roles, which `roleName` turns into those that the runner chose */
const ROLE_TEXTS: Record<TeamPrivilege, string> = {
  OWNER: '群主',
  ADMIN: '管理员',
  MEMBER: '成员',
  VIEWER: '成员',
}
export const roleText = (privilege: TeamPrivilege) => ROLE_TEXTS[privilege]

export const isManager = (privilege: TeamPrivilege | undefined) =>
  privilege === 'OWNER' || privilege === 'ADMIN'
