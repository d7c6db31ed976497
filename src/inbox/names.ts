/*
 * Finds current names and pictures for the teams and people in notices. The reads build on each
 * other: the runner's teams, then the members of each team, then single requests for people who
 * are in none of them. Computed maps by id hold the answers, and `names` and `pictureOf` look into
 * them on every call, so what is rendered with them updates as answers arrive.
 */
import { computed } from 'vue'
import { authApi } from '@/lib/api/account'
import type { AppNotification } from '@/lib/api/notifications'
import { objectAccessUrl } from '@/lib/api/objects'
import { teamApi } from '@/lib/api/team'
import { useReads } from '@/lib/requests/read'
import { personName } from '@/lib/person-name'
import { membersKey, useOwnRemarks, useOwnTeams } from '@/training/teams/own-teams'
import { contentOf, idIn, subjectOf, type Names, type Subject } from './notices/notice'

/** People of whom a notice shows the picture, or mentions only the id */
function peopleIn(notice: AppNotification): readonly (number | null)[] {
  const [subject, content] = [subjectOf(notice), contentOf(notice)]
  // An inviter whose name is already in the content needs no lookup.
  return [
    subject?.kind === 'person' ? subject.id : null,
    content.invitorName ? null : idIn(content, 'invitor'),
  ]
}

/**
 * Current names and pictures of teams and people. Teammates are read from the member lists, which the teams' pages use,
 * too; anybody else needs a separate request.
 */
export function useNames(notices: () => readonly AppNotification[]) {
  const { data: teams } = useOwnTeams()
  const ownRemarkOf = useOwnRemarks()
  const reads = useReads(() =>
    (teams.value ?? []).map(({ id }) => ({ key: membersKey(id), load: () => teamApi.getTeamMembers(id) })),
  )
  const teamOf = computed(() => new Map(teams.value?.map((team) => [team.id, team])))
  const memberOf = computed(
    () =>
      new Map(
        reads.value.flatMap(({ data }) => data?.map((member) => [member.userId, member] as const) ?? []),
      ),
  )
  const strangers = computed(() => {
    // Until the teams and all member lists have loaded, teammates would pass for strangers and
    // each be requested separately.
    if (!teams.value || reads.value.some(({ isLoading }) => isLoading)) return []
    // Drops nulls and duplicates: the ids 7, null and 7 lead to a single request.
    const ids = new Set(notices().flatMap((notice) => peopleIn(notice).flatMap((id) => id ?? [])))
    return [...ids].filter((id) => !memberOf.value.has(id))
  })
  const records = useReads(() =>
    strangers.value.map((id) => ({ key: ['user', id], load: () => authApi.getUser(id) })),
  )
  const strangerOf = computed(
    () => new Map(records.value.flatMap(({ data }) => (data ? [[data.id, data] as const] : []))),
  )
  const personOf = (id: number) => memberOf.value.get(id) ?? strangerOf.value.get(id)
  const names: Names = {
    team: (id) => teamOf.value.get(id)?.name,
    // The runner's own remark wins over the person's name. An empty name becomes undefined, so
    // that it counts as unknown.
    person: (id) => ownRemarkOf(id) ?? (personName(personOf(id)) || undefined),
  }
  const pictureOf = ({ kind, id }: Subject) => {
    if (id === null) return undefined
    if (kind === 'team') return teamOf.value.get(id)?.avatarUrl
    const person = personOf(id)
    // `||` rather than `??`, so that an empty `avatarUrl` also falls back to the stored object.
    return person?.avatarUrl || objectAccessUrl(person?.avatarObject)
  }
  return { names, pictureOf }
}
export type KnownNames = ReturnType<typeof useNames>
