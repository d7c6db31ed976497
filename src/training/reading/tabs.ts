import { readStoredJson, writeStored } from '@/lib/storage'

/** How the tabs of one runner tell each other that training changed. */

const INVALIDATION_KEY = 'klvr.schedule.invalidate.v1'
let broadcasts = 0

export function broadcastScheduleInvalidation(userId: number | null) {
  if (!userId) return
  broadcasts += 1
  const nonce = `${Date.now()}-${broadcasts}-${Math.random().toString(36).slice(2)}`
  writeStored(INVALIDATION_KEY, JSON.stringify({ userId, nonce }))
}

/** Calls back when another tab of this runner changed training. The answer ends it. */
export function listenScheduleInvalidation(userId: () => number | null, onInvalidated: () => void) {
  let lastNonce: unknown
  function follow({ key }: StorageEvent) {
    if (key !== INVALIDATION_KEY) return
    const message = readStoredJson(INVALIDATION_KEY) as { userId?: unknown; nonce?: unknown } | null
    const isOwn = message?.userId && message.userId === userId()
    if (!isOwn || !message.nonce || message.nonce === lastNonce) return
    lastNonce = message.nonce
    onInvalidated()
  }
  addEventListener('storage', follow)
  return () => removeEventListener('storage', follow)
}

interface ScheduleCache {
  clearCache(tellOtherTabs?: boolean): void
}

/** Another tab changed training: nothing is told back. */
export function applyScheduleInvalidation(
  schedule: ScheduleCache,
  group: { markTeamScheduleChanged(): void },
) {
  schedule.clearCache(false)
  group.markTeamScheduleChanged()
}

export async function clearScheduleCacheAndReload(
  schedule: ScheduleCache,
  reload: () => Promise<unknown>,
  tellOtherTabs = true,
) {
  schedule.clearCache(tellOtherTabs)
  await reload()
}
