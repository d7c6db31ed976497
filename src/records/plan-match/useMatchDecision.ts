import { computed, ref } from 'vue'
import { activityPlanMatchApi, type ActivityPlanMatch, type MatchPlan } from '@/lib/api/plan-match'
import { businessCodeOf, unwrapEnvelope } from '@/lib/api/envelope'
import { resolveErrorText } from '@/lib/api/errors'
import { useScheduleStore } from '@/training/schedule'
import { toast } from '@/lib/toast'
import { emitPlanMatchUpdated } from '@/training/entries/plan-match'
import { matchState } from './state'
import { DECISION_ERROR_TEXTS } from './texts'

const keyOf = ({ activityId, revision }: ActivityPlanMatch) => `${activityId} ${revision}`

/**
 * Tells the service what the runner says of a match. An answer for a match that is no longer on show changes nothing
 * here.
 */
export function useMatchDecision(
  match: () => ActivityPlanMatch,
  onUpdated: (match: ActivityPlanMatch) => void,
) {
  const isBusy = ref(false)
  /** Stands with the match that it is about, and goes with it. */
  const failure = ref<{ text: string; key: string } | null>(null)
  const schedule = useScheduleStore()

  async function decide(action: 'CONFIRM' | 'SELECT' | 'UNPLANNED', plan?: MatchPlan) {
    if (isBusy.value) return
    const asked = match()
    const isShown = () => keyOf(match()) === keyOf(asked)
    const { activityId, revision } = asked
    isBusy.value = true
    failure.value = null
    try {
      const body = { action, revision, planId: plan?.id, teamId: plan?.teamId ?? undefined }
      const { data } = unwrapEnvelope(await activityPlanMatchApi.act(activityId, body))
      const wasShown = isShown()
      schedule.clearCache()
      emitPlanMatchUpdated(data)
      if (wasShown) onUpdated(data)
    } catch (error) {
      if (!isShown()) return
      const newer = businessCodeOf(error) === 'plan-match-stale' ? await readAgain(activityId) : null
      const text = resolveErrorText(error, '保存失败，稍后重试', DECISION_ERROR_TEXTS)
      // Where nothing is left to decide, the match may go from the page, and its text with it.
      if (newer && !matchState(newer).confirmText) toast.error(text)
      else failure.value = { text, key: keyOf(newer ?? asked) }
      if (newer && isShown()) onUpdated(newer)
    } finally {
      isBusy.value = false
    }
  }

  return {
    decide,
    isBusy,
    errorText: computed(() => (failure.value?.key === keyOf(match()) ? failure.value.text : '')),
    forgetError: () => {
      failure.value = null
    },
  }
}

async function readAgain(activityId: number): Promise<ActivityPlanMatch | null> {
  const answer = await activityPlanMatchApi.get(activityId).catch(() => null)
  return answer?.code === 200 ? answer.data : null
}
