import { computed, getCurrentInstance, ref, watch } from 'vue'
import { useToday } from '@/lib/account/clock'
import { useConfirmDialog } from '@/lib/confirm'
import { useForm } from '@/lib/form'
import { outbox } from '@/lib/outbox'
import { randomUuidV4 } from '@/lib/random-uuid'
import { toast } from '@/lib/toast'
import {
  joinPlan,
  keepLinkedStrengthPlan,
  logDraftOfPlan,
  newStrengthLogDraft,
  type StrengthLogDraft,
} from './draft'
import { strengthLogs, type LogRequest } from './open'
import { logFault } from './payload'

const askToDiscard = () =>
  useConfirmDialog().confirm({
    title: '放弃这次记录？',
    description: '已填内容将不会保留。',
    confirmText: '放弃',
    cancelText: '继续填',
    variant: 'destructive',
  })

/** Who trains twice a week opens the app no more often. */
const KEPT_DAYS = 14

/** One session while it is written down, set by set, until it is sent off. */
export function useStrengthLog({ plan, draft, unsent }: LogRequest, onSaved: () => unknown) {
  const today = useToday()
  const form = useForm(
    `strength-log:${unsent?.id ?? draft?.draftId ?? plan?.id ?? 'new'}`,
    draft ?? (plan && logDraftOfPlan(plan)) ?? newStrengthLogDraft(today.value),
    // What was begun yesterday was done yesterday.
    { merge: (typed) => typed, days: KEPT_DAYS, ask: askToDiscard },
  )
  const { values } = form
  const blank = JSON.parse(JSON.stringify(values)) as StrengthLogDraft
  /** Out of the outbox: from now on it lies here, and nowhere else. */
  async function takeBack(id: string) {
    const entry = await outbox.take(strengthLogs, id)
    if (!entry) return false
    form.settle(blank)
    values.draftId = entry.payload.draftId
    form.lost.value = entry.lost && { sent: [entry.lost], known: null }
    return true
  }
  // After a reload it is here already, with what was typed since.
  if (unsent && !form.isChanged.value) {
    Object.assign(values, JSON.parse(JSON.stringify(unsent.payload)))
    void takeBack(unsent.id).then((isHere) => {
      if (isHere) return
      form.end()
      onSaved()
    })
  }

  watch(
    () => [values.date, values.kind] as const,
    ([date, kind]) => {
      values.plan = keepLinkedStrengthPlan(values.plan, date, kind)
    },
    { flush: 'sync' },
  )

  // ---- Saving ----

  // In a basement nothing can be fetched any more.
  void strengthLogs.load()

  const isBusy = ref(false)
  const problem = ref('')
  const hasTried = ref(false)
  /** Tells what is missing from the first try on, and nothing that is no longer missing. */
  const fault = computed(() => (hasTried.value ? logFault(values, today.value) : null))
  const component = getCurrentInstance()

  async function submitStrengthLog() {
    if (isBusy.value) return
    hasTried.value = true
    if (fault.value) return
    isBusy.value = true
    problem.value = ''
    values.draftId ||= randomUuidV4()
    const lost = (form.lost.value?.sent[0] ?? null) as StrengthLogDraft | null
    const sending = outbox.send(strengthLogs, { ...values }, { id: values.draftId, lost })
    // From here on it is safe, and the form may close.
    form.end()
    const { state, id, problem: refusal } = await sending
    isBusy.value = false
    if (state === 'waiting') toast.message('暂时连不上，恢复后会自动保存')
    if (state !== 'refused') return onSaved()
    if (component?.isUnmounted) return toast.error(refusal)
    problem.value = refusal
    await takeBack(id)
  }

  return {
    values,
    mayClose: form.mayClose,
    hasTried,
    fault,
    problem,
    isBusy,
    submitStrengthLog,
    join(planned: StrengthLogDraft) {
      const joined = joinPlan(values, planned)
      if (form.isChanged.value) Object.assign(values, joined)
      else form.restart(joined)
    },
  }
}
