import { computed, reactive, watch } from 'vue'
import { findSession, sessionNow } from '@/editing/plan-edit/latest'
import { useToday } from '@/lib/account/clock'
import { businessCodeOf, unwrapEnvelope } from '@/lib/requests/envelope'
import { planProposalApi } from '@/lib/api/generated-plans'
import { inTurn } from '@/lib/outbox/turns'
import { useRead } from '@/lib/requests/read'
import type { TrainSet } from '@/lib/api/records'
import { scheduleApi, TRAINING } from '@/lib/api/schedule'
import { mayHaveArrived } from '@/lib/requests/unanswered'
import { useWrite } from '@/lib/requests/write'
import { runnerId } from '@/lib/session'
import { PLAN_CHANGE_TEXTS } from '@/training/changing/schedule-errors'
import { trainingChanged } from '@/training/reading'
import { useFates } from './fates'
import type { SameDaySession } from './removal'

const GONE = ['trainset-not-found', 'plan-proposal-not-found']

async function isThere(trainSetId: number | null, proposalId: number | null) {
  const asked = scheduleApi.removalRemaining(trainSetId ? [trainSetId] : [], proposalId ? [proposalId] : [])
  const { trainSetIds, proposalIds } = unwrapEnvelope(await asked).data
  return trainSetIds.length + proposalIds.length > 0
}

async function deleteSession(trainSetId: number | null, proposalId: number | null) {
  const isDone = { code: 200, data: null }
  try {
    return unwrapEnvelope(
      await (trainSetId
        ? scheduleApi.deleteTrainSet(trainSetId, runnerId.value)
        : planProposalApi.discard(proposalId!)),
    )
  } catch (failure) {
    if (GONE.includes(businessCodeOf(failure))) return isDone
    // Only the answer may have been lost.
    if (mayHaveArrived(failure) && !(await isThere(trainSetId, proposalId).catch(() => true))) return isDone
    throw failure
  }
}

/** Once, also when the answer to an earlier try was lost, and from two tabs */
const putBack = ({ date, details }: TrainSet) =>
  inTurn('put-back', async () => {
    const session = { date, details }
    return (await findSession([session]))?.answer ?? scheduleApi.createTrainSet(session, runnerId.value)
  })

/** Sessions go one by one, and come back as they were. What is gone elsewhere is gone here. */
export function useRemoval(sessions: readonly SameDaySession[]) {
  const { isDeleted, deletedOf, trainSetIdOf, remember, readAgain } = useFates()
  const trainSetIds = () => sessions.flatMap((session) => trainSetIdOf(session) ?? [])
  const proposalIds = sessions.flatMap(({ proposalId }) => proposalId ?? [])
  const { data: remaining } = useRead(
    () => [TRAINING, 'removal', ...trainSetIds(), 'proposals', ...proposalIds],
    () => scheduleApi.removalRemaining(trainSetIds(), proposalIds),
  )
  watch(remaining, readAgain)

  function isGone(session: SameDaySession) {
    if (isDeleted(session)) return true
    if (!remaining.value) return false
    const trainSetId = trainSetIdOf(session)
    return trainSetId
      ? !remaining.value.trainSetIds.includes(trainSetId)
      : !remaining.value.proposalIds.includes(session.proposalId!)
  }

  const common = { texts: PLAN_CHANGE_TEXTS, parallel: true }
  const removing = useWrite(deleteSession, { failed: '删除失败，请稍后重试', ...common })
  const restoring = useWrite(putBack, { failed: '恢复失败，请重试', needsRecord: true, ...common })

  const busy = reactive(new Set<SameDaySession>())
  /** A second press on the same row does nothing. */
  const once = (change: (session: SameDaySession) => Promise<void>) => async (session: SameDaySession) => {
    if (busy.has(session)) return
    busy.add(session)
    await change(session).finally(() => busy.delete(session))
  }
  const remove = once(async (session) => {
    const id = trainSetIdOf(session)
    // Nobody has to wait for a way back.
    const stored = id ? await sessionNow(id, session.date).catch(() => undefined) : undefined
    if (!(await removing.write(id, session.proposalId))) return
    remember(session, stored ?? 'deleted')
    await trainingChanged({ days: [session.date] })
  })
  const restore = once(async (session) => {
    const answer = await restoring.write(deletedOf(session)!)
    if (!answer) return
    remember(session, answer.data.id)
    await trainingChanged({ days: [session.date] })
  })

  const today = useToday()
  return {
    rows: computed(() =>
      sessions.map((session) => ({
        session,
        isGone: isGone(session),
        /** Else it was moved, replaced or taken up: nobody here knows which. */
        isDeleted: isDeleted(session),
        canRestore: deletedOf(session) !== null && session.date >= today.value,
        isBusy: busy.has(session),
      })),
    ),
    remove,
    restore,
  }
}
