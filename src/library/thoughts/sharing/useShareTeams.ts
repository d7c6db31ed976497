import { computed } from 'vue'
import { useOwnTeams } from '@/training/teams/own-teams'
import type { LibraryShareTarget } from '../share'

/** The runner's teams with which the target may be shared */
export function useShareTeams({ source, uploadTeams = [] }: LibraryShareTarget) {
  const { data } = useOwnTeams()
  return computed(() =>
    (data.value ?? [])
      .filter(({ id }) => source !== 'UPLOAD' || uploadTeams.some((team) => team.id === id))
      .map(({ id, name }) => ({ id, name })),
  )
}
