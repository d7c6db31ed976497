import { computed, watch } from 'vue'
import { statusApi } from '@/lib/api/status'
import { teamKey } from '@/lib/api/team'
import { useRead } from '@/lib/requests/read'
import { useTeam } from './useTeam'

/** Somebody may turn the switch off while the board stands open. */
const NEWS_MS = 30_000

/** How everybody is who lets the team see it */
export function useStatusBoard() {
  const { teamId, members } = useTeam()
  const { data, error, refetch } = useRead(
    () => teamKey(teamId.value, 'status'),
    () => statusApi.teamBoard(teamId.value),
    { every: NEWS_MS },
  )
  // Who has just come or gone stands on both lists.
  watch(
    () => members.value?.length,
    (_, before) => before && void refetch(),
  )
  const board = computed(() => data.value)
  const statuses = computed(
    () => new Map(board.value?.canView ? board.value.members.map((status) => [status.userId, status]) : []),
  )
  return { board, statuses, error, refetch: () => void refetch() }
}
