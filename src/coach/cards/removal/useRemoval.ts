import { computed, reactive } from 'vue'
import { businessCodeOf, unwrapEnvelope } from '@/lib/api/envelope'
import { planProposalApi } from '@/lib/api/generated-plans'
import { useRead } from '@/lib/api/read'
import type { TrainSet } from '@/lib/api/records'
import { scheduleApi, TRAINING } from '@/lib/api/schedule'
import { useWrite } from '@/lib/api/write'
import { isRecord, positiveNumberOrNull } from '@/lib/checks'
import { keep, readKept } from '@/lib/kept'
import { runnerId } from '@/lib/session'
import { toast } from '@/lib/toast'
import { withUndo } from '@/training/changing/entry-actions'
import { PLAN_CHANGE_TEXTS } from '@/training/changing/schedule-errors'
import { readTraining, trainingChanged } from '@/training/reading'
import type { SameDaySession } from './removal'

const GONE = ['trainset-not-found', 'plan-proposal-not-found']

/**
 * What became of sessions here, which this device knows also after a reload: 0 for those that were deleted, and for
 * those that were put back the new id under which they stand.
 */
const DELETED = 0
const CHANGED = 'sessions-deleted'
const CHANGED_DAYS = 30
function readChanged(): Record<string, unknown> {
  const kept = readKept(CHANGED)
  return isRecord(kept) ? kept : {}
}
const keyOf = ({ trainSetId, proposalId }: SameDaySession) => trainSetId ?? `proposal ${proposalId}`

/** Sessions go one by one, and come back as they were. What is gone elsewhere is gone here. */
export function useRemoval(sessions: readonly SameDaySession[]) {
  const changed = reactive(readChanged())
  function remember(item: SameDaySession, id: number) {
    changed[keyOf(item)] = id
    keep(CHANGED, { ...readChanged(), [keyOf(item)]: id }, undefined, CHANGED_DAYS)
  }
  const trainSetIdOf = ({ trainSetId }: SameDaySession) =>
    trainSetId && (positiveNumberOrNull(changed[trainSetId]) ?? trainSetId)
  const trainSetIds = () => sessions.flatMap((item) => trainSetIdOf(item) ?? [])
  const proposalIds = sessions.flatMap(({ proposalId }) => proposalId ?? [])
  const { data: remaining } = useRead(
    () => [TRAINING, 'removal', ...trainSetIds(), 'proposals', ...proposalIds],
    () => scheduleApi.removalRemaining(trainSetIds(), proposalIds),
  )
  const isDeleted = (item: SameDaySession) => changed[keyOf(item)] === DELETED
  function isGone(item: SameDaySession) {
    if (isDeleted(item)) return true
    if (!remaining.value) return false
    const trainSetId = trainSetIdOf(item)
    return trainSetId
      ? !remaining.value.trainSetIds.includes(trainSetId)
      : !remaining.value.proposalIds.includes(item.proposalId!)
  }

  async function send(item: SameDaySession) {
    const trainSetId = trainSetIdOf(item)
    try {
      return unwrapEnvelope(
        await (trainSetId
          ? scheduleApi.deleteTrainSet(trainSetId, runnerId.value)
          : planProposalApi.discard(item.proposalId!)),
      )
    } catch (failure) {
      if (GONE.includes(businessCodeOf(failure))) return { code: 200, data: null }
      throw failure
    }
  }
  const removing = useWrite(send, {
    failed: '删除失败，请稍后重试',
    texts: PLAN_CHANGE_TEXTS,
    parallel: true,
  })

  /** As the calendar has it until now */
  async function storedSession(item: SameDaySession): Promise<TrainSet | undefined> {
    const { date } = item
    const { soloTrainSets } = await readTraining({ dateFrom: date, dateTo: date })
    return soloTrainSets.find(({ id }) => id === trainSetIdOf(item))
  }
  const restoring = useWrite(scheduleApi.createTrainSet, {
    failed: '恢复失败，请重试',
    texts: PLAN_CHANGE_TEXTS,
    needsRecord: true,
  })
  async function restore(item: SameDaySession, { date, details }: TrainSet) {
    const answer = await restoring.write({ date, details }, runnerId.value)
    if (!answer) return
    remember(item, answer.data.id)
    await trainingChanged({ days: [date] })
  }

  const deleting = reactive(new Set<SameDaySession>())
  async function remove(item: SameDaySession) {
    if (deleting.has(item)) return
    deleting.add(item)
    // Nobody has to wait for a way back.
    const stored = await storedSession(item).catch(() => undefined)
    if (await removing.write(item)) {
      remember(item, DELETED)
      toast.success(`已删除${item.name}`, withUndo(stored && (() => restore(item, stored))))
      await trainingChanged({ days: [item.date] })
    }
    deleting.delete(item)
  }

  return {
    items: computed(() =>
      sessions.map((item) => ({
        item,
        isGone: isGone(item),
        /** Else it was moved, replaced or taken up: nobody here knows which. */
        isDeleted: isDeleted(item),
        isDeleting: deleting.has(item),
      })),
    ),
    remove,
  }
}
