import { ref, type Ref } from 'vue'
import { TRAIN_RESULT_ERROR_TEXTS } from '@/editing/schedule-errors'
import type { TrainResultItem } from '@/lib/api/records'
import { scheduleApi } from '@/lib/api/schedule'
import { useConfirmDialog } from '@/lib/confirm'
import { businessCodeOf, unwrapEnvelope } from '@/lib/api/envelope'
import { resolveErrorText } from '@/lib/api/errors'
import { changed, forget, holdAnswer } from '@/lib/api/read'
import { useScheduleStore } from '@/training/schedule'
import { toast } from '@/lib/toast'
import { notifyFailure } from '@/lib/api/transport'

/** It was deleted, here or elsewhere: there is nothing to try again. */
export const isGone = (failure: unknown) => businessCodeOf(failure) === 'train-result-not-found'

/** What a runner changes about one activity as a whole. */
export function useActivityActions(activity: Ref<TrainResultItem | undefined>) {
  const schedule = useScheduleStore()
  const { confirm } = useConfirmDialog()
  const isBusy = ref(false)

  const dayOf = ({ trainResult }: TrainResultItem) => trainResult.date.slice(0, 10)

  /** Answers whether the service took it; a refusal shows its reason and changes nothing. */
  async function attempt(change: () => Promise<unknown>, fallback: string): Promise<boolean> {
    const item = activity.value
    if (!item || isBusy.value) return false
    isBusy.value = true
    try {
      await change()
      return true
    } catch (failure) {
      notifyFailure(failure, resolveErrorText(failure, fallback, TRAIN_RESULT_ERROR_TEXTS))
      if (isGone(failure)) {
        void changed('activity', item.trainResult.id)
        schedule.clearCache(true, [dayOf(item)])
      }
      return false
    } finally {
      isBusy.value = false
    }
  }

  /** Under its id, so that a late answer never shows over another activity. */
  function hold(changed: TrainResultItem) {
    holdAnswer(changed, 'activity', changed.trainResult.id)
    schedule.clearCache(true, [dayOf(changed)])
  }

  async function rename(text: string) {
    const item = activity.value
    const name = text.trim()
    if (!item || !name || name === item.trainResult.name) return true
    const isRenamed = await attempt(async () => {
      const answer = await scheduleApi.updateTrainResultName(item.trainResult.id, name)
      hold(unwrapEnvelope(answer).data)
    }, '更新名称失败')
    if (isRenamed) toast.success('训练名称已更新')
    return isRenamed
  }

  async function toggleVisibility() {
    const item = activity.value
    if (!item) return
    const visibility = item.trainResult.visibility === 'PRIVATE' ? 'TEAM' : 'PRIVATE'
    const isWanted =
      visibility === 'TEAM' ||
      (await confirm({
        title: '仅自己可见？',
        description: '这条训练会离开团队资料、排行、日历、计划完成状态和团队 AI 分析。',
        confirmText: '设为仅自己可见',
        variant: 'destructive',
      }))
    if (!isWanted) return
    const isChanged = await attempt(async () => {
      unwrapEnvelope(await scheduleApi.updateTrainResultVisibility(item.trainResult.id, visibility))
      hold({ ...item, trainResult: { ...item.trainResult, visibility } })
    }, '更新可见性失败')
    if (isChanged) toast.success(visibility === 'PRIVATE' ? '已设为仅自己可见' : '已设为团队可见')
  }

  /** Answers whether the activity is gone. */
  async function remove(): Promise<boolean> {
    const item = activity.value
    if (!item) return false
    const isWanted = await confirm({
      title: '确认删除',
      description: '删除后不可恢复，笔记、体感反馈与圈距校正将一并清除。',
      confirmText: '删除',
      variant: 'destructive',
    })
    if (!isWanted) return false
    const { id } = item.trainResult
    const isDeleted = await attempt(
      async () => unwrapEnvelope(await scheduleApi.deleteTrainData(id)),
      '删除失败',
    )
    if (!isDeleted) return false
    // The browser's Forward button asks for it again.
    forget('activity', id)
    schedule.clearCache(true, [dayOf(item)])
    toast.success('训练记录已删除')
    return true
  }

  return { isBusy, rename, toggleVisibility, remove }
}
