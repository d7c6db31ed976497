import { chatApi } from '@/lib/api/coach'
import { positiveNumberOrNull } from '@/lib/checks'
import { readSaved, removeSaved, saveForRunner } from '@/lib/runner-storage'

/**
 * A conversation that serves one piece of work alone, and is gone afterwards. Where the page closes before that, the next
 * one removes it; not while another tab is still at it.
 */
const NAME = 'strategy-conversation'
const KEPT_DAYS = 30

const remove = (id: number) =>
  chatApi.deleteConversation(id).then(
    () => removeSaved(NAME),
    () => {},
  )

/** Older web views have no locks, and one page. */
const alone = <T>(work: (isFree: boolean) => Promise<T>, options: LockOptions = {}): Promise<T> =>
  navigator.locks?.request(NAME, options, (lock) => work(lock !== null)) ?? work(true)

export async function inPassing<T>(id: number, work: () => Promise<T>): Promise<T> {
  saveForRunner(NAME, id, undefined, KEPT_DAYS)
  try {
    return await alone(work, { mode: 'shared' })
  } finally {
    void remove(id)
  }
}

export async function removeLeftConversation() {
  const id = positiveNumberOrNull(readSaved(NAME))
  if (id) await alone(async (isFree) => isFree && remove(id), { ifAvailable: true })
}
