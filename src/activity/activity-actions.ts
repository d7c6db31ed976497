import { onScopeDispose, ref, type Ref } from 'vue'
import { undoToastOptions, useCalendarEntryActions } from '@/training/changing/entry-actions'
import {
  ACTIVITY_CHANGE_TEXTS,
  CHANGE_FAILED_TEXT,
  TRAIN_RESULT_ERROR_TEXTS,
} from '@/training/changing/schedule-errors'
import { useAiConsent } from '@/lib/account/consent'
import { businessCodeOf } from '@/lib/requests/envelope'
import { removeCached } from '@/lib/requests/read'
import type { TrainResultItem } from '@/lib/api/records'
import { scheduleApi, trainingKeys } from '@/lib/api/schedule'
import { wait } from '@/lib/requests/transport'
import { useWrite } from '@/lib/requests/write'
import { toast } from '@/lib/toast'
import { dayOfActivity, invalidateTraining } from '@/training/reading'
import { invalidateAfterFailure, toastChange } from './change-toast'
import { activityTrimOf } from './corrections/trim/trim'

const POLL_MS = 2500
/** A minute and a half in all */
const MAX_POLLS = 36

const GONE = 'train-result-not-found'

/** True if the activity was deleted, or if the runner may not see it. A retry wouldn't help then. */
export const meansActivityDeleted = (failure: unknown) => businessCodeOf(failure) === GONE

/** Changes that concern one activity as a whole */
export function useActivityActions(activity: Ref<TrainResultItem | undefined>) {
  const service = useCalendarEntryActions()

  const { write: sendName, isSending: isRenaming } = useWrite(scheduleApi.updateTrainResultName, {
    failed: '更新名称失败',
    texts: TRAIN_RESULT_ERROR_TEXTS,
    needsRecord: true,
    touches: (record) => [invalidateTraining({ record })],
    onFailed: (failure, activityId) => meansActivityDeleted(failure) && invalidateTraining({ activityId }),
  })

  /** Resolves to false if saving failed; an empty or unchanged name isn't sent and counts as saved. */
  async function rename(text: string): Promise<boolean> {
    const item = activity.value
    const name = text.trim()
    if (!item || !name || name === item.trainResult.name) return true
    if (!(await sendName(item.trainResult.id, name))) return false
    toast.success('训练名称已更新')
    return true
  }

  /** Only starts the job: the coach takes a moment to read the run. */
  const { write: sendForName } = useWrite(scheduleApi.regenerateTrainResultName, {
    failed: 'AI 起名失败，稍后重试',
    texts: TRAIN_RESULT_ERROR_TEXTS,
  })
  const isNaming = ref(false)
  let isGoneFromPage = false
  onScopeDispose(() => (isGoneFromPage = true))
  async function askForName() {
    const { id, name } = activity.value?.trainResult ?? {}
    if (!id || isNaming.value || !(await useAiConsent().ensureAiConsent())) return
    isNaming.value = true
    try {
      if (await sendForName(id)) await awaitName(id, name)
    } finally {
      isNaming.value = false
    }
  }
  async function awaitName(id: number, before: string | null | undefined) {
    for (let polls = 0; polls < MAX_POLLS; polls++) {
      await wait(POLL_MS)
      if (isGoneFromPage || activity.value?.trainResult.id !== id) return
      const record = await scheduleApi.getTrainResultById(id).then(
        (answer) => (answer.code === 200 ? answer.data : null),
        () => null,
      )
      const { name, nameGenerationStatus } = record?.trainResult ?? {}
      if (!record || nameGenerationStatus === 'PENDING') continue
      void invalidateTraining({ record })
      if (nameGenerationStatus === 'SUCCEEDED') toast.success(`已起名：${name}`)
      // A name that the runner typed meanwhile ended the search.
      else if (name === before) toast.error('未生成新名称')
      return
    }
    toast.info('AI 起名中，稍后刷新查看')
  }

  async function toggleVisibility() {
    const item = activity.value
    if (!item) return
    const visibility = item.trainResult.visibility === 'PRIVATE' ? 'TEAM' : 'PRIVATE'
    if (!(await service.changeVisibility(item.trainResult.id, visibility))) return
    void invalidateTraining({ record: { ...item, trainResult: { ...item.trainResult, visibility } } })
  }

  /** Resolves to true if the activity was deleted */
  async function remove(): Promise<boolean> {
    const item = activity.value
    if (!item) return false
    const { id } = item.trainResult
    const question = {
      description: '删除后不可恢复，笔记、体感反馈与圈距校正将一并清除。',
      confirmText: '删除',
    }
    if (!(await service.deleteActivity(id, question))) return false
    // Drop the cached copy, or the browser's Forward button would still show the deleted activity.
    removeCached(...trainingKeys.activity(id))
    void invalidateTraining({ days: [dayOfActivity(item)] })
    toast.success('训练记录已删除')
    return true
  }

  const { write: sendUntrim, isSending: isUntrimming } = useWrite(scheduleApi.untrimTrainData, {
    failed: CHANGE_FAILED_TEXT,
    texts: ACTIVITY_CHANGE_TEXTS,
    needsRecord: true,
    touches: (record) => [invalidateTraining({ record })],
    onFailed: (_, activityId) => invalidateAfterFailure({ activityId }),
  })
  async function untrim(id: number) {
    if (await sendUntrim(id)) toastChange('已撤销裁剪')
  }
  /** If the run had been trimmed before, there is no undo: it would also bring back what was cut off earlier. */
  function showTrimmed(record: TrainResultItem) {
    const wasWhole = !activityTrimOf(activity.value?.trainResult.nativeMetricsJson)
    void invalidateTraining({ record })
    toastChange('已裁剪', undoToastOptions(wasWhole ? () => untrim(record.trainResult.id) : undefined))
  }

  return {
    isRenaming,
    rename,
    isNaming,
    askForName,
    toggleVisibility,
    isRemoving: service.isDeletingActivity,
    remove,
    isUntrimming,
    untrim,
    showTrimmed,
  }
}
