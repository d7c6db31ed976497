import { computed, reactive, watch, type Ref } from 'vue'
import { activityPlanMatchApi, type ActivityPlanMatch } from '@/lib/api/plan-match'
import { useRead } from '@/lib/requests/read'
import { TRAINING_KEY } from '@/lib/api/schedule'
import { runnerId } from '@/lib/session'
import { trackEvent } from '@/lib/telemetry'
import { todayKey } from '@/lib/time'
import { usePlanMatch } from '@/training/reading'
import { getStartupClaimDays, isPlanMatchNotificationPending, isWithinClaimDays } from './startup-prompts'

const POLL_MS = 30_000

/** Asks which session a recent run was, if that isn't certain. */
export function usePlanMatchPrompt(isEngaged: Readonly<Ref<boolean>>) {
  /**
   * Runs whose question was answered, dismissed or no longer needed. They stay here even if the service never learned
   * of it, so that the runner isn't asked twice.
   */
  const done = reactive(new Set<number>())
  const claimDays = () => getStartupClaimDays(runnerId.value!)
  const isAsked = (match: ActivityPlanMatch) =>
    isPlanMatchNotificationPending(match) &&
    !done.has(match.activityId) &&
    isWithinClaimDays(match.activityDate ?? match.plan?.date, claimDays(), todayKey())

  const { data: pending } = useRead([TRAINING_KEY, 'pending-matches'], activityPlanMatchApi.pending, {
    every: POLL_MS,
    when: () => claimDays() > 0,
  })
  /**
   * The run that is asked about. It stays until its question is answered, dismissed or no longer needed, even if other
   * runs are waiting.
   */
  const subject = computed<number | null>((last) =>
    last && !done.has(last) ? last : (pending.value?.find(isAsked)?.activityId ?? null),
  )
  const { data: match } = usePlanMatch(subject, { every: POLL_MS, when: () => !isEngaged.value })
  const due = computed(() => (match.value && isAsked(match.value) ? match.value : null))
  watch(match, (fresh) => {
    if (fresh !== undefined && !due.value) done.add(subject.value!)
  })

  function onShow() {
    const { activityId: trainResultId, alternatives } = due.value!
    const candidateCount = 1 + alternatives.length
    trackEvent('plan_claim_shown', { trainResultId, candidateCount, multiple: candidateCount > 1 })
  }
  function onClose() {
    const { activityId, revision } = due.value!
    done.add(activityId)
    trackEvent('plan_claim_dismissed', { trainResultId: activityId })
    activityPlanMatchApi.act(activityId, { action: 'DISMISS', revision }).catch(() => {})
  }
  return { due, onShow, onClose }
}
