import { computed, ref, watch } from 'vue'
import { useToday } from '@/lib/account/clock'
import type { TrainSet } from '@/lib/api/records'
import { invalidate } from '@/lib/requests/read'
import { runnerId } from '@/lib/session'
import { membersKey } from '@/training/teams/own-teams'
import { participantIdsOf } from '@/training/teams/who-comes'
import { useTeam } from '../useTeam'
import {
  limitToMembers,
  shownTeamSession,
  sortByDayAndTime,
  type ShownTeamSession,
} from './shown-team-sessions'

export interface MemberLens {
  userIds: ReadonlySet<number>
  isOwn: boolean
}

/**
 * The team's sessions as its calendar shows them, by day and time. Without a lens, they include everybody. Undefined
 * until sessions and members have loaded.
 */
export function useShownTeamSessions(
  sessions: () => readonly TrainSet[] | undefined,
  lens: () => MemberLens | null = () => null,
) {
  const { teamId, leads, members } = useTeam()
  const today = useToday()

  function planOf(whole: TrainSet): ShownTeamSession | [] {
    const plan = limitToMembers(whole, lens()?.userIds ?? null, runnerId.value, today.value)
    if (!plan) return []
    const shown = shownTeamSession(plan, members.value!, today.value, runnerId.value, whole)
    // Managers need to see a session even if they have declined it themselves.
    const isOthers = leads.value && !lens()?.isOwn
    return isOthers ? { ...shown, entry: { ...shown.entry, declined: false } } : shown
  }

  /**
   * Participants who aren't among the loaded members, for example because they have only just joined the team. The
   * members are then read again.
   */
  const newcomers = computed(() => {
    const known = new Set(members.value?.map(({ userId }) => userId))
    return known.size
      ? sessions()?.flatMap((plan) => participantIdsOf(plan, []).filter((id) => !known.has(id)))
      : []
  })
  const isLoadingNames = ref(false)
  watch(
    () => newcomers.value?.join(),
    async (someone) => {
      if (!someone) return
      isLoadingNames.value = true
      await invalidate(...membersKey(teamId.value))
      isLoadingNames.value = false
    },
    { immediate: true },
  )
  return computed<ShownTeamSession[] | undefined>((before) => {
    if (before && isLoadingNames.value) return before
    const plans = members.value && sessions()?.flatMap(planOf)
    return plans && sortByDayAndTime(plans)
  })
}
