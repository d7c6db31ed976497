import { computed, toValue, type MaybeRefOrGetter } from 'vue'
import { userRemarkApi, userRemarksKey } from '@/lib/api/people'
import { settingsKey } from '@/lib/api/preferences'
import { ownTeamsKey, TEAM_KEY, teamApi, teamKey, type TeamMember, type TeamPrivilege } from '@/lib/api/team'
import { onNews } from '@/lib/news'
import { personName } from '@/lib/person-name'
import { businessCodeOf } from '@/lib/requests/envelope'
import { invalidate, invalidateAfterNews, queryClient, readOnce, useRead } from '@/lib/requests/read'
import { runnerId } from '@/lib/session'
import { toast } from '@/lib/toast'

/** The runner's teams and their members */

const readTeams = () => teamApi.getUserTeams(runnerId.value!)

export const useOwnTeams = ({ when = true }: { when?: MaybeRefOrGetter<boolean> } = {}) =>
  useRead(ownTeamsKey, readTeams, { when })
export const readOwnTeams = () => readOnce(ownTeamsKey, readTeams)

/** A team member as the runner sees them */
export interface NamedMember extends TeamMember {
  /** The runner's own name for them, or else the one that the team's managers gave them */
  remark: string | null
  /** Given by the runner */
  ownRemark: string | null
  /** Given by the team's managers, and visible to them alone */
  teamRemark: string | null
  /** What they are called on the screen */
  shownName: string
}

export const membersKey = (teamId: number) => teamKey(teamId, 'members')
/** Reads the members once; `useTeamMembers` keeps them up to date. */
export const readTeamMembers = (teamId: number) =>
  readOnce(membersKey(teamId), () => teamApi.getTeamMembers(teamId))
export const teamRemarksKey = (teamId: number) => teamKey(teamId, 'remarks')
/** How often a view reads the members again, because somebody may join or leave */
const NEWS_MS = 30_000

/** Looks up the name that the runner has given somebody; undefined if there is none */
export function useOwnRemarks(when: MaybeRefOrGetter<boolean> = true) {
  const { data } = useRead(userRemarksKey, userRemarkApi.list, { when })
  const remarks = computed(() => new Map(data.value?.map((of) => [of.targetUserId, of.remark])))
  return (userId: number) => remarks.value.get(userId) || undefined
}

/** A team's members, each with the name that the runner knows them by */
export function useTeamMembers(teamId: () => number, when: MaybeRefOrGetter<boolean> = true) {
  const { data: teams } = useOwnTeams({ when })
  const leads = computed(() => isManager(teams.value?.find(({ id }) => id === teamId())?.privilege))
  const { data, error, refetch } = useRead(
    () => membersKey(teamId()),
    () => teamApi.getTeamMembers(teamId()),
    { when, every: NEWS_MS },
  )
  const { data: remarks } = useRead(
    () => teamRemarksKey(teamId()),
    () => teamApi.getTeamMemberRemarks(teamId()),
    { when: () => toValue(when) && leads.value },
  )
  const ownRemarkOf = useOwnRemarks(when)
  const members = computed(() => {
    const teamRemarks = new Map((leads.value && remarks.value?.map((of) => [of.userId, of.remark])) || [])
    return data.value?.map((member): NamedMember => {
      const ownRemark = ownRemarkOf(member.userId) ?? null
      const teamRemark = teamRemarks.get(member.userId) || null
      const remark = ownRemark ?? teamRemark
      return { ...member, remark, ownRemark, teamRemark, shownName: personName({ ...member, remark }) }
    })
  })
  return { data: members, error, refetch }
}

onNews('teams', (news) =>
  // The settings say what each team may see.
  Promise.all([ownTeamsKey, settingsKey].map((key) => invalidateAfterNews(news, ...key))),
)
// Tells runners that they are no longer in a team, once the service refuses to show it to them.
queryClient.getQueryCache().subscribe((event) => {
  if (event.type !== 'updated' || event.action.type !== 'error' || event.query.queryKey[1] !== TEAM_KEY)
    return
  if (businessCodeOf(event.action.error) === 'member-not-in-team')
    void notifyIfRemoved(event.query.queryKey[2])
})
/** The service uses the same code if another member has left, so the runner's own teams decide. */
async function notifyIfRemoved(teamId: unknown) {
  await invalidate(...ownTeamsKey)
  if (!runnerId.value) return
  const teams = await readOwnTeams().catch(() => null)
  if (teams && !teams.some(({ id }) => id === teamId))
    toast.info('你已经不在这个团队了', { id: 'out-of-team' })
}

/** Plain words for the roles; `roleName` replaces them for runners who chose themed ones. */
const ROLE_TEXTS: Record<TeamPrivilege, string> = {
  OWNER: '群主',
  ADMIN: '管理员',
  MEMBER: '成员',
  VIEWER: '成员',
}
export const roleText = (privilege: TeamPrivilege) => ROLE_TEXTS[privilege]

export const isManager = (privilege: TeamPrivilege | undefined) =>
  privilege === 'OWNER' || privilege === 'ADMIN'
