import { computed } from 'vue'
import { useTeamMembers } from '@/training/teams/own-teams'

/** Pictures of team mates. Other runners are shown with their first letter. */
export function useTeamAvatars(teamId: () => number | null) {
  const { data } = useTeamMembers(
    () => teamId() ?? 0,
    () => teamId() !== null,
  )
  const pictures = computed(() => new Map(data.value?.map(({ userId, avatarUrl }) => [userId, avatarUrl])))
  return (userId: number) => pictures.value.get(userId)
}
