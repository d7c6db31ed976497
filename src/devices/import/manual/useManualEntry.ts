/*
 * Runs the form for an activity that no device recorded: it checks and stores the entry, then
 * uploads its photos under the id in the answer. `create` goes through `manualFault`, `write` and
 * `uploadPhotos` in that order, since a photo can be sent only once the activity has an id. The
 * reset comes last, because it empties the photo list. If the scope ends during the upload,
 * `isGone` suppresses the reset and the callback, but the runner still gets the toast.
 */
import { computed, onScopeDispose, reactive, ref, shallowRef, watch } from 'vue'
import { answerWith, dataOf, rawErrorMessage } from '@/lib/requests/envelope'
import type { TrainResult } from '@/lib/api/records'
import { scheduleApi } from '@/lib/api/schedule'
import { compressImageForUpload, isImageFile } from '@/lib/image-compression'
import { useForm } from '@/lib/form'
import { openPage } from '@/lib/navigation'
import { runnerId } from '@/lib/session'
import { trackEvent } from '@/lib/telemetry'
import { toast } from '@/lib/toast'
import { invalidateTraining, useTraining } from '@/training/reading'
import { newAttemptId } from '../import-events'
import { manualActivityPayload, manualFault, newManualActivity, startOfJustEnded } from './manual-entry'

export interface ProofPhoto {
  file: File
  name: string
  previewUrl: string
}

export type ManualEntryForm = ReturnType<typeof useManualEntry>

type ManualBody = ReturnType<typeof manualActivityPayload>

/**
 * Finds the activity if a failed attempt to create it has succeeded after all: a new manual entry at that minute, with
 * the same name and distance if the runner entered them.
 */
async function findSaved([sent]: [entry: object], isNew: (one: TrainResult) => boolean) {
  // The date is sent with seconds, such as 2024-05-01T07:30:00. Its first 10 characters give the
  // day to query, its first 16 the minute to compare.
  const { date, name, distanceKm } = sent as ManualBody
  const day = date.slice(0, 10)
  const range = { dateFrom: day, dateTo: day, userId: runnerId.value! }
  const data = await dataOf(scheduleApi.querySchedule(range))
  // If 10 km was sent, a stored 10.004 matches and 10.02 doesn't. An activity without a summary
  // counts as 0 km.
  const saved = data.trainResults.find(
    ({ trainResult, summary }) =>
      isNew(trainResult) &&
      trainResult.entrySource === 'MANUAL' &&
      trainResult.date.slice(0, 16) === date.slice(0, 16) &&
      (!name || trainResult.name === name) &&
      (distanceKm === undefined || Math.abs((summary?.distance ?? 0) - distanceKm) < 0.01),
  )
  return saved && answerWith(saved)
}

/** Creates an activity, and adds its photos. */
export function useManualEntry(onCreated: () => void) {
  // A shallowRef doesn't notice changes inside its array, so each change must assign a new one.
  // The preview URLs stay allocated until removePhotos revokes them.
  const photos = shallowRef<readonly ProofPhoto[]>([])
  /** The activity is stored. Its photos are uploaded even if the form is closed meanwhile. */
  const isUploading = ref(false)
  const form = useForm('manual-activity', newManualActivity(), {
    hasMore: () => photos.value.length > 0 && !isUploading.value,
  })
  /** Until the runner chooses a time, the activity is assumed to have just ended. */
  let suggestedStart = startOfJustEnded(null)
  // If 1800 seconds are entered at 08:00, the suggested start moves back to 07:30. A date that
  // differs from the last suggestion is the runner's own and stays.
  watch(
    () => form.values.seconds,
    (seconds) => {
      if (form.values.date === suggestedStart) form.values.date = suggestedStart = startOfJustEnded(seconds)
    },
  )
  const photoProblem = ref('')
  const isPreparing = ref(false)
  let isGone = false

  const { training: sameDay } = useTraining(() => {
    const day = form.values.date.slice(0, 10)
    return day ? { dateFrom: day, dateTo: day } : null
  })
  const {
    write,
    isSending: isStoring,
    problem,
  } = form.useWrite(scheduleApi.createManualTrainData, {
    failed: '创建失败',
    quiet: true,
    needsRecord: true,
    known: () => sameDay.value?.trainResults.map(({ trainResult }) => trainResult),
    findSent: findSaved,
    onFailed: (failure) => track('manual_activity_failed', { reason: rawErrorMessage(failure) || 'network' }),
  })

  const isSending = computed(() => isStoring.value || isUploading.value)

  // Replaced at the start of each attempt, so that its later events carry the same id and measure
  // their duration from the same moment.
  let attempt = { attemptId: '', startedAt: 0 }
  function track(
    event: 'manual_activity_started' | 'manual_activity_completed' | 'manual_activity_failed',
    props: Record<string, unknown> = {},
  ) {
    const { attemptId, startedAt } = attempt
    const durationMs = Date.now() - startedAt
    trackEvent(event, { proofCount: photos.value.length, durationMs, attemptId, ...props })
  }

  async function create() {
    // Photos that are still being compressed would miss the upload and then be lost in the reset,
    // so creating waits for them.
    if (isSending.value || isPreparing.value) return
    // An empty fault also clears the problem left by the previous attempt.
    problem.value = manualFault(form.values)
    if (problem.value) return
    attempt = { attemptId: newAttemptId(), startedAt: Date.now() }
    track('manual_activity_started')
    const answer = await write(manualActivityPayload(form.values, runnerId.value!))
    if (!answer) return
    const { id } = answer.data.trainResult
    isUploading.value = true
    const missing = await uploadPhotos(id)
    isUploading.value = false
    track('manual_activity_completed')
    void invalidateTraining()
    if (!isGone) {
      reset()
      onCreated()
    }
    const action = { label: '去看看', onClick: () => openPage('activity', { id }) }
    if (missing)
      toast.warning(`训练已保存，${missing} 张照片未上传，可在详情页补传`, { duration: 10_000, action })
    else toast.success('训练已保存', { action })
  }

  /** Returns how many photos weren't uploaded. */
  async function uploadPhotos(id: number): Promise<number> {
    let missing = 0
    // The loop keeps the array it started with, so emptying `photos` when the scope ends doesn't
    // cut the upload short. A failed photo is counted and the next one is still sent.
    for (const { file, name } of photos.value) {
      const answer = await scheduleApi.uploadTrainProof(id, file, name).catch(() => null)
      if (answer?.code !== 200) missing += 1
    }
    return missing
  }

  async function addPhotos(files: readonly File[]) {
    if (!files.length) return
    isPreparing.value = true
    photoProblem.value = ''
    const refused: string[] = []
    for (const picked of files) {
      const file = isImageFile(picked) ? await compressImageForUpload(picked) : null
      // The cleanup in onScopeDispose has already run by then, so a preview URL created now would
      // never be revoked.
      if (isGone) return
      if (!file) refused.push(picked.name)
      else {
        const photo = { file, name: picked.name || file.name, previewUrl: URL.createObjectURL(file) }
        photos.value = [...photos.value, photo]
      }
    }
    isPreparing.value = false
    if (refused.length) photoProblem.value = `图片无法处理：${refused.join('、')}`
  }
  // Photos are matched by identity: `removed` must hold the objects from the list, not copies.
  function removePhotos(removed: readonly ProofPhoto[]) {
    for (const { previewUrl } of removed) URL.revokeObjectURL(previewUrl)
    photos.value = photos.value.filter((photo) => !removed.includes(photo))
  }
  onScopeDispose(() => {
    isGone = true
    removePhotos(photos.value)
  })

  function reset() {
    removePhotos(photos.value)
    form.restart(newManualActivity())
    // The watcher compares against this value. Without the update, it would take the new form's
    // date for one the runner chose.
    suggestedStart = form.values.date
    problem.value = photoProblem.value = ''
  }

  return reactive({
    form: form.values,
    isBegun: form.isChanged,
    photos,
    isPreparing,
    isSending,
    problem: computed(() => problem.value || photoProblem.value),
    create,
    addPhotos,
    removePhotos,
    mayClose: form.mayClose,
  })
}
