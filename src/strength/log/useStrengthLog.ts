import { computed, onMounted, ref, watch } from 'vue'
import { useToday } from '@/lib/account/clock'
import { unwrapEnvelope } from '@/lib/requests/envelope'
import type { TrainSet } from '@/lib/api/records'
import { scheduleApi } from '@/lib/api/schedule'
import { strengthConditioningApi, type StrengthLogPayload } from '@/lib/api/strength'
import { isUnanswered } from '@/lib/requests/unanswered'
import { useWrite } from '@/lib/requests/write'
import { useConfirmDialog } from '@/lib/confirm'
import { isSame, useForm } from '@/lib/form'
import { onNews } from '@/lib/news'
import { randomUuidV4 } from '@/lib/random-uuid'
import { toast } from '@/lib/toast'
import { trainingChanged } from '@/training/reading'
import { findLibraryExercise } from '../library/load'
import {
  joinPlan,
  keepLinkedStrengthPlan,
  logDraftOfPlan,
  newStrengthLogDraft,
  type StrengthLogDraft,
} from './draft'
import { buildStrengthLogPayload, logFault, verifyExerciseIdentity } from './payload'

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

/** One session while it is written down, set by set, and its way to the service. */
export function useStrengthLog(plan: TrainSet | null, onSaved: () => unknown, draft?: StrengthLogDraft) {
  const today = useToday()
  const form = useForm(
    `strength-log:${draft?.draftId ?? plan?.id ?? 'new'}`,
    draft ?? (plan && logDraftOfPlan(plan)) ?? newStrengthLogDraft(today.value),
    // What was begun yesterday was done yesterday.
    { merge: (typed) => typed, days: KEPT_DAYS, ask: askToDiscard },
  )
  const { values } = form

  watch(
    () => [values.date, values.kind] as const,
    ([date, kind]) => {
      values.plan = keepLinkedStrengthPlan(values.plan, date, kind)
    },
    { flush: 'sync' },
  )

  // ---- Saving ----

  /**
   * An earlier try was stored, and the runner has gone on correcting: it makes way for what stands here now, unless a
   * watch recorded more than these sets.
   */
  async function replaceStored(id: number | null, wanted: StrengthLogPayload) {
    const stored = id === null ? null : unwrapEnvelope(await scheduleApi.getTrainResultById(id)).data
    wanted.draftId = values.draftId = randomUuidV4()
    if (stored?.trainResult.data?.length) {
      form.lost.value = null
      throw new Error('该记录已存在')
    }
    if (stored) unwrapEnvelope(await scheduleApi.deleteTrainData(stored.trainResult.id))
  }

  const { write, isSending, problem } = useWrite(strengthConditioningApi.log, {
    failed: '记录失败，请重试',
    quiet: true,
    needsRecord: true,
    form,
    async findLost([sent], [wanted]) {
      const { recorded, trainResultId } = unwrapEnvelope(
        await strengthConditioningApi.draftStatus(sent.draftId),
      ).data
      if (!recorded) return null
      if (isSame(sent, wanted)) return { code: 200, data: { alreadyThere: false } }
      await replaceStored(trainResultId, wanted)
      return null
    },
    onFailed(failure) {
      values.awaitsNetwork = isUnanswered(failure)
    },
  })

  const isChecking = ref(false)
  const hasTried = ref(false)
  /** Tells what is missing from the first try on, and nothing that is no longer missing. */
  const fault = computed(() => (hasTried.value ? logFault(values, today.value) : null))
  async function submitStrengthLog() {
    if (isChecking.value || isSending.value) return
    hasTried.value = true
    if (fault.value) return
    isChecking.value = true
    const identities = await Promise.all(
      values.exercises.map((exercise) => verifyExerciseIdentity(exercise, findLibraryExercise)),
    )
    isChecking.value = false
    values.draftId ||= randomUuidV4()
    const { date } = values
    const answer = await write(buildStrengthLogPayload(values, identities))
    if (!answer) return
    // The form is still there while it closes.
    stopWaiting()
    void trainingChanged({ days: [date] })
    toast.success(answer.data.alreadyThere ? '该记录已存在' : '已保存')
    onSaved()
  }

  // ---- Without a network it waits, and goes by itself as soon as there is one ----

  const content = computed(() => JSON.stringify({ ...values, draftId: '', awaitsNetwork: false }))
  watch(
    content,
    () => {
      values.awaitsNetwork = false
    },
    { flush: 'sync' },
  )
  const sendWaiting = () => values.awaitsNetwork && void submitStrengthLog()
  onMounted(sendWaiting)
  const stopWaiting = onNews('training', sendWaiting)

  return {
    values,
    mayClose: form.mayClose,
    hasTried,
    fault,
    problem,
    isBusy: computed(() => isChecking.value || isSending.value),
    isChecking,
    submitStrengthLog,
    join(session: TrainSet) {
      const joined = joinPlan(values, session)
      if (form.isChanged.value) Object.assign(values, joined)
      else form.restart(joined)
    },
  }
}
