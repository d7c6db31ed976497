import { computed, inject, provide, ref, shallowRef, type ComputedRef, type InjectionKey } from 'vue'
import type { OwnTeam } from '@/lib/api/team'
import { businessCodeOf } from '@/lib/requests/envelope'
import { isManager, useTeamMembers } from '@/training/teams/own-teams'

function readTeam(team: () => OwnTeam) {
  const teamId = computed(() => team().id)
  const isOwner = computed(() => team().privilege === 'OWNER')
  const leads = computed(() => isManager(team().privilege))
  const { data: members, error, refetch } = useTeamMembers(() => teamId.value)
  /** The member whose page is open over the team's */
  const openedMember = shallowRef<number | null>(null)
  /** Which part of the members' page is shown */
  const membersPart = ref<'roster' | 'injury'>('roster')
  /** The element beside the tabs, a target for `Teleport` */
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
    /** Undefined until loaded */
    members,
    membersError: error,
    refetchMembers: () => void refetch(),
    nameOf: (userId: number, fallback: string) =>
      members.value?.find((member) => member.userId === userId)?.shownName ?? fallback,
    isNoMember: computed(() => businessCodeOf(error.value) === 'member-not-in-team') as ComputedRef<boolean>,
  }
}
export type TeamContext = ReturnType<typeof readTeam>

const TEAM_CONTEXT: InjectionKey<TeamContext> = Symbol('team')

/** Call it once at the top of a page about a team. Everything inside then gets the team from `useTeam`. */
export function provideTeam(team: () => OwnTeam): TeamContext {
  const context = readTeam(team)
  provide(TEAM_CONTEXT, context)
  return context
}
export const useTeam = () => inject(TEAM_CONTEXT)!
