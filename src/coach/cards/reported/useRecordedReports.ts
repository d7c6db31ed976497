import { chatReportedActivityApi } from '@/lib/api/coach-reported'
import { answerWith, dataOf, unwrapEnvelope } from '@/lib/requests/envelope'
import { useRead } from '@/lib/requests/read'
import { TRAINING_KEY } from '@/lib/api/schedule'
import { strengthConditioningApi, strengthKeys } from '@/lib/api/strength'
import { activityEntryFromRecord } from '@/training/entries/activity-entries'
import { useTraining } from '@/training/reading'
import { withRecordedValues, type ReportedItem } from './reported'

/** Maps the id of each stored draft to the id of its activity; null if that isn't known */
async function readWritten(items: readonly ReportedItem[]) {
  const plain = items.filter(({ strength }) => !strength).map(({ draftId }) => draftId)
  const written = new Map<string, number | null>()
  const known = plain.length ? await dataOf(chatReportedActivityApi.status(plain)) : null
  for (const [draftId, id] of Object.entries(known ?? {})) written.set(draftId, Number(id) || null)
  const logs = items.filter(({ strength }) => strength)
  const states = await Promise.all(logs.map(({ draftId }) => strengthConditioningApi.draftStatus(draftId)))
  for (const [index, state] of states.entries()) {
    const { recorded, trainResultId } = unwrapEnvelope(state).data
    if (recorded) written.set(logs[index]!.draftId, trainResultId)
  }
  return answerWith(written as ReadonlyMap<string, number | null>)
}

const YEAR = 365

/** Looks up which drafts were stored, here or elsewhere, and as which activity. */
export function useRecordedReports(items: readonly ReportedItem[]) {
  const key = [TRAINING_KEY, 'reported', ...items.map(({ draftId }) => draftId)]
  const { data: written, refetch: lookAgain } = useRead(key, () => readWritten(items))
  const isWritten = ({ draftId }: ReportedItem) => written.value?.has(draftId) === true
  const idOf = ({ draftId }: ReportedItem) => written.value?.get(draftId) ?? null

  const days = items.map(({ date }) => date).sort()
  const { training } = useTraining({ dateFrom: days[0]!, dateTo: days.at(-1)! })
  const { data: logs } = useRead(strengthKeys.records(YEAR), () => strengthConditioningApi.records(YEAR), {
    when: () => items.some((item) => item.strength && isWritten(item)),
  })

  /** The session with its stored values; null until its activity is known and loaded */
  function recordOf(item: ReportedItem): ReportedItem | null {
    const activity = training.value?.trainResults.find(({ trainResult }) => trainResult.id === idOf(item))
    const log = logs.value?.find(({ trainResultId }) => trainResultId === idOf(item))
    return activity ? withRecordedValues(item, activityEntryFromRecord(activity), log) : null
  }

  return { isWritten, idOf, recordOf, lookAgain }
}
