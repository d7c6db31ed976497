import { computed, reactive, watch, type Ref } from 'vue'
import { activityPlanMatchApi, type ActivityPlanMatch } from '@/lib/api/plan-match'
import { useRead } from '@/lib/requests/read'
import { TRAINING_KEY } from '@/lib/api/schedule'
import { runnerId } from '@/lib/session'
import { trackEvent } from '@/lib/telemetry'
import { todayKey } from '@/lib/time'
import { usePlanMatch } from '@/training/reading'
import { getStartupClaimDays, isPlanMatchNotificationPending, isWithinClaimDays } from './startup-prompts'

const LOOK_EVERY = 30_000

/** Which session a recent run was */
export function usePlanMatchPrompt(isEngaged: Readonly<Ref<boolean>>) {
  /** What was closed doesn't come back before the page is loaded anew, even if the service never heard of it. */
  const done = reactive(new Set<number>())
  const claimDays = () => getStartupClaimDays(runnerId.value!)
  const isAsked = (match: ActivityPlanMatch) =>
    isPlanMatchNotificationPending(match) &&
    !done.has(match.activityId) &&
    isWithinClaimDays(match.activityDate ?? match.plan?.date, claimDays(), todayKey())

  const { data: pending } = useRead([TRAINING_KEY, 'pending-matches'], activityPlanMatchApi.pending, {
    every: LOOK_EVERY,
    when: () => claimDays() > 0,
  })
  /** Stays until it is done, whatever the service asks about meanwhile */
  const subject = computed<number | null>((last) =>
    last && !done.has(last) ? last : (pending.value?.find(isAsked)?.activityId ?? null),
  )
  const { data: match } = usePlanMatch(subject, { every: LOOK_EVERY, when: () => !isEngaged.value })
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
