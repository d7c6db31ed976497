import { computed } from 'vue'
import type { TrainSet } from '@/lib/api/records'
import { useTeamMembers } from '@/training/teams/own-teams'
import { memberDisplayName } from '@/training/teams/plan-progress'
import { useHurtMembers } from '@/training/teams/who-comes'
import { teamFormOf, type TeamForm } from './team-form'

/** Who there is in the team, and who of them is asked to the session */
export function useAudience(teamId: number, form: TeamForm, plan: TrainSet | null) {
  const { data: members } = useTeamMembers(() => teamId)
  const { hurt, siteOf, mustRest } = useHurtMembers(() => teamId)
  const people = computed(() =>
    (members.value ?? []).map((member) => ({
      userId: member.userId,
      name: memberDisplayName(member, member.userId),
    })),
  )
  const hasDeclined = (userId: number) => plan?.declinedUsers?.includes(userId) === true
  /** Not everybody is asked along with the others: to a new session who may run, to a published one who hasn't said no. */
  const isFit = (userId: number) => (plan ? !hasDeclined(userId) : !mustRest(userId))
  const audience = computed(
    () => form.people ?? people.value.map(({ userId }) => userId).filter((userId) => isFit(userId)),
  )
  function ask(userIds: readonly number[], isWanted: boolean) {
    const others = audience.value.filter((id) => !userIds.includes(id))
    form.people = isWanted ? [...others, ...userIds] : others
  }

  /** When, where and who as another session had it; answers how many of them have left the team. */
  function meetAs(other: TrainSet): number {
    const { session, time, location, people: asked } = teamFormOf(other)
    const here = asked?.filter((id) => people.value.some(({ userId }) => userId === id)) ?? null
    Object.assign(form, { session, time, location, people: here })
    return (asked?.length ?? 0) - (here?.length ?? 0)
  }

  return {
    people,
    /** By user, how whoever is hurt may train, and where it hurts */
    hurt,
    siteOf,
    hasDeclined,
    isFit,
    audience,
    ask,
    meetAs,
  }
}
