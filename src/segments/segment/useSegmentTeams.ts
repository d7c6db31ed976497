import { computed } from 'vue'
import { useOwnTeams } from '@/training/teams/own-teams'

/** The runner's teams, and their names; 本队 for a team that isn't among them */
export function useSegmentTeams() {
  const { data } = useOwnTeams()
  const teams = computed(() => data.value ?? [])
  const teamName = (teamId: number | null) => teams.value.find(({ id }) => id === teamId)?.name ?? '本队'
  return { teams, teamName }
}
