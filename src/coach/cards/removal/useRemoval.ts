/*
 * Offers the rows of a removal card and deletes a session once the runner agrees. `useRemoval`
 * asks the server which sessions still exist and combines that with the list of deletions kept on
 * this device. `remove` confirms, writes through `deleteSession`, remembers the deletion and then
 * has the training data read again.
 */
import { computed, reactive, watch } from 'vue'
import { useConfirmDialog } from '@/lib/confirm'
import { answerWith, businessCodeOf, dataOf, unwrapEnvelope } from '@/lib/requests/envelope'
import { planProposalApi } from '@/lib/api/generated-plans'
import { useRead } from '@/lib/requests/read'
import { scheduleApi, TRAINING_KEY } from '@/lib/api/schedule'
import { mayHaveArrived } from '@/lib/requests/unanswered'
import { useWrite } from '@/lib/requests/write'
import { runnerId } from '@/lib/session'
import { PLAN_CHANGE_TEXTS } from '@/training/changing/schedule-errors'
import { invalidateTraining } from '@/training/reading'
import { isSessionDeleted, readDeletedSessions, rememberDeletedSession } from './deleted'
import type { SameDaySession } from './removal'

const GONE = ['trainset-not-found', 'plan-proposal-not-found']

/**
 * True if the server still knows the session; one of the two lists sent is empty.
 */
async function isThere(trainSetId: number | null, proposalId: number | null) {
  const asked = scheduleApi.removalRemaining(trainSetId ? [trainSetId] : [], proposalId ? [proposalId] : [])
  const { trainSetIds, proposalIds } = await dataOf(asked)
  return trainSetIds.length + proposalIds.length > 0
}

/**
 * Resolves if the session no longer exists, whoever deleted it, and otherwise throws the first
 * failure. If the check after a lost answer fails too, the session counts as still there, so that
 * a deletion is never reported without evidence.
 */
async function deleteSession(trainSetId: number | null, proposalId: number | null) {
  const isDone = answerWith(null)
  try {
    return unwrapEnvelope(
      await (trainSetId
        ? scheduleApi.deleteTrainSet(trainSetId, runnerId.value)
        : planProposalApi.discard(proposalId!)),
    )
  } catch (failure) {
    if (GONE.includes(businessCodeOf(failure))) return isDone
    // Perhaps only the answer was lost.
    if (mayHaveArrived(failure) && !(await isThere(trainSetId, proposalId).catch(() => true))) return isDone
    throw failure
  }
}

/** Deletes sessions one by one, and recognises those that are already gone. */
export function useRemoval(sessions: readonly SameDaySession[]) {
  const trainSetIds = sessions.flatMap(({ trainSetId }) => trainSetId ?? [])
  const proposalIds = sessions.flatMap(({ proposalId }) => proposalId ?? [])
  const { data: remaining } = useRead(
    [TRAINING_KEY, 'removal', ...trainSetIds, 'proposals', ...proposalIds],
    () => scheduleApi.removalRemaining(trainSetIds, proposalIds),
  )
  // Fills the shared list at once, then again whenever the server's answer changes.
  watch(remaining, readDeletedSessions, { immediate: true })

  // The device's own list comes first, so a row changes right after a deletion. Until the server
  // has answered, nothing else counts as gone.
  function isGone(session: SameDaySession) {
    if (isSessionDeleted(session)) return true
    if (!remaining.value) return false
    return session.trainSetId
      ? !remaining.value.trainSetIds.includes(session.trainSetId)
      : !remaining.value.proposalIds.includes(session.proposalId!)
  }

  const { confirm } = useConfirmDialog()
  const { write } = useWrite(deleteSession, {
    failed: '删除失败，请稍后重试',
    texts: PLAN_CHANGE_TEXTS,
    parallel: true,
  })
  // Holds the session objects themselves, so `remove` must be given the object from its row, not a
  // copy.
  const busy = reactive(new Set<SameDaySession>())
  async function remove(session: SameDaySession) {
    const { day, name, trainSetId, proposalId } = session
    const description = `删除 ${day} 的${name}？删除后无法恢复。`
    if (!(await confirm({ title: '确认删除', description, confirmText: '删除', variant: 'destructive' })))
      return
    busy.add(session)
    // Remembering comes before the refresh, so that the row already says deleted while the
    // training data is being read.
    if (await write(trainSetId, proposalId)) {
      rememberDeletedSession(session)
      await invalidateTraining({ days: [session.date] })
    }
    busy.delete(session)
  }

  return {
    rows: computed(() =>
      sessions.map((session) => ({
        session,
        isGone: isGone(session),
        isDeleted: isSessionDeleted(session),
        isBusy: busy.has(session),
      })),
    ),
    remove,
  }
}
