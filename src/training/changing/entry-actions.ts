import type { TrainResult, TrainResultItem, TrainSet } from '@/lib/api/records'
import { scheduleApi } from '@/lib/api/schedule'
import { useConfirmDialog, type ConfirmRequest } from '@/lib/confirm'
import { businessCodeOf } from '@/lib/api/envelope'
import { useWrite } from '@/lib/api/write'
import { runnerId } from '@/lib/session'
import { toast } from '@/lib/toast'
import type { PlanEntry } from '../entries/entries'
import { positiveId } from '../entries/plan-match'
import { trainingChanged } from '../reading'
import { bulkDeleteDescription } from './batch-selection'
import { ACTIVITY_CHANGE_TEXTS, CHANGE_FAILED, PLAN_CHANGE_TEXTS } from './schedule-errors'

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

  const common = {
    failed: CHANGE_FAILED,
    parallel: true,
    /** It was deleted elsewhere: the lists don't show it any longer. */
    onFailed: (failure: unknown) =>
      /^(train-result|trainset)-not-found$/.test(businessCodeOf(failure)) && trainingChanged(),
  }
  const ofPlan = { ...common, texts: PLAN_CHANGE_TEXTS }
  const ofActivity = { ...common, texts: ACTIVITY_CHANGE_TEXTS }
  const { write: removeSession } = useWrite(scheduleApi.deleteTrainSet, ofPlan)
  const { write: removeSessions } = useWrite(scheduleApi.deleteTrainSets, ofPlan)
  const { write: link } = useWrite(scheduleApi.matchTrainTaskWithRecords, ofPlan)
  const { write: unlink } = useWrite(scheduleApi.unmatchTrainTaskWithRecords, ofPlan)
  const { write: removeActivity } = useWrite(scheduleApi.deleteTrainData, ofActivity)
  const { write: show } = useWrite(scheduleApi.updateTrainResultVisibility, ofActivity)
  const { write: join } = useWrite(scheduleApi.mergeTrainData, ofActivity)
  const { write: takeApart } = useWrite(scheduleApi.unmergeTrainData, ofActivity)

  async function deletePlan({ id }: TrainSet): Promise<boolean> {
    if (!(await isWanted({ title: '确认删除', description: '删除该训练计划？' }))) return false
    return (await removeSession(id, runnerId.value)) !== null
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
    const answer = await removeSessions([...ids])
    if (!answer) return 0
    return typeof answer.data === 'number' ? answer.data : count
  }

  async function deleteActivity(
    id: number,
    question: Partial<ConfirmRequest> = { description: '删除该训练记录？删除后无法恢复。' },
  ): Promise<boolean> {
    if (!positiveId(id)) {
      toast.error('记录 ID 无效，请刷新重试')
      return false
    }
    if (!(await isWanted({ title: '确认删除', ...question }))) return false
    return (await removeActivity(id)) !== null
  }

  async function pairActivityWithPlan(
    { source, id }: Pick<PlanEntry, 'source' | 'id'>,
    activityId: number,
    undo?: Undo,
  ): Promise<boolean> {
    const [personalId, teamId] = source === 'team' ? [null, id] : [id, null]
    if (!(await link(personalId, [activityId], runnerId.value, teamId))) return false
    toast.success('已配对到计划', withUndo(undo))
    return true
  }

  /** For personal and team plans alike */
  async function unpairActivity(planId: number, activityId: number, undo?: Undo): Promise<boolean> {
    if (!(await unlink(planId, [activityId], runnerId.value))) return false
    toast.success('已解除配对', withUndo(undo))
    return true
  }

  async function changeVisibility(
    activityId: number,
    visibility: TrainResult['visibility'],
    undo?: Undo,
  ): Promise<boolean> {
    if (!(await show(activityId, visibility))) return false
    toast.success(visibility === 'PRIVATE' ? '已设为仅自己可见' : '已设为团队可见', withUndo(undo))
    return true
  }

  /** Answers the id of the activity that they became. */
  async function mergeActivities(ids: readonly number[]): Promise<number | null> {
    const answer = await join([...ids])
    if (!answer) return null
    const merged = positiveId(answer.data?.trainResult?.id)
    if (!merged) toast.error(CHANGE_FAILED)
    return merged
  }

  /** Answers the activities that it was made of. */
  async function unmergeActivity(id: number): Promise<TrainResultItem[] | null> {
    const answer = await takeApart(id)
    if (!answer) return null
    if (!answer.data) toast.error(CHANGE_FAILED)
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
