/*
 * Stores the ids of closed cards under a key that contains the runner's id, so each runner has a
 * separate list. Stored values that are neither numbers nor strings are dropped when the list is
 * read.
 */
import type { RunTogether } from '@/lib/api/friends'
import { listOrEmpty } from '@/lib/checks'
import { runnerId } from '@/lib/session'
import { useStored } from '@/lib/storage'

const KEPT = 50
type RunId = RunTogether['groupRunId']
const isId = (value: unknown): value is RunId => typeof value === 'number' || typeof value === 'string'

/** Remembers the last `KEPT` cards about runs together that the runner closed. */
export function useDismissedRunsTogether() {
  const closed = useStored(
    () => `dm.runTogether.dismissed.${runnerId.value}`,
    (stored) => listOrEmpty(stored).filter(isId),
  )
  return {
    isClosed: ({ groupRunId }: RunTogether) => closed.value.includes(groupRunId),
    close({ groupRunId }: RunTogether) {
      // With 50 ids stored, closing one more drops the oldest.
      closed.value = [...closed.value, groupRunId].slice(-KEPT)
    },
  }
}
