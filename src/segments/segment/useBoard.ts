import { computed, reactive, shallowRef, watch } from 'vue'
import { useToday } from '@/lib/account/clock'
import {
  segmentKey,
  trainingSegmentApi,
  type BoardPeriod,
  type LeaderboardQuery,
  type SegmentBoard,
} from '@/lib/api/segments'
import type { ApiEnvelope } from '@/lib/requests/envelope'
import { useRead } from '@/lib/requests/read'

export type BoardScope = 'team' | 'all' | 'mine'

interface ShownBoard {
  board: SegmentBoard
  /** The requested period has no results, so this is the board of all time. */
  fellBack: boolean
}

/** Somebody has run this distance in this direction, or another one that can be chosen. */
const hasRunners = ({ entries, distances, directions }: SegmentBoard) =>
  entries.length > 0 ||
  [...(distances ?? []), ...(directions ?? [])].some(({ runnerCount }) => runnerCount > 0)

async function loadBoard(segmentId: number, question: LeaderboardQuery): Promise<ApiEnvelope<ShownBoard>> {
  const answer = await trainingSegmentApi.leaderboard(segmentId, question)
  const requested = { ...answer, data: { board: answer.data, fellBack: false } }
  if (answer.code !== 200 || question.period === 'ALL' || answer.data.entries.length) return requested
  const ever = await trainingSegmentApi.leaderboard(segmentId, { ...question, period: 'ALL' })
  if (ever.code === 200 && !hasRunners(ever.data)) return requested
  return { ...ever, data: { board: ever.data, fellBack: true } }
}

/** Reads a segment with the chosen board. The rows always belong to the choices that are highlighted. */
export function useBoard(segmentId: () => number, teamId: () => number | null) {
  const today = useToday()
  const wish = reactive({
    scope: (teamId() === null ? 'all' : 'team') as BoardScope,
    /** The board that was chosen last. It stays while the runner looks at their own times. */
    board: (teamId() === null ? 'all' : 'team') as Exclude<BoardScope, 'mine'>,
    period: 'MONTH' as BoardPeriod,
    distance: null as number | null,
    direction: null as LeaderboardQuery['direction'],
  })

  /** Keeps what is known about the segment while another board is being read. */
  const latest = shallowRef<SegmentBoard>()
  const team = computed(() => teamId() ?? latest.value?.segment.representedTeamId ?? null)
  const question = computed((): LeaderboardQuery => ({
    teamId: wish.board === 'team' ? team.value : null,
    period: wish.period,
    distance: wish.distance,
    direction: wish.direction,
  }))
  const { data, error, refetch } = useRead(
    // Includes today, because a week may end while the page is open.
    () => segmentKey(segmentId(), 'board', today.value, question.value),
    () => loadBoard(segmentId(), question.value),
  )
  watch(
    data,
    (shown) => {
      if (shown) latest.value = shown.board
    },
    { immediate: true },
  )
  const { data: attempts } = useRead(
    () => segmentKey(segmentId(), 'attempts'),
    () => trainingSegmentApi.myAttempts(segmentId()),
  )

  function choose(scope: BoardScope) {
    wish.scope = scope
    if (scope !== 'mine') wish.board = scope
  }

  return {
    wish,
    choose,
    /** Undefined until the requested board is read */
    board: computed(() => data.value?.board),
    latest,
    team,
    period: computed((): BoardPeriod => (data.value?.fellBack ? 'ALL' : wish.period)),
    attempts: computed(() => attempts.value ?? []),
    error,
    refetch,
  }
}
