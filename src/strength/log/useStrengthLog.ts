import { computed, getCurrentInstance, ref, watch } from 'vue'
import { useToday } from '@/lib/account/clock'
import { useConfirmDialog } from '@/lib/confirm'
import { useForm } from '@/lib/form'
import { outbox } from '@/lib/outbox'
import { randomUuidV4 } from '@/lib/random-uuid'
import { toast } from '@/lib/toast'
import {
  addPlannedSession,
  keepLinkedStrengthPlan,
  logDraftOfPlan,
  newStrengthLogDraft,
  type StrengthLogDraft,
} from './draft'
import { strengthLogOutbox, type StrengthLogRequest } from './open'
import { strengthLogFault } from './payload'

const askToDiscard = () =>
  useConfirmDialog().confirm({
    title: '放弃这次记录？',
    description: '已填内容将不会保留。',
    confirmText: '放弃',
    cancelText: '继续填',
    variant: 'destructive',
  })

/** Some runners only open the app when they train, so a draft has to last until their next session. */
const KEPT_DAYS = 14

/** Sessions that are only in the coach's plan have no id. */
const nameOf = ({ draftId, date, title }: StrengthLogDraft) => draftId || `${date} ${title}`

/** One strength log, from its first set until it is sent */
export function useStrengthLog({ plan, draft, unsent }: StrengthLogRequest, onSaved: () => unknown) {
  const today = useToday()
  const form = useForm(
    `strength-log:${unsent?.id ?? (draft && nameOf(draft)) ?? plan?.id ?? 'new'}`,
    draft ?? (plan && logDraftOfPlan(plan)) ?? newStrengthLogDraft(today.value),
    // A draft from yesterday is about yesterday, so it is restored unchanged.
    { merge: (typed) => typed, days: KEPT_DAYS, ask: askToDiscard },
  )
  const { values } = form
  const blank = JSON.parse(JSON.stringify(values)) as StrengthLogDraft
  /** Takes the log out of the outbox, so that it is only in this form. Returns false if the outbox no longer has it. */
  async function takeBack(id: string) {
    const entry = await outbox.take(strengthLogOutbox, id)
    if (!entry) return false
    form.markStored(blank)
    values.draftId = entry.payload.draftId
    form.lost.value = entry.lost && { sent: [entry.lost], known: null }
    return true
  }
  // A form that is already changed has restored this log after a reload, with everything that was typed since.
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

  // Load the code for sending now: later there may be no network, for example in a basement.
  void strengthLogOutbox.load()

  const isBusy = ref(false)
  const problem = ref('')
  const hasTried = ref(false)
  /** The first fault that the log has now. Nothing is reported before the first attempt to save. */
  const fault = computed(() => (hasTried.value ? strengthLogFault(values, today.value) : null))
  const component = getCurrentInstance()

  async function submitStrengthLog() {
    if (isBusy.value) return
    hasTried.value = true
    if (fault.value) return
    isBusy.value = true
    problem.value = ''
    values.draftId ||= randomUuidV4()
    const lost = (form.lost.value?.sent[0] ?? null) as StrengthLogDraft | null
    const sending = outbox.add(strengthLogOutbox, { ...values }, { id: values.draftId, lost })
    // The outbox keeps the log now, so the form can forget its draft.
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
    isChanged: form.isChanged,
    mayClose: form.mayClose,
    hasTried,
    fault,
    problem,
    isBusy,
    submitStrengthLog,
    join(planned: StrengthLogDraft) {
      const joined = addPlannedSession(values, planned)
      if (form.isChanged.value) Object.assign(values, joined)
      else form.restart(joined)
    },
  }
}
