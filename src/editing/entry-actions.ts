import type { ApiEnvelope, TrainResult, TrainResultItem, TrainSet } from '@/lib/api/records'
import { scheduleApi } from '@/lib/api/schedule'
import { useConfirmDialog, type ConfirmRequest } from '@/lib/confirm'
import { unwrapEnvelope } from '@/lib/api/envelope'
import { runnerId } from '@/lib/session'
import { toast } from '@/lib/toast'
import { notifyFailure } from '@/lib/api/transport'
import type { PlanEntry } from '@/training/entries/entries'
import { positiveId } from '@/training/entries/plan-match'
import { bulkDeleteDescription } from './batch-selection'
import { scheduleErrorText, trainResultErrorText } from './schedule-errors'

type Undo = () => unknown

/** The button that takes a change back, beside the notice of it */
export const withUndo = (undo?: Undo) => (undo ? { action: { label: '撤销', onClick: undo } } : {})

/**
 * What can be done with the entries of the training lists. Each operation asks where it destroys something, says why it
 * failed, and answers whether anything changed; the caller then has its lists read again.
 */
export function useCalendarEntryActions() {
  const { confirm } = useConfirmDialog()
  const isWanted = (question: ConfirmRequest) => confirm({ ...question, variant: 'destructive' })

  async function attempt<T>(
    change: Promise<ApiEnvelope<T>>,
    errorText: (failure: unknown) => string,
  ): Promise<ApiEnvelope<T> | null> {
    try {
      return unwrapEnvelope(await change)
    } catch (failure) {
      notifyFailure(failure, errorText(failure))
      return null
    }
  }
  const planChange = <T>(change: Promise<ApiEnvelope<T>>) => attempt(change, scheduleErrorText)
  const activityChange = <T>(change: Promise<ApiEnvelope<T>>) => attempt(change, trainResultErrorText)

  async function deletePlan({ id }: TrainSet): Promise<boolean> {
    if (!(await isWanted({ title: '确认删除', description: '删除该训练计划？' }))) return false
    return (await planChange(scheduleApi.deleteTrainSet(id, runnerId.value))) !== null
  }

  /** Answers how many are gone. */
  async function deletePlans(ids: readonly number[]): Promise<number> {
    const count = ids.length
    if (!count) return 0
    const question = {
      title: `删除 ${count} 节计划？`,
      description: bulkDeleteDescription(count),
      confirmText: `删除 ${count} 节`,
    }
    if (!(await isWanted(question))) return 0
    const answer = await planChange(scheduleApi.deleteTrainSets([...ids]))
    if (!answer) return 0
    return typeof answer.data === 'number' ? answer.data : count
  }

  async function deleteActivity(id: number): Promise<boolean> {
    if (!positiveId(id)) {
      toast.error('记录 ID 无效，请刷新重试')
      return false
    }
    const question = { title: '确认删除', description: '删除该训练记录？删除后无法恢复。' }
    if (!(await isWanted(question))) return false
    return (await activityChange(scheduleApi.deleteTrainData(id))) !== null
  }

  async function pairActivityWithPlan(
    { source, id }: Pick<PlanEntry, 'source' | 'id'>,
    activityId: number,
    undo?: Undo,
  ): Promise<boolean> {
    const [personalId, teamId] = source === 'team' ? [null, id] : [id, null]
    const match = scheduleApi.matchTrainTaskWithRecords(personalId, [activityId], runnerId.value, teamId)
    if (!(await planChange(match))) return false
    toast.success('已配对到计划', withUndo(undo))
    return true
  }

  /** For personal and team plans alike */
  async function unpairActivity(planId: number, activityId: number, undo?: Undo): Promise<boolean> {
    const end = scheduleApi.unmatchTrainTaskWithRecords(planId, [activityId], runnerId.value)
    if (!(await planChange(end))) return false
    toast.success('已解除配对', withUndo(undo))
    return true
  }

  async function changeVisibility(
    activityId: number,
    visibility: TrainResult['visibility'],
    undo?: Undo,
  ): Promise<boolean> {
    if (!(await activityChange(scheduleApi.updateTrainResultVisibility(activityId, visibility)))) return false
    toast.success(visibility === 'PRIVATE' ? '已设为仅自己可见' : '已设为团队可见', withUndo(undo))
    return true
  }

  /** Answers the id of the activity that they became. */
  async function mergeActivities(ids: readonly number[]): Promise<number | null> {
    const answer = await activityChange(scheduleApi.mergeTrainData([...ids]))
    if (!answer) return null
    const merged = positiveId(answer.data?.trainResult?.id)
    if (!merged) toast.error(trainResultErrorText(null))
    return merged
  }

  /** Answers the activities that it was made of. */
  async function unmergeActivity(id: number): Promise<TrainResultItem[] | null> {
    const answer = await activityChange(scheduleApi.unmergeTrainData(id))
    if (!answer) return null
    if (!answer.data) toast.error(trainResultErrorText(null))
    return answer.data ?? null
  }

  return {
    deletePlan,
    deletePlans,
    deleteActivity,
    pairActivityWithPlan,
    unpairActivity,
    changeVisibility,
    mergeActivities,
    unmergeActivity,
  }
}
