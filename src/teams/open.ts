import { shallowRef } from 'vue'
import { businessCodeOf } from '@/lib/requests/envelope'
import { invalidate } from '@/lib/requests/read'
import { definePanel } from '@/lib/panels'
import { HEALTH_SHARING_KEY } from '@/lib/api/injuries'
import { settingsKey } from '@/lib/api/preferences'
import { ownTeamsKey, recruitingTeamsKey } from '@/lib/api/team'
import { openView } from '@/lib/navigation'
import { onAccountChange } from '@/lib/session'
import { trackEvent } from '@/lib/telemetry'
import type { DateKey } from '@/lib/time'
import { toast } from '@/lib/toast'
import { invalidateTraining } from '@/training/reading'
import { readOwnTeams } from '@/training/teams/own-teams'

export interface JoinPanelRequest {
  code?: string
}
export const joinTeamPanel = definePanel<JoinPanelRequest>(
  'join-team',
  () => import('./joining/JoinDesk.vue'),
)
export const openJoinByCode = (code?: string) => joinTeamPanel.open({ code })

/** Without `page`, the team opens on the page that this browser tab showed last, or else on its overview. */
export const openTeam = (teamId: number, page = 'last') => openView('groups', { focus: `${teamId}/${page}` })
const openTeamSearch = () => openView('groups', { focus: 'find' })

export interface TeamPlanRef {
  teamId: number
  planId: number
  /** The session's day when the link, notice or message was made; it may have changed since. */
  date: DateKey
}
/** The session that the team's calendar should open */
export const requestedTeamPlan = shallowRef<TeamPlanRef | null>(null)
/** The day whose week the team's calendar should show */
export const requestedTeamDay = shallowRef<{ teamId: number; day: DateKey } | null>(null)
/** The member whose page the team should open */
export const requestedTeamMember = shallowRef<{ teamId: number; userId: number } | null>(null)
onAccountChange(() => {
  requestedTeamPlan.value = requestedTeamDay.value = requestedTeamMember.value = null
})
export function openTeamMember(teamId: number, userId: number) {
  requestedTeamMember.value = { teamId, userId }
  openTeam(teamId)
}
export function openTeamDay(teamId: number, day: DateKey) {
  requestedTeamDay.value = { teamId, day }
  openTeam(teamId, 'week')
}
export function openTeamPlan(plan: TeamPlanRef) {
  requestedTeamPlan.value = plan
  openTeam(plan.teamId, 'week')
}

/**
 * Call this after the runner has joined, created, left or deleted a team, or was removed from one. It doesn't wait for
 * training, which is much to read.
 */
export function invalidateOwnTeams() {
  void invalidateTraining()
  const keys = [ownTeamsKey, recruitingTeamsKey, settingsKey, [HEALTH_SHARING_KEY]]
  return Promise.all(keys.map((key) => invalidate(...key)))
}

/**
 * Opens the team of a link or, unless the runner is known to be a member, the search for teams. The link doesn't make
 * them a member.
 */
export async function openTeamFromInvite(teamId: number) {
  trackEvent('team_invite_opened', { teamId })
  try {
    await invalidate(...ownTeamsKey)
    const team = (await readOwnTeams()).find(({ id }) => id === teamId)
    if (team) openTeam(teamId)
    else openTeamSearch()
    toast.success(team ? `已打开团队「${team.name}」` : '已打开团队入口，请确认邀请')
  } catch (failure) {
    console.warn('Failed to refresh team list for deep link', businessCodeOf(failure))
    openTeamSearch()
  }
}
