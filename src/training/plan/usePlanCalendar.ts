import { computed, inject, provide, type InjectionKey } from 'vue'
import { useToday } from '@/lib/account/clock'
import { aiPlanApi, type PlanVersion } from '@/lib/api/generated-plans'
import { useWrite } from '@/lib/requests/write'
import { useConfirmDialog } from '@/lib/confirm'
import { trackEvent } from '@/lib/telemetry'
import type { DateKey } from '@/lib/time'
import { toast } from '@/lib/toast'
import { invalidateTraining } from '@/training/reading'
import { dateSpanText } from './goals'
import { overlapsOtherPlan } from './versions'
import { NOTHING_SCHEDULED_TEXT, useProposals } from './useProposals'

const ALL_PAST = '这份课表的日子都已经过去，无可用安排。'

const TAKEN = {
  title: '日历里已有另一份课表',
  description:
    '两份一起练，量会叠在一起。换成这份，这些天里还没练的课都会被换掉，你自己排的也一样，练过的不会动；先放在旁边，就一周一周对着确认。',
  confirmText: '换成这份',
  cancelText: '先放在旁边',
}

const applyText = (span: string) =>
  `确认后，${span ? `${span} 的课` : '这份计划'}会排进课表，日历和记录页里都能看到。这几天里还没练的课会被这份计划换掉——包括其他版本生成的 AI 课程，你自己排的也一样；已经练过的不会动。`

/**
 * Puts a plan into the calendar. Its sessions are first proposed there, and the runner confirms them week by week or
 * withdraws them; or all of them are put in at once.
 */
export function usePlanCalendar(
  planId: () => number | null,
  days: () => readonly DateKey[],
  versions: () => readonly PlanVersion[],
) {
  const today = useToday()
  const { confirm } = useConfirmDialog()
  const { daysOf, isBusy, confirmWeek, discard } = useProposals('library')
  /** Days that still have to be confirmed */
  const waiting = computed(() => daysOf(planId() ?? 0))
  const toastNothingWritten = (itsDays: readonly DateKey[]) =>
    toast.error(itsDays.every((day) => day < today.value) ? ALL_PAST : NOTHING_SCHEDULED_TEXT)

  const proposing = useWrite(aiPlanApi.proposeGeneratedPlan, { failed: '放入日历失败，请重试' })
  const applying = useWrite(aiPlanApi.applyGeneratedPlan, {
    failed: '应用失败，请重试',
    // The plan may have been applied nevertheless, and then the calendar must show it.
    onFailed: () => invalidateTraining(),
  })

  /** Proposes the shown plan, or another block of it; if it replaces another plan, it is put in at once. */
  async function propose(id = planId()!, itsDays = days()) {
    const coming = itsDays.filter((day) => day >= today.value)
    if (overlapsOtherPlan(coming, versions(), id) && (await confirm(TAKEN))) return putIn(id, itsDays)
    const answer = await proposing.write(id)
    if (!answer) return
    void invalidateTraining({ days: itsDays })
    const written = answer.data?.written ?? 0
    if (!written) return toastNothingWritten(itsDays)
    trackEvent('plan_proposed', { planId: id, source: 'library' })
    toast.success(`已放入日历，${written} 天待确认`)
  }

  async function apply() {
    const isAgreed = await confirm({
      title: '应用这份课表？',
      description: applyText(dateSpanText(days())),
      confirmText: '应用课表',
    })
    if (isAgreed) await putIn(planId()!, days())
  }

  async function putIn(id: number, itsDays: readonly DateKey[]) {
    const answer = await applying.write(id)
    if (!answer) return
    void invalidateTraining({ days: itsDays })
    const written = answer.data?.createdTrainSets?.length ?? 0
    const past = (answer.data?.skipped ?? []).filter(({ reason }) => reason === 'historical-date').length
    if (!written) return void toast.error(past ? ALL_PAST : NOTHING_SCHEDULED_TEXT)
    toast.success(past ? `已写入 ${written} 天，${past} 天已经过去，跳过了` : '课表已应用到训练日历')
  }

  return {
    waiting,
    /** `waiting` for any plan */
    waitingOf: daysOf,
    isBusy: computed(() => isBusy.value || proposing.isSending.value || applying.isSending.value),
    isProposing: proposing.isSending,
    propose,
    confirmWeek: () => confirmWeek(planId()!),
    discard: () => discard(planId()!),
    apply,
  }
}
type PlanCalendar = ReturnType<typeof usePlanCalendar>

const KEY: InjectionKey<PlanCalendar> = Symbol('plan-calendar')

/** One for the whole page, so that two of its buttons can't send the same thing twice. */
export function providePlanCalendar(...plan: Parameters<typeof usePlanCalendar>) {
  const calendar = usePlanCalendar(...plan)
  provide(KEY, calendar)
  return calendar
}

export const useOwnPlanCalendar = (): PlanCalendar => inject(KEY)!
