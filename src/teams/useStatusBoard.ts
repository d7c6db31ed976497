import { computed, watch } from 'vue'
import { statusApi } from '@/lib/api/status'
import { teamKey } from '@/lib/api/team'
import { useRead } from '@/lib/requests/read'
import { useTeam } from './useTeam'

/** A member may stop sharing while the board is open. */
const NEWS_MS = 30_000

/** The condition of all members who share it with the team */
export function useStatusBoard() {
  const { teamId, members } = useTeam()
  const { data, error, refetch } = useRead(
    () => teamKey(teamId.value, 'status'),
    () => statusApi.teamBoard(teamId.value),
    { every: NEWS_MS },
  )
  // A member who has joined or left changes the board, too.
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
