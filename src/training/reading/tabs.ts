import { readStoredJson, writeStored } from '@/lib/storage'

/** The tabs of one runner tell each other that training changed. */

const INVALIDATION_KEY = 'klvr.schedule.invalidate.v1'
let messages = 0

export function notifyOtherTabs(userId: number | null) {
  if (!userId) return
  messages += 1
  const nonce = `${Date.now()}-${messages}-${Math.random().toString(36).slice(2)}`
  writeStored(INVALIDATION_KEY, JSON.stringify({ userId, nonce }))
}

/** Calls `onChange` when another tab of this runner changed training. Returns a function that stops listening. */
export function listenToOtherTabs(userId: () => number | null, onChange: () => void) {
  let lastNonce: unknown
  function follow({ key }: StorageEvent) {
    if (key !== INVALIDATION_KEY) return
    const message = readStoredJson(INVALIDATION_KEY) as { userId?: unknown; nonce?: unknown } | null
    const isOwn = message?.userId && message.userId === userId()
    if (!isOwn || !message.nonce || message.nonce === lastNonce) return
    lastNonce = message.nonce
    onChange()
  }
  addEventListener('storage', follow)
  return () => removeEventListener('storage', follow)
}
