import { computed } from 'vue'
import { adaptivePlanApi, planKeys } from '@/lib/api/generated-plans'
import { holdAnswer, readNow, useRead } from '@/lib/requests/read'
import { useWrite } from '@/lib/requests/write'
import type { DateKey } from '@/lib/time'
import { toast } from '@/lib/toast'
import { dayAdjustmentLabel } from '@/plans/changes/adjustments'
import { markConfirmed } from '@/training/plan/confirmed-days'
import { restoreDays } from '@/plans/calendar/restore-days'
import { loadPlan } from '@/training/plan/shown'
import { planDayKey } from '@/training/plan/weeks'
import { trainingChanged } from '@/training/reading'

/** Whether the coach's own version of these days is what stands there, so that restoring it undoes nothing else */
async function areAsPlanned(planId: number, dates: readonly DateKey[]): Promise<boolean> {
  const { skeleton } = await readNow(planKeys.plan(planId), () => loadPlan(planId))
  return skeleton.weeks
    .flatMap(({ days }) => days)
    .filter((day) => dates.includes(planDayKey(day)))
    .every((day) => dayAdjustmentLabel(day) === null)
}

/** What the coach would change in the days to come, because of what was really run */
export function useEasing() {
  const { data: state } = useRead(planKeys.adaptive, adaptivePlanApi.current)
  /** Worked out; the runner decides. */
  const pending = computed(() => {
    const change = state.value?.pending
    return change?.status === 'PENDING' && change.days?.length ? change : null
  })
  const trigger = computed(() => state.value?.trigger ?? null)
  const planId = computed(() => {
    if (pending.value) return pending.value.planId
    return trigger.value?.eligible ? (trigger.value.planId ?? null) : null
  })
  const days = computed(
    () => new Map((pending.value?.days ?? []).map((day) => [day.date.slice(0, 10), day] as const)),
  )

  const generating = useWrite(adaptivePlanApi.generate, { failed: '生成失败，请重试', needsRecord: true })
  const accepting = useWrite(adaptivePlanApi.accept, { failed: '同步失败，请重试', needsRecord: true })
  const dismissing = useWrite(adaptivePlanApi.dismiss, { failed: '操作失败，请重试' })
  const undoing = useWrite(restoreDays, { failed: '恢复失败，请重试', onFailed: () => trainingChanged() })

  async function generate() {
    const answer = await generating.write()
    if (!answer) return
    await holdAnswer(answer.data, ...planKeys.adaptive)
    if (!pending.value) toast.message(answer.data?.pending?.coachRationale || '当前安排合适，暂无需调整')
  }

  async function undo(id: number, dates: readonly DateKey[]) {
    if (!(await undoing.write(id, dates))) return
    void trainingChanged({ days: dates })
    toast.success('已恢复，课表同步更新')
  }
  async function accept() {
    const id = planId.value!
    const canUndo = await areAsPlanned(id, [...days.value.keys()]).catch(() => false)
    const answer = await accepting.write(id)
    if (!answer) return
    const dates = answer.data?.changedDates ?? []
    await trainingChanged({ days: dates })
    markConfirmed(dates)
    const action = { label: '撤销', onClick: () => void undo(id, dates) }
    toast.success('已同步日历与课表', canUndo ? { action } : undefined)
  }

  async function dismiss() {
    if (!(await dismissing.write(planId.value!))) return
    await holdAnswer(null, ...planKeys.adaptive)
    toast.success('已维持原计划')
  }

  return {
    pending,
    trigger,
    /** Null as long as there is nothing to decide */
    planId,
    /** What would change, by day */
    days,
    isGenerating: generating.isSending,
    isAccepting: accepting.isSending,
    isBusy: computed(() => [generating, accepting, dismissing].some(({ isSending }) => isSending.value)),
    generate,
    accept,
    dismiss,
  }
}
