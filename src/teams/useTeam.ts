import { computed, inject, provide, ref, shallowRef, type ComputedRef, type InjectionKey } from 'vue'
import { teamApi, teamKey, type OwnTeam, type TeamMember } from '@/lib/api/team'
import { userRemarkApi, userRemarksKey } from '@/lib/api/people'
import { personName } from '@/lib/person-name'
import { businessCodeOf } from '@/lib/requests/envelope'
import { useRead } from '@/lib/requests/read'
import { isManager, useTeamMembers } from '@/training/teams/own-teams'

export interface NamedMember extends TeamMember {
  /** By those who lead the team, for them alone */
  remark: string | null
  /** By the runner */
  ownRemark: string | null
  /** What they are called on the screen */
  shownName: string
}

const remarksKey = (teamId: number) => teamKey(teamId, 'remarks')

function readTeam(team: () => OwnTeam) {
  const teamId = computed(() => team().id)
  const isOwner = computed(() => team().privilege === 'OWNER')
  const leads = computed(() => isManager(team().privilege))
  const { data, error, refetch } = useTeamMembers(() => teamId.value)
  const { data: remarks } = useRead(
    () => remarksKey(teamId.value),
    () => teamApi.getTeamMemberRemarks(teamId.value),
    { when: leads },
  )
  const { data: ownRemarks } = useRead(userRemarksKey, userRemarkApi.list)
  const members = computed(() => {
    const ownRemarkOf = new Map(ownRemarks.value?.map((of) => [of.targetUserId, of.remark]))
    const remarkOf = new Map((leads.value && remarks.value?.map((of) => [of.userId, of.remark])) || [])
    return data.value?.map((member): NamedMember => {
      const ownRemark = ownRemarkOf.get(member.userId) || null
      const remark = remarkOf.get(member.userId) || null
      const shownName = personName({ ...member, remark: ownRemark ?? remark })
      return { ...member, ownRemark, remark, shownName }
    })
  })
  /** Whose page lies over the team's */
  const openedMember = shallowRef<number | null>(null)
  /** Which part of the members' page is on show */
  const membersPart = ref<'roster' | 'injury'>('roster')
  /** Beside the tabs, for what concerns the whole page */
  const toolsPlace = shallowRef<HTMLElement | null>(null)
  return {
    membersPart,
    toolsPlace,
    openedMember,
    openMember: (userId: number) => void (openedMember.value = userId),
    team: computed(team),
    teamId,
    isOwner,
    /** Captain or admin */
    leads,
    /** Undefined until they are here */
    members,
    membersError: error,
    refetchMembers: () => void refetch(),
    nameOf: (userId: number, fallback: string) =>
      members.value?.find((member) => member.userId === userId)?.shownName ?? fallback,
    isNoMember: computed(() => businessCodeOf(error.value) === 'member-not-in-team') as ComputedRef<boolean>,
  }
}
export type TeamContext = ReturnType<typeof readTeam>

const TEAM_PLACE: InjectionKey<TeamContext> = Symbol('team')

/** The team that a page is about says so once, at its top; whatever stands on it asks `useTeam`. */
export function provideTeam(team: () => OwnTeam): TeamContext {
  const context = readTeam(team)
  provide(TEAM_PLACE, context)
  return context
}
export const useTeam = () => inject(TEAM_PLACE)!
