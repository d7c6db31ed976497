import { computed } from 'vue'
import { answerWith, dataOf } from '@/lib/requests/envelope'
import { aiPlanApi, PLAN_UNDO_ERROR_TEXTS } from '@/lib/api/generated-plans'
import { useWrite } from '@/lib/requests/write'
import { trackEvent } from '@/lib/telemetry'
import { toast } from '@/lib/toast'
import { invalidateTraining } from '@/training/reading'
import { readSameDaySessions, type SameDaySession } from '../removal/removal'

/** For `findSent`: after a lost answer, reads whether the draft has this status. */
export const hasDraftStatus =
  (status: string) =>
  async ([planId]: readonly [number | string, ...unknown[]]) => {
    const record = await dataOf(aiPlanApi.getGeneratedPlan(planId))
    return record.status?.toUpperCase() === status && answerWith(null)
  }

const TEXTS = { ...PLAN_UNDO_ERROR_TEXTS, 'generated-plan-outdated': '这些日子已经过去了' }

/** Applies a draft, or discards it. */
export function useDecision(planId: number | string, isForTeam: boolean) {
  // After a failure the draft is read again: it may have been decided on another device, or by this request if only the
  // answer was lost.
  const common = {
    texts: TEXTS,
    quiet: true,
    touches: () => [invalidateTraining()],
    onFailed: () => invalidateTraining(),
  }
  const applying = useWrite(aiPlanApi.applyGeneratedPlan, {
    failed: '应用失败，请重试。',
    findSent: hasDraftStatus('APPLIED'),
    ...common,
  })
  const rejecting = useWrite(aiPlanApi.rejectGeneratedPlan, {
    failed: '放弃失败，请重试。',
    findSent: hasDraftStatus('REJECTED'),
    ...common,
  })
  const about = { planId: String(planId), source: isForTeam ? 'team' : 'personal' }

  return {
    /** Returns other sessions on the plan's days, or null if applying failed. */
    async apply(choices: object | undefined): Promise<SameDaySession[] | null> {
      const answer = await applying.write(planId, choices)
      if (!answer) return null
      const text = isForTeam ? '团队训练计划已应用到课表' : '训练计划已应用到课表'
      toast.success(text, { id: `plan-${planId}` })
      trackEvent('ai_plan_applied', about)
      return readSameDaySessions(answer.data?.sameDayOthers)
    },
    async reject() {
      if (!(await rejecting.write(planId))) return
      toast.success('已放弃计划草案', { id: `plan-${planId}` })
      trackEvent('ai_plan_rejected', about)
    },
    isBusy: computed(() => applying.isSending.value || rejecting.isSending.value),
    problem: computed(() => applying.problem.value || rejecting.problem.value),
  }
}
