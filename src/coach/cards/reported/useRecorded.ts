import { computed } from 'vue'
import { chatReportedActivityApi } from '@/lib/api/coach-reported'
import { businessCodeOf, unwrapEnvelope } from '@/lib/requests/envelope'
import { useRead } from '@/lib/requests/read'
import { scheduleApi, TRAINING } from '@/lib/api/schedule'
import { strengthConditioningApi, strengthKeys } from '@/lib/api/strength'
import { useWrite } from '@/lib/requests/write'
import { toast } from '@/lib/toast'
import { activityEntryFromRecord } from '@/training/entries/activity-entries'
import { trainingChanged, useTraining } from '@/training/reading'
import { noticeOf } from '../notice'
import { asRecorded, type ReportedItem } from './reported'

/** By draft, the activity that it has become, as far as its id is known */
async function readWritten(items: readonly ReportedItem[]) {
  const plain = items.filter(({ strength }) => !strength).map(({ draftId }) => draftId)
  const written = new Map<string, number | null>()
  const known = plain.length ? unwrapEnvelope(await chatReportedActivityApi.status(plain)).data : null
  for (const [draftId, id] of Object.entries(known ?? {})) written.set(draftId, Number(id) || null)
  const logs = items.filter(({ strength }) => strength)
  const states = await Promise.all(logs.map(({ draftId }) => strengthConditioningApi.draftStatus(draftId)))
  for (const [place, state] of states.entries()) {
    const { recorded, trainResultId } = unwrapEnvelope(state).data
    if (recorded) written.set(logs[place]!.draftId, trainResultId)
  }
  return { code: 200, data: written as ReadonlyMap<string, number | null> }
}

async function removeActivities(ids: readonly number[]) {
  for (const id of ids) {
    try {
      unwrapEnvelope(await scheduleApi.deleteTrainData(id))
    } catch (failure) {
      if (businessCodeOf(failure) !== 'train-result-not-found') throw failure
    }
  }
  return { code: 200, data: null }
}

const YEAR = 365

/** What has become of the drafts, here or elsewhere, and the way back */
export function useRecorded(items: readonly ReportedItem[]) {
  const key = [TRAINING, 'reported', ...items.map(({ draftId }) => draftId)]
  const { data: written, refetch: lookAgain } = useRead(key, () => readWritten(items))
  const isWritten = ({ draftId }: ReportedItem) => written.value?.has(draftId) === true
  const idOf = ({ draftId }: ReportedItem) => written.value?.get(draftId) ?? null

  const notice = noticeOf(key.join('-'))
  const days = items.map(({ date }) => date).sort()
  const { training } = useTraining({ dateFrom: days[0]!, dateTo: days.at(-1)! })
  const { data: logs } = useRead(strengthKeys.records(YEAR), () => strengthConditioningApi.records(YEAR), {
    when: () => items.some((item) => item.strength && isWritten(item)),
  })
  const activityOf = (item: ReportedItem) =>
    training.value?.trainResults.find(({ trainResult }) => trainResult.id === idOf(item))

  /** Null until it is one */
  function recordOf(item: ReportedItem): ReportedItem | null {
    const activity = activityOf(item)
    const log = logs.value?.find(({ trainResultId }) => trainResultId === idOf(item))
    return activity ? asRecorded(item, activityEntryFromRecord(activity), log) : null
  }

  /** What a watch has recorded as well is more than what was told. */
  const told = computed(() =>
    items.flatMap((item) => {
      const activity = activityOf(item)?.trainResult
      return activity?.entrySource === 'MANUAL' ? activity.id : []
    }),
  )
  const removing = useWrite(removeActivities, {
    failed: '撤销失败，请重试',
    onFailed: () => trainingChanged({ days }),
  })
  async function takeBack() {
    if (!(await removing.write(told.value))) return
    toast.success('已撤销，训练记录已删除', notice)
    await trainingChanged({ days })
  }

  return {
    isWritten,
    idOf,
    recordOf,
    lookAgain,
    notice,
    canTakeBack: computed(() => told.value.length > 0),
    isTakingBack: removing.isSending,
    takeBack,
  }
}
