import { chatApi } from '@/lib/api/coach'
import { positiveNumberOrNull } from '@/lib/checks'
import { readSaved, removeSaved, saveForRunner } from '@/lib/runner-storage'

/**
 * Deletes the conversation that was created only to write a strategy. If that fails or the page closes first, it is
 * deleted when the app next starts, unless another tab is still using it.
 */

const NAME = 'strategy-conversation'
const KEPT_DAYS = 30

const remove = (id: number) =>
  chatApi.deleteConversation(id).then(
    () => removeSaved(NAME),
    () => {},
  )

/** Older web views lack `navigator.locks`, but they only have one page. */
const withLock = <T>(work: (isFree: boolean) => Promise<T>, options: LockOptions = {}): Promise<T> =>
  navigator.locks?.request(NAME, options, (lock) => work(lock !== null)) ?? work(true)

export async function inTemporaryConversation<T>(id: number, work: () => Promise<T>): Promise<T> {
  saveForRunner(NAME, id, undefined, KEPT_DAYS)
  try {
    return await withLock(work, { mode: 'shared' })
  } finally {
    void remove(id)
  }
}

export async function removeTemporaryConversation() {
  const id = positiveNumberOrNull(readSaved(NAME))
  if (id) await withLock(async (isFree) => isFree && remove(id), { ifAvailable: true })
}
