/*
 * Lets the runner ask for easier days, accept or dismiss the suggestion, and take an accepted one
 * back from the toast. The suggestion comes from `useSuggestedEasing`; each action writes to the
 * service first, and only after an answer updates the cached suggestion or invalidates the
 * training data. `accept` finds out before its write whether an undo can be offered, and keeps
 * that in `canUndo` until the answer is there.
 */
import { computed } from 'vue'
import { adaptivePlanApi, PLAN_UNDO_ERROR_TEXTS, planKeys } from '@/lib/api/generated-plans'
import type { PlanDay } from '@/lib/api/plan-skeleton'
import { isSame } from '@/lib/form'
import { RefusedError } from '@/lib/requests/envelope'
import { cacheAnswer } from '@/lib/requests/read'
import { useWrite } from '@/lib/requests/write'
import type { DateKey } from '@/lib/time'
import { toast } from '@/lib/toast'
import { dayAdjustmentLabel } from '@/plans/changes/adjustments'
import { markConfirmed } from '@/training/plan/confirmed-days'
import { useSuggestedEasing } from '@/training/plan/easing'
import { restoreDays } from '@/plans/calendar/restore-days'
import { loadPlan } from '@/training/plan/shown'
import { planDayKey } from '@/training/plan/weeks'
import { undoToastOptions } from '@/training/changing/entry-actions'
import { invalidateTraining } from '@/training/reading'

/** These days of the plan, read from the service again */
async function daysNow(planId: number, dates: readonly DateKey[]): Promise<PlanDay[]> {
  const { skeleton } = (await loadPlan(planId)).data
  return skeleton.weeks.flatMap(({ days }) => days).filter((day) => dates.includes(planDayKey(day)))
}
/** Restoring days also undoes earlier adjustments, so there must be none. */
const areAsPlanned = (days: readonly PlanDay[]) => days.every((day) => dayAdjustmentLabel(day) === null)

/** Restores what was planned, unless somebody has changed these days since they were made easier. */
async function takeBack(planId: number, dates: readonly DateKey[], eased: readonly PlanDay[]) {
  // `eased` is how the days were read right after the acceptance. Any difference from how they are
  // now refuses the undo, so that a later change isn't overwritten.
  if (!isSame(await daysNow(planId, dates), eased)) throw new RefusedError('generated-plan-changed-since')
  return restoreDays(planId, dates)
}

/** The coach's offer to make the coming days easier, and the runner's answer */
export function useEasing() {
  const { pending, trigger, days } = useSuggestedEasing()
  // A pending suggestion comes first. Without one, the trigger's plan counts only if the trigger
  // is eligible; otherwise this is null even if the trigger names a plan.
  const planId = computed(() => {
    if (pending.value) return pending.value.planId
    return trigger.value?.eligible ? (trigger.value.planId ?? null) : null
  })

  const generating = useWrite(adaptivePlanApi.generate, { failed: '生成失败，请重试', needsRecord: true })
  // Another device may have answered the suggestion or changed the days.
  const onFailed = () => invalidateTraining()
  let canUndo = false
  const accepting = useWrite(
    async (id: number) => {
      // Must be read before the days are accepted, because afterwards they would carry this very
      // adjustment. If reading fails, the acceptance still goes ahead, only without an undo.
      canUndo = await daysNow(id, [...days.value.keys()]).then(areAsPlanned, () => false)
      return adaptivePlanApi.accept(id)
    },
    { failed: '同步失败，请重试', needsRecord: true, onFailed },
  )
  const dismissing = useWrite(adaptivePlanApi.dismiss, { failed: '操作失败，请重试', onFailed })
  const undoing = useWrite(takeBack, {
    failed: '恢复失败，请重试',
    texts: PLAN_UNDO_ERROR_TEXTS,
    touches: (_, __, days) => [invalidateTraining({ days })],
    onFailed,
  })

  async function generate() {
    const answer = await generating.write()
    if (!answer) return
    await cacheAnswer(answer.data, ...planKeys.adaptive)
    if (!pending.value) toast.message(answer.data?.pending?.coachRationale || '当前安排合适，暂无需调整')
  }

  async function undo(id: number, dates: readonly DateKey[], eased: readonly PlanDay[]) {
    if (await undoing.write(id, dates, eased)) toast.success('已恢复，课表同步更新')
  }
  async function accept() {
    // Callers must make sure that `planId` isn't null, as `!` checks nothing at run time. The
    // constant keeps the accepted plan for the undo, even if `planId` changes meanwhile.
    const id = planId.value!
    const answer = await accepting.write(id)
    if (!answer) return
    const dates = answer.data?.changedDates ?? []
    // False if the days had been adjusted before, null if they can't be read now; in both cases
    // the toast is given no undo.
    const eased = canUndo && (await daysNow(id, dates).catch(() => null))
    await invalidateTraining({ days: dates })
    markConfirmed(dates)
    toast.success('已同步日历与课表', undoToastOptions(eased ? () => undo(id, dates, eased) : undefined))
  }

  async function dismiss() {
    if (!(await dismissing.write(planId.value!))) return
    await cacheAnswer(null, ...planKeys.adaptive)
    // Not awaited, so the toast appears without waiting for the training data.
    void invalidateTraining()
    toast.success('已维持原计划')
  }

  return {
    pending,
    trigger,
    /** Null if there is no suggestion and none can be generated */
    planId,
    days,
    isGenerating: generating.isSending,
    isAccepting: accepting.isSending,
    isBusy: computed(() => [generating, accepting, dismissing].some(({ isSending }) => isSending.value)),
    generate,
    accept,
    dismiss,
  }
}
