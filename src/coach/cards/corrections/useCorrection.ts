/*
 * Gives a correction card its current status and the actions to apply, discard or undo it, for
 * laps and heart rate alike. The caller supplies the requests and texts. Each action sends its
 * request, merges the answer into the cached record that the card reads, and only then shows a
 * toast. Applying and undoing also invalidate the training data, since the run's figures have
 * changed.
 */
import { computed } from 'vue'
import type { CorrectionStatus } from '@/lib/api/corrections'
import { unwrapEnvelope, type ApiEnvelope } from '@/lib/requests/envelope'
import type { ErrorTexts } from '@/lib/requests/errors'
import { cacheAnswer, useRead } from '@/lib/requests/read'
import { TRAINING_KEY } from '@/lib/api/schedule'
import { useWrite } from '@/lib/requests/write'
import { toast } from '@/lib/toast'
import { invalidateTraining } from '@/training/reading'
import { useMessageContext } from '../../messages/context'

interface Correction {
  id: number
  status?: CorrectionStatus
}

interface Options<Record extends Correction> {
  /** Part of the cache key, because a lap correction and a heart rate correction may have the same id */
  kind: 'laps' | 'heart-rate'
  correctionId: number
  activityId: number | null
  read: (id: number) => Promise<ApiEnvelope<Record>>
  apply: (id: number) => Promise<ApiEnvelope<Record>>
  discard: (id: number) => Promise<ApiEnvelope<Record>>
  revert: (id: number) => Promise<ApiEnvelope<Record>>
  failed: string
  texts: ErrorTexts
  toasts: { applied: () => string; reverted: string }
}

/** The card's stage and text for each status */
const STATES = {
  DRAFT: { stage: 'open', state: '待确认' },
  APPLIED: { stage: 'done', state: '已应用' },
  REVERTED: { stage: 'past', state: '已失效' },
  DISCARDED: { stage: 'past', state: '已放弃' },
} as const

/**
 * A run's correction, drafted by the coach. Unless the card is read-only, the correction's status is read from the
 * service, because it may have changed since.
 */
export function useCorrection<Record extends Correction>(options: Options<Record>) {
  const { kind, correctionId, activityId, failed, texts, toasts } = options
  const context = useMessageContext()
  const key = [TRAINING_KEY, 'coach-correction', kind, correctionId]
  /** The toasts about applying and undoing replace each other. */
  const notice = { id: key.join('-') }
  const { data: record, refetch } = useRead(key, () => options.read(correctionId), {
    when: () => !context.readOnly,
  })
  // Until the record is read, the card counts as a draft. A status that isn't in the table is
  // shown as a draft, too.
  const known = computed(() => STATES[record.value?.status ?? 'DRAFT'] ?? STATES.DRAFT)
  // Unlike the text above, this doesn't treat an unknown status as a draft: the card shows 待确认 but
  // allows no action.
  const mayAct = computed(() => !context.readOnly && (record.value?.status ?? 'DRAFT') in STATES)

  const becoming = (status: CorrectionStatus) => ({
    failed,
    texts,
    needsRecord: true as const,
    // A failure may mean that the correction has changed elsewhere, so its status is read again.
    onFailed: () => void refetch(),
    // Reads the correction and gives the answer only if it already has the status that this write
    // is meant to bring about; otherwise the result is false.
    async findSent() {
      const answer = unwrapEnvelope(await options.read(correctionId))
      return answer.data.status === status && answer
    },
  })
  const applying = useWrite(options.apply, becoming('APPLIED'))
  const discarding = useWrite(options.discard, becoming('DISCARDED'))
  const reverting = useWrite(options.revert, becoming('REVERTED'))

  // Without an answer, nothing is cached and false tells the caller to stop before its toast.
  // Otherwise the answer's fields replace those of the cached record, and fields it lacks are
  // kept.
  async function cacheRecord(answer: ApiEnvelope<Record> | null): Promise<boolean> {
    if (!answer) return false
    await cacheAnswer({ ...record.value, ...answer.data }, ...key)
    return true
  }
  // Without a known run, the call names none.
  const invalidateRun = () => invalidateTraining(activityId ? { activityId } : {})

  async function revert() {
    if (!(await cacheRecord(await reverting.write(correctionId)))) return
    toast.success(toasts.reverted, notice)
    void invalidateRun()
  }
  async function apply() {
    if (!(await cacheRecord(await applying.write(correctionId)))) return
    toast.success(toasts.applied(), notice)
    void invalidateRun()
  }
  // Discarding leaves the training data alone, and its toast doesn't replace the one about
  // applying or undoing.
  async function discard() {
    if (await cacheRecord(await discarding.write(correctionId))) toast.success('已放弃草稿')
  }

  return {
    record,
    known,
    mayAct,
    apply,
    discard,
    revert,
    isBusy: computed(() => [applying, discarding, reverting].some(({ isSending }) => isSending.value)),
  }
}
