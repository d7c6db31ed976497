import { computed } from 'vue'
import { teamApi } from '@/lib/api/team'
import { useReads } from '@/lib/requests/read'
import { personName } from '@/lib/person-name'
import { membersKey, useOwnTeams } from '@/training/teams/own-teams'
import type { Names, Subject } from './notices/notice'

/** What teams and teammates are called now, and their pictures, from what the teams' own pages read */
export function useNames() {
  const { data: teams } = useOwnTeams()
  const reads = useReads(() =>
    (teams.value ?? []).map(({ id }) => ({ key: membersKey(id), load: () => teamApi.getTeamMembers(id) })),
  )
  const teamOf = computed(() => new Map(teams.value?.map((team) => [team.id, team])))
  const personOf = computed(
    () =>
      new Map(
        reads.value.flatMap(({ data }) => data?.map((member) => [member.userId, member] as const) ?? []),
      ),
  )
  const names: Names = {
    team: (id) => teamOf.value.get(id)?.name,
    person: (id) => personName(personOf.value.get(id)) || undefined,
  }
  const pictureOf = ({ kind, id }: Subject) =>
    id === null ? undefined : (kind === 'team' ? teamOf : personOf).value.get(id)?.avatarUrl
  return { names, pictureOf }
}
export type KnownNames = ReturnType<typeof useNames>
