import { computed } from 'vue'
import { useTeamMembers } from '@/training/teams/own-teams'

/** Finds the pictures of team mates; undefined for other runners. */
export function useTeamAvatars(teamId: () => number | null) {
  const { data } = useTeamMembers(
    () => teamId() ?? 0,
    () => teamId() !== null,
  )
  const pictures = computed(() => new Map(data.value?.map(({ userId, avatarUrl }) => [userId, avatarUrl])))
  return (userId: number) => pictures.value.get(userId)
}
