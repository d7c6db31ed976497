/*
 * Waits for `askedTeamPlan` to name a session of the current team, looks it up and hands it to
 * `show`. A session that isn't found and a failed request each end in a toast of their own.
 */
import { watch } from 'vue'
import type { TrainSet } from '@/lib/api/records'
import { teamScheduleApi } from '@/lib/api/team-schedule'
import { unwrapEnvelope } from '@/lib/requests/envelope'
import { shiftDateKey, type WeekRange } from '@/lib/time'
import { toast } from '@/lib/toast'
import { askedTeamPlan, type TeamPlanRef } from '../open'
import { useTeam } from '../useTeam'

/** How far a session may have moved since somebody told of it */
const FARTHEST_DAYS = 180

async function findPlan({ teamId, planId, date }: TeamPlanRef): Promise<TrainSet | undefined> {
  const within = async (range: WeekRange) => {
    const { teamTrainSets } = unwrapEnvelope(await teamScheduleApi.getTeamTrainSets(teamId, range)).data
    return teamTrainSets.find(({ id }) => id === planId)
  }
  const anywhere = {
    dateFrom: shiftDateKey(date, -FARTHEST_DAYS),
    dateTo: shiftDateKey(date, FARTHEST_DAYS),
  }
  // The single day is asked first; only if the session isn't there are the 361 days around it
  // loaded. A failed first request throws, so the wide search is then not tried.
  return (await within({ dateFrom: date, dateTo: date })) ?? within(anywhere)
}

/** Somebody came for one session, as from a notice. */
export function useAskedPlan(show: (plan: TrainSet) => void) {
  const { teamId } = useTeam()
  watch(
    askedTeamPlan,
    async (asked) => {
      if (asked?.teamId !== teamId.value) return
      // Cleared before the wait, so that the same request isn't handled twice.
      askedTeamPlan.value = null
      try {
        const plan = await findPlan(asked)
        if (plan) show(plan)
        else toast.info('该计划已不可用')
      } catch {
        toast.error('暂无法打开，请稍后重试')
      }
    },
    { immediate: true },
  )
}
