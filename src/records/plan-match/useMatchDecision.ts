import { computed, ref } from 'vue'
import { activityPlanMatchApi, type ActivityPlanMatch, type MatchPlan } from '@/lib/api/plan-match'
import type { TrainSetDetails } from '@/lib/api/records'
import { businessCodeOf } from '@/lib/requests/envelope'
import { trackEvent } from '@/lib/telemetry'
import { toast } from '@/lib/toast'
import { useMatchLink } from '@/training/changing/run-links'
import { cachePlanMatch } from '@/training/reading'
import { matchState } from './state'

const keyOf = ({ activityId, revision }: ActivityPlanMatch) => `${activityId} ${revision}`

const EVENTS = {
  CONFIRM: 'plan_claim_linked',
  SELECT: 'plan_claim_other_selected',
  UNPLANNED: 'plan_claim_unplanned',
  CHANGE: null,
} as const

/** Sends what the runner decides about a match, and updates every view of the match, the run and its days. */
export function useMatchDecision(match: () => ActivityPlanMatch) {
  const { sendDecision, isSending, problem } = useMatchLink({
    failed: '保存失败，稍后重试',
    quiet: true,
    onFailed: async (failure, activityId) => {
      const newer = businessCodeOf(failure) === 'plan-match-stale' ? await readAgain(activityId) : null
      if (!newer) return
      await cachePlanMatch(newer)
      // If nothing is left to confirm, the match may disappear from the page, and an error text with it: hence a toast.
      if (!matchState(newer).confirmText) toast.error(problem.value)
      else failedOn.value = keyOf(newer)
    },
  })
  /** The match that `problem` is about; with any other match, `problem` isn't shown. */
  const failedOn = ref('')

  /** Resolves to whether it was saved. */
  async function decide(
    action: 'CONFIRM' | 'SELECT' | 'UNPLANNED' | 'CHANGE',
    plan?: MatchPlan,
    details?: TrainSetDetails,
  ): Promise<boolean> {
    const { activityId, revision, band, confirmed } = match()
    failedOn.value = keyOf(match())
    const body = {
      action,
      revision,
      planId: plan?.id,
      teamId: plan?.teamId ?? undefined,
      details,
      ...(action === 'CHANGE' && band === 'REVIEW' && !confirmed && { afterReject: true }),
    }
    if (!(await sendDecision(activityId, body))) return false
    const event = EVENTS[action]
    if (event)
      trackEvent(event, { trainResultId: activityId, ...(action === 'CONFIRM' && { planId: plan?.id }) })
    return true
  }

  return {
    decide,
    isBusy: isSending,
    errorText: computed(() => (failedOn.value === keyOf(match()) ? problem.value : '')),
    forgetError: () => {
      failedOn.value = ''
    },
  }
}

async function readAgain(activityId: number): Promise<ActivityPlanMatch | null> {
  const answer = await activityPlanMatchApi.get(activityId).catch(() => null)
  return answer?.code === 200 ? answer.data : null
}
