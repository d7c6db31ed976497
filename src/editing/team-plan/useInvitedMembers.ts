import { computed } from 'vue'
import type { TrainSet } from '@/lib/api/records'
import { useTeamMembers } from '@/training/teams/own-teams'
import { memberDisplayName } from '@/training/teams/plan-progress'
import { useHurtMembers } from '@/training/teams/who-comes'
import { teamFormOf, type TeamForm } from './team-form'

/** The team's members, and which of them are invited to the session */
export function useInvitedMembers(teamId: number, form: TeamForm, plan: TrainSet | null) {
  const { data: members } = useTeamMembers(() => teamId)
  const { hurt, siteOf, mustRest } = useHurtMembers(() => teamId)
  const people = computed(() =>
    (members.value ?? []).map((member) => ({
      userId: member.userId,
      name: memberDisplayName(member, member.userId),
    })),
  )
  const hasDeclined = (userId: number) => plan?.declinedUsers?.includes(userId) === true
  /**
   * Whether the member is included when everybody is invited: to a new session unless an injury rules out running, to a
   * published one unless they have declined.
   */
  const isFit = (userId: number) => (plan ? !hasDeclined(userId) : !mustRest(userId))
  const audience = computed(
    () => form.people ?? people.value.map(({ userId }) => userId).filter((userId) => isFit(userId)),
  )
  function ask(userIds: readonly number[], isWanted: boolean) {
    const others = audience.value.filter((id) => !userIds.includes(id))
    form.people = isWanted ? [...others, ...userIds] : others
  }

  /** Copies the time, place and participants of another session. Returns how many participants aren't in the team. */
  function meetAs(other: TrainSet): number {
    const { session, time, location, people: asked } = teamFormOf(other)
    const here = asked?.filter((id) => people.value.some(({ userId }) => userId === id)) ?? null
    Object.assign(form, { session, time, location, people: here })
    return (asked?.length ?? 0) - (here?.length ?? 0)
  }

  return {
    people,
    /** The status of each injured member's worst injury, by user id */
    hurt,
    siteOf,
    hasDeclined,
    isFit,
    audience,
    ask,
    meetAs,
  }
}
