/*
 * Takes a request from the shared `requestedTeamPlan`, finds its session through `findTeamSession`
 * and passes it to `show`, or tells the viewer by a toast why nothing opens.
 */
import { watch } from 'vue'
import type { TrainSet } from '@/lib/api/records'
import { toast } from '@/lib/toast'
import { findTeamSession } from '@/training/teams/find-session'
import { requestedTeamPlan } from '../open'
import { useTeam } from '../useTeam'

/** Opens a session that was requested from elsewhere, for example by a notice. */
export function useRequestedPlan(show: (plan: TrainSet) => void) {
  const { teamId } = useTeam()
  watch(
    requestedTeamPlan,
    async (requested) => {
      // Another team's request stays in place for that team's page.
      if (requested?.teamId !== teamId.value) return
      requestedTeamPlan.value = null
      try {
        const plan = await findTeamSession(requested)
        if (plan) show(plan)
        else toast.info('该计划已不可用')
      } catch {
        toast.error('暂无法打开，请稍后重试')
      }
    },
    { immediate: true },
  )
}
